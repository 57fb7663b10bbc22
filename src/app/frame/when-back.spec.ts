import { TestBed } from '@angular/core/testing';
import { FRESH_MS, refreshWhenOld } from './when-back';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('retries after two seconds if old data can’t be refreshed when the shopper returns to the app', async () => {
  const read = vi.fn().mockResolvedValue(undefined).mockRejectedValueOnce({ statusCode: 0 });
  TestBed.runInInjectionContext(() => refreshWhenOld(read));
  await vi.advanceTimersByTimeAsync(FRESH_MS);
  document.dispatchEvent(new Event('visibilitychange'));
  expect(read).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(3000);
  expect(read).toHaveBeenCalledTimes(2);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(read).toHaveBeenCalledTimes(2);
});
