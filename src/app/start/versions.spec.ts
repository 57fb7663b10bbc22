import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../areas/chosen-area';
import { Api } from '../frame/api/api';
import { StartAfresh } from './start-afresh';
import { reloadWheneverOutdated } from './versions';

const HOUR = 60 * 60 * 1000;
const MINUTE = 60 * 1000;

let request: ReturnType<typeof vi.fn>;
let reloadUnlessBusy: ReturnType<typeof vi.fn>;
let chosen: Partial<ChosenArea>;

beforeEach(() => {
  vi.useFakeTimers();
  qv.version = '1';
  request = vi.fn().mockResolvedValue({ version: '1' });
  reloadUnlessBusy = vi.fn();
  chosen = {};
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: ChosenArea, useValue: chosen },
      { provide: StartAfresh, useValue: { reloadUnlessBusy } },
    ],
  });
  TestBed.runInInjectionContext(reloadWheneverOutdated);
});
afterEach(() => void vi.useRealTimers());

/**
 * Lets time pass, and simulates the shopper's return to the page. Returns how many requests and reloads there were so
 * far.
 */
async function comeBack(after: number) {
  await vi.advanceTimersByTimeAsync(after);
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(1);
  return [request.mock.calls.length, reloadUnlessBusy.mock.calls.length];
}

it('reloads a page that has been open for three hours when the shopper returns to it', async () => {
  expect(await comeBack(2.9 * HOUR)).toEqual([0, 0]);
  window.dispatchEvent(new Event('pointerdown'));
  // The page was in use a few minutes ago: the shopper may only have read a message meanwhile.
  expect(await comeBack(0.2 * HOUR - 5 * MINUTE)).toEqual([0, 0]);
  request.mockRejectedValueOnce({ statusCode: 0 });
  expect(await comeBack(10 * MINUTE)).toEqual([1, 0]);
  // `reloadUnlessBusy` may not have reloaded the page, because the shopper was in the middle of something. So it is
  // called again.
  expect(await comeBack(1)).toEqual([2, 1]);
  expect(await comeBack(1)).toEqual([3, 2]);
});

it('waits for the network before it reloads a page that has been open for hours', async () => {
  await vi.advanceTimersByTimeAsync(4 * HOUR);
  request.mockRejectedValueOnce({ statusCode: 0 });
  document.dispatchEvent(new Event('visibilitychange'));
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(3000);
  expect(request).toHaveBeenCalledTimes(2);
  expect(reloadUnlessBusy).toHaveBeenCalledTimes(1);
});

it('doesn’t reload a page that was open for hours if the shopper is already using it again', async () => {
  request.mockImplementationOnce(() => new Promise(resolve => setTimeout(() => resolve({ version: '1' }), 8000)));
  expect(await comeBack(4 * HOUR)).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(2000);
  window.dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(7000);
  expect(reloadUnlessBusy).not.toHaveBeenCalled();
  expect(await comeBack(MINUTE)).toEqual([2, 1]);
});

it('reloads a page that is in use only if there is a newer version of the app', async () => {
  const use = setInterval(() => window.dispatchEvent(new Event('keydown')), 5 * MINUTE);
  expect(await comeBack(5.9 * HOUR)).toEqual([0, 0]);
  expect(await comeBack(0.1 * HOUR)).toEqual([2, 0]);
  request.mockResolvedValue({ version: '2' });
  expect(await comeBack(1)).toEqual([3, 1]);
  clearInterval(use);
});

it('reloads the page if the shopper has chosen another branch in another tab', async () => {
  Object.assign(chosen, { isVisiting: true, isQueryBranch: true });
  expect(await comeBack(MINUTE)).toEqual([0, 0]);
  chosen.isQueryBranch = false;
  expect(await comeBack(MINUTE)).toEqual([1, 1]);
});
