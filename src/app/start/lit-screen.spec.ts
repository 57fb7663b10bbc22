import { TestBed } from '@angular/core/testing';
import { refreshWhenOld } from '../frame/when-back';
import { keepIdlePageFresh } from './lit-screen';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('refreshes the data on a visible page while the shopper isn’t using it', async () => {
  const read = vi.fn().mockResolvedValue(undefined);
  TestBed.runInInjectionContext(() => {
    keepIdlePageFresh();
    refreshWhenOld(read);
  });
  const signs = ['pointerdown', 'keydown', 'wheel'];
  // Sends only one kind of event for 20 minutes, then the next kind. So each kind has to count as use of the page.
  let times = 0;
  const use = setInterval(() => dispatchEvent(new Event(signs[Math.floor(times++ / 4) % 3])), 5 * MINUTE);
  await vi.advanceTimersByTimeAsync(60 * MINUTE);
  expect(read).not.toHaveBeenCalled();
  clearInterval(use);
  await vi.advanceTimersByTimeAsync(22 * MINUTE);
  expect(read).toHaveBeenCalledTimes(1);
  await vi.advanceTimersByTimeAsync(11 * MINUTE);
  expect(read).toHaveBeenCalledTimes(2);
});
