import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { ExternalRegistrationIFrameDialog } from './external-registration-dialog';
import { LoginDialog } from './login-dialog';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

it.each([
  ['page still open', false, 1],
  ['page already closed: no alert', true, 0],
])('shows an alert if the retailer’s login page doesn’t load in time (%s)', async (_, isClosed, told) => {
  const alert = vi.fn();
  let close!: () => void;
  const show = () => new Promise((_resolve, reject) => (close = () => reject()));
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: async () => ({}) } },
      { provide: Config, useValue: { retailer: { externalLoginSettings: { isActive: true } } } },
      { provide: MDesign, useValue: { alert } },
      { provide: QvDialogUrlManager, useValue: { backClose: async () => undefined } },
      { provide: ExternalRegistrationIFrameDialog, useValue: { show } },
    ],
  });
  await TestBed.inject(LoginDialog).goToLoginDialog();
  if (isClosed) close();
  await vi.advanceTimersByTimeAsync(6000);
  expect(alert).toHaveBeenCalledTimes(told);
});
