import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import { Reload } from '../frame/reload';
import { Destination } from '../frame/routing/destination';
import { followVersions } from './versions';

const HOUR = 60 * 60 * 1000;

afterEach(() => void vi.useRealTimers());

it('a page that has been open for six hours asks for a newer release, and then whenever the shopper comes back, but goes on while they pay', async () => {
  vi.useFakeTimers();
  qv.version = '1';
  const request = vi
    .fn()
    .mockResolvedValueOnce({ version: '1' })
    .mockRejectedValueOnce({})
    .mockResolvedValue({ version: '2' });
  const reload = vi.fn();
  let isPaying = true;
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Destination, useValue: { isFor: () => isPaying } },
      { provide: Reload, useValue: { reload } },
    ],
  });
  TestBed.runInInjectionContext(followVersions);
  const comeBack = async () => {
    window.dispatchEvent(new Event('focus'));
    await vi.advanceTimersByTimeAsync(1);
    return [request.mock.calls.length, reload.mock.calls.length];
  };
  await vi.advanceTimersByTimeAsync(5.9 * HOUR);
  expect(await comeBack()).toEqual([0, 0]);
  await vi.advanceTimersByTimeAsync(0.1 * HOUR);
  expect(request).toHaveBeenCalledTimes(1);
  expect(await comeBack()).toEqual([2, 0]);
  expect(await comeBack()).toEqual([3, 0]);
  isPaying = false;
  expect(await comeBack()).toEqual([4, 1]);
});
