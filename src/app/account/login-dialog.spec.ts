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
  ['shows an alert', false, 1],
  ['shows no alert if the shopper has closed the page', true, 0],
])('when the retailer’s login page takes too long to load, the app %s', async (_, isClosed, told) => {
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
