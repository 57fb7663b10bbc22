import { TestBed } from '@angular/core/testing';
import type { NativeShell } from './native-shell';
import { NativeShellService } from './native-shell-service';

const shell = { platform: 'ios', osVersion: '17.1' } as NativeShell;

afterEach(() => {
  globalThis.nativeShell = undefined;
  vi.useRealTimers();
});

it.each<[string, NativeShell | undefined, boolean, number, boolean]>([
  ['available when “deviceready” is emitted', shell, true, 0, true],
  ['available after three seconds without “deviceready”', shell, false, 3000, true],
  ['not available after less than three seconds without “deviceready”', shell, false, 2900, false],
  ['never available in a browser', undefined, true, 9000, false],
])('the phone’s own functions, such as its camera, are %s', async (_, given, event, after, ready) => {
  vi.useFakeTimers();
  globalThis.nativeShell = given;
  const heard = vi.fn();
  void TestBed.inject(NativeShellService).ready.then(heard);
  if (event) document.dispatchEvent(new Event('deviceready'));
  await vi.advanceTimersByTimeAsync(after);
  expect(heard).toHaveBeenCalledTimes(+ready);
});
