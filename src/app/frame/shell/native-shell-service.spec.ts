import { TestBed } from '@angular/core/testing';
import type { NativeShell } from './native-shell';
import { NativeShellService } from './native-shell-service';

const shell = { platform: 'ios', osVersion: '17.1' } as NativeShell;

afterEach(() => {
  globalThis.nativeShell = undefined;
  vi.useRealTimers();
});

it.each([
  {
    where: 'is ready when “deviceready” is emitted',
    given: shell,
    event: true,
    after: 0,
    ready: true,
  },
  {
    where: 'is ready after three seconds without “deviceready”',
    given: shell,
    event: false,
    after: 3000,
    ready: true,
  },
  {
    where: 'isn’t ready after less than three seconds without “deviceready”',
    given: shell,
    event: false,
    after: 2900,
    ready: false,
  },
  { where: 'is never ready in a browser', given: undefined, event: true, after: 9000, ready: false },
])('the phone app’s shell $where', async ({ given, event, after, ready }) => {
  vi.useFakeTimers();
  globalThis.nativeShell = given;
  const heard = vi.fn();
  void TestBed.inject(NativeShellService).ready.then(heard);
  if (event) document.dispatchEvent(new Event('deviceready'));
  await vi.advanceTimersByTimeAsync(after);
  expect(heard).toHaveBeenCalledTimes(+ready);
});
