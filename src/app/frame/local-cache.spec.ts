import { QvLocalCache } from './local-cache';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('loads at most 100 records with each request', async () => {
  const fetch = vi.fn(async (ids: number[]) => {
    if (ids.includes(150) && fetch.mock.calls.length < 4) throw new Error('out of reach');
    return ids.filter(id => id !== 7).map(id => ({ id }));
  });
  const cache = new QvLocalCache(fetch);
  const answers = Promise.all(Array.from({ length: 250 }, (_, id) => cache.getLocalData(id)));
  await vi.advanceTimersByTimeAsync(200);
  const found = await answers;
  expect(fetch.mock.calls.map(([ids]) => ids.length)).toEqual([100, 100, 50]);
  expect([found[6], found[7], found[150], found[249]]).toEqual([{ id: 6 }, null, null, { id: 249 }]);

  // After a minute, the record of the failed request is requested again, but not the one that doesn't exist.
  await vi.advanceTimersByTimeAsync(60_000);
  const again = Promise.all([cache.getLocalData(7), cache.getLocalData(150)]);
  await vi.advanceTimersByTimeAsync(200);
  expect(await again).toEqual([null, { id: 150 }]);
  expect(fetch.mock.lastCall).toEqual([[150]]);
});
