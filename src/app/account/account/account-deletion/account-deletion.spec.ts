import { TestBed } from '@angular/core/testing';
import { Retailer } from '../../../frame/config/retailer';
import { OpenDialog } from '../../../frame/dialogs/open-dialog';
import { QvCaptcha } from '../../captcha/qv-captcha';
import { User } from '../../user';
import { AccountDeletionCtrl } from './account-deletion';
import { AccountDeletionSrv } from './account-deletion-srv';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

async function open(status = {}) {
  const service = {
    isAccountDeleted: vi.fn(async () => ({ codeLength: 5, numOfDaysUntilDeletion: 30, ...status })),
    createSession: vi.fn(async () => ({})),
    sendMfaCode: vi.fn(async () => ({})),
    validateMfaCode: vi.fn(async () => ({})),
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: AccountDeletionSrv, useValue: service },
      { provide: OpenDialog, useValue: {} },
      { provide: QvCaptcha, useValue: { getLastCaptchaVerifyHash: () => 'a person' } },
      { provide: Retailer, useValue: { getRetailerSettings: async () => ({}) } },
      { provide: User, useValue: { getUserSettings: async () => ({ email: 'dana@shop.example' }) } },
    ],
  });
  const dialog = TestBed.runInInjectionContext(() => new AccountDeletionCtrl());
  Object.assign(dialog, { form: () => ({ valid: true }) });
  dialog.ngOnInit();
  await vi.advanceTimersByTimeAsync(0);
  const typeCode = (code = '00000') => {
    dialog['mfaCode'] = code;
    return dialog['next']();
  };
  return { dialog, service, typeCode };
}

it('deleting an account is blocked for a minute after five wrong or resent codes', async () => {
  const { dialog, service, typeCode } = await open();
  await dialog['next']();
  service.sendMfaCode.mockClear();
  service.validateMfaCode.mockRejectedValue({ statusCode: 400, response: { message: 'Wrong' } });
  for (let tries = 0; tries < 3; tries++) await typeCode();
  expect([dialog['errorMessage'], dialog['mfaCode'], dialog['isError']]).toEqual(['Wrong', '', true]);
  for (let tries = 0; tries < 3; tries++) await dialog['sendMfaCode']();
  expect(service.sendMfaCode).toHaveBeenCalledTimes(2);
  expect(dialog['isRequestsLimit']).toBe(true);
  await typeCode();
  expect(service.validateMfaCode).toHaveBeenCalledTimes(3);
  await vi.advanceTimersByTimeAsync(60_000);
  expect(dialog['isRequestsLimit']).toBe(false);
  await dialog['sendMfaCode']();
  expect(service.sendMfaCode).toHaveBeenCalledTimes(3);
});

it.each([
  ['an outage', { statusCode: 500, response: { message: 'Oops' } }],
  ['an expired session', { statusCode: 403, response: { sessionExpired: true } }],
])('deleting an account ends with an error message after %s', async (_, failure) => {
  const { dialog, service, typeCode } = await open();
  await dialog['next']();
  service.validateMfaCode.mockRejectedValue(failure);
  await typeCode();
  expect(dialog['view']).toBe('error');
});

it('tells shoppers if they have already asked for the deletion of their account', async () => {
  expect((await open({ status: true })).dialog['view']).toBe('alreadyDeleted');
});
