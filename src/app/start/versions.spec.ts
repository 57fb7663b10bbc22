import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../areas/chosen-area';
import { Api } from '../frame/api/api';
import { StartAfresh } from './start-afresh';
import { followVersions } from './versions';

const HOUR = 60 * 60 * 1000;
const MINUTE = 60 * 1000;

let request: ReturnType<typeof vi.fn>;
let start: ReturnType<typeof vi.fn>;
let chosen: Partial<ChosenArea>;

beforeEach(() => {
  vi.useFakeTimers();
  qv.version = '1';
  request = vi.fn().mockResolvedValue({ version: '1' });
  start = vi.fn();
  chosen = {};
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: ChosenArea, useValue: chosen },
      { provide: StartAfresh, useValue: { start } },
    ],
  });
  TestBed.runInInjectionContext(followVersions);
});
afterEach(() => void vi.useRealTimers());

/** Time passes, and the page is looked at again. Answers how often the back end was asked so far, and how often it starts afresh. */
async function comeBack(after: number) {
  await vi.advanceTimersByTimeAsync(after);
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(1);
  return [request.mock.calls.length, start.mock.calls.length];
}

it('a page that has been open for three hours starts afresh when the shopper comes back to it, once the back end answers', async () => {
  expect(await comeBack(2.9 * HOUR)).toEqual([0, 0]);
  window.dispatchEvent(new Event('pointerdown'));
  // They have only looked at a message.
  expect(await comeBack(0.2 * HOUR - 5 * MINUTE)).toEqual([0, 0]);
  request.mockRejectedValueOnce({ statusCode: 0 });
  expect(await comeBack(10 * MINUTE)).toEqual([1, 0]);
  // Something is half done, perhaps, and is tried again.
  expect(await comeBack(1)).toEqual([2, 1]);
  expect(await comeBack(1)).toEqual([3, 2]);
});

it('so it does when the network comes a moment after the phone has woken up', async () => {
  await vi.advanceTimersByTimeAsync(4 * HOUR);
  request.mockRejectedValueOnce({ statusCode: 0 });
  document.dispatchEvent(new Event('visibilitychange'));
  window.dispatchEvent(new Event('focus'));
  await vi.advanceTimersByTimeAsync(3000);
  expect(request).toHaveBeenCalledTimes(2);
  expect(start).toHaveBeenCalledTimes(1);
});

it('who has gone on before a late answer isn’t interrupted until they come back once more', async () => {
  request.mockImplementationOnce(() => new Promise(resolve => setTimeout(() => resolve({ version: '1' }), 8000)));
  expect(await comeBack(4 * HOUR)).toEqual([1, 0]);
  await vi.advanceTimersByTimeAsync(2000);
  window.dispatchEvent(new Event('pointerdown'));
  await vi.advanceTimersByTimeAsync(7000);
  expect(start).not.toHaveBeenCalled();
  expect(await comeBack(MINUTE)).toEqual([2, 1]);
});

it('a page that is in use for six hours starts afresh only for a newer release', async () => {
  const use = setInterval(() => window.dispatchEvent(new Event('keydown')), 5 * MINUTE);
  expect(await comeBack(5.9 * HOUR)).toEqual([0, 0]);
  expect(await comeBack(0.1 * HOUR)).toEqual([2, 0]);
  request.mockResolvedValue({ version: '2' });
  expect(await comeBack(1)).toEqual([3, 1]);
  clearInterval(use);
});

it('who has moved to another branch in another tab finds that one here, too, but who follows a link stays where it leads', async () => {
  Object.assign(chosen, { isVisiting: true, isQueryBranch: true });
  expect(await comeBack(MINUTE)).toEqual([0, 0]);
  chosen.isQueryBranch = false;
  expect(await comeBack(MINUTE)).toEqual([1, 1]);
});
