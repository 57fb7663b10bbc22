import { mockLocks } from '../../testing/locks';
import { runUnlessBusy, isUnderway } from './one-tab';

afterEach(() => vi.unstubAllGlobals());

it.each([
  ['a browser with the Web Locks API', { locks: mockLocks() }],
  ['a browser without the Web Locks API', {}],
])('isUnderway() returns true only while work with the same name is in progress (%s)', async (_, navigator) => {
  vi.stubGlobal('navigator', navigator);
  const asked = isUnderway('order');
  const answers = await runUnlessBusy('order', () => Promise.all([asked, isUnderway('order')]));
  expect(answers).toEqual([false, true]);
  expect(await isUnderway('order')).toBe(false);
});
