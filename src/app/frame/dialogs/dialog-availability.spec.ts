import { TestBed } from '@angular/core/testing';
import { NativeShellService } from '../shell/native-shell-service';
import { DialogAvailability, Permission } from './dialog-availability';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

function start(shell?: object): { ask: (permission: Permission) => void; turns: string[] } {
  const native = { shell, ready: Promise.resolve(shell) };
  TestBed.configureTestingModule({ providers: [{ provide: NativeShellService, useValue: native }] });
  const availability = TestBed.inject(DialogAvailability);
  const turns: string[] = [];
  const begin = Date.now();
  const ask = (permission: Permission) =>
    void availability.requestDialog(permission).then(() => turns.push(`${permission} ${Date.now() - begin}`));
  return { ask, turns };
}

it('the phone app asks for one permission after another, not for all at once', async () => {
  let notifications = 'not_requested';
  const { ask, turns } = start({
    permissions: { getStatus: async (kind: string) => (kind === 'notifications' ? notifications : 'not_requested') },
    trackingTransparency: { getState: async () => ({ isDetermined: true }) },
  });
  ask('NOTIFICATIONS');
  ask('CAMERA');
  ask('TRACKING');
  ask('LOCATION');
  await vi.advanceTimersByTimeAsync(2500);
  notifications = 'denied';
  await vi.advanceTimersByTimeAsync(60_000);
  expect(turns).toEqual(['NOTIFICATIONS 0', 'CAMERA 3500', 'TRACKING 14000', 'LOCATION 15500']);
});

it.each([
  ['a browser', undefined],
  ['a phone app that can’t read the shopper’s answers', { permissions: {} }],
])('asks for the location and the camera at the same time in %s', async (_, shell) => {
  const { ask, turns } = start(shell);
  ask('LOCATION');
  ask('CAMERA');
  await vi.advanceTimersByTimeAsync(0);
  expect(turns).toEqual(['LOCATION 0', 'CAMERA 0']);
});
