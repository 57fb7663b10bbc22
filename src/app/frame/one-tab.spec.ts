import { createLocks } from '../../testing/locks';
import { ifFree, isUnderway } from './one-tab';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['that has locks', { locks: createLocks() }],
  ['without', {}],
])('who asks whether something is underway keeps nobody from it, in a browser %s', async (_, navigator) => {
  vi.stubGlobal('navigator', navigator);
  const asked = isUnderway('order');
  const answers = await ifFree('order', () => Promise.all([asked, isUnderway('order')]));
  expect(answers).toEqual([false, true]);
  expect(await isUnderway('order')).toBe(false);
});
