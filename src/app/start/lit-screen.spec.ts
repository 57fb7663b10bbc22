import { TestBed } from '@angular/core/testing';
import { whenOld } from '../frame/when-back';
import { followLitScreen } from './lit-screen';

const MINUTE = 60_000;

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it('what other devices change shows on a screen that stays lit, but nothing is read under the finger', async () => {
  const read = vi.fn().mockResolvedValue(undefined);
  TestBed.runInInjectionContext(() => {
    followLitScreen();
    whenOld(read);
  });
  const signs = ['pointerdown', 'keydown', 'wheel'];
  // By each for longer than the page may be left alone.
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
