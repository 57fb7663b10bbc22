import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { DataLayer } from '../analytics/data-layer';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Events } from '../frame/events';
import { QvCaptcha } from './captcha/qv-captcha';
import { Registration } from './registration';
import { Session } from './session';

/** Nobody else begins to log in meanwhile. */
const beginLogin = () => () => true;

it.each([
  ['failed if the back end refuses it', false, ['registrationFail']],
  ['successful even if the next step fails', true, ['registrationSuccess']],
])('analytics counts a registration as %s', async (_, isDone, expected) => {
  const push = vi.fn();
  let login: object | undefined;
  const reload = vi.fn();
  const session = {
    login: async () => (login = { uid: 5 }),
    getUserLoginData: () => login,
    holdBackReload: () => reload,
    beginLogin,
  };
  const request = () => (isDone ? Promise.resolve({ userId: 5 }) : Promise.reject({ response: { error: 'Taken' } }));
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: {} },
      { provide: DataLayer, useValue: { push, recordButtonClick: () => undefined } },
      { provide: QvCaptcha, useValue: { resetCaptchas: () => undefined, getLastCaptchaVerifyHash: () => null } },
      { provide: Session, useValue: session },
    ],
  });
  const registration = TestBed.inject(Registration);
  registration.storeInvitation('invitation', 'dana@shop.example');
  Object.assign(localStorage, { inviteId: '70', promotionId: '7' });
  const user = { email: 'dana@shop.example', password: 'secret1' };
  const welcome = async () => {
    expect(reload).not.toHaveBeenCalled();
    throw new Error();
  };
  expect(await registration.register(user, welcome)).toBe(false);
  expect(reload).toHaveBeenCalledOnce();
  // The invitations must not be used by the next shopper who registers on this device.
  expect(!!sessionStorage.getItem('invitedUser')).toBe(!isDone);
  expect(localStorage.getItem('inviteId')).toBe(isDone ? null : '70');
  const outcomes = push.mock.calls.map(([event]) => event as string);
  expect(outcomes).toEqual(expected);
});

it('logs the shopper in if they register again because the first response was lost', async () => {
  const failures = [0, 409, 409, 409].map(statusCode => ({ statusCode }));
  const logins = [{ statusCode: 401 }, { statusCode: 0 }];
  const shown: unknown[] = [];
  let knowsPassword = false;
  const login = async (_email: string, _password: string, _hash: undefined, tell: () => void) => {
    if (knowsPassword) return {};
    tell();
    throw logins.shift();
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: () => Promise.reject(failures.shift()) } },
      { provide: Cart, useValue: {} },
      { provide: DataLayer, useValue: { push: () => undefined, recordButtonClick: () => undefined } },
      { provide: QvCaptcha, useValue: { resetCaptchas: () => undefined, getLastCaptchaVerifyHash: () => null } },
      {
        provide: Session,
        useValue: {
          login,
          getUserLoginData: () => (knowsPassword ? { uid: 5 } : undefined),
          holdBackReload: () => vi.fn(),
          beginLogin,
        },
      },
    ],
  });
  TestBed.inject(Events).on('qvApi.error', ({ statusCode }) => shown.push(statusCode));
  const register = () =>
    TestBed.inject(Registration).register({ email: 'noa@shop.example', password: 'secret1' }, async () => undefined);
  for (let tries = 0; tries < 3; tries++) expect(await register()).toBe(false);
  knowsPassword = true;
  expect(await register()).toBe(true);
  expect(shown).toEqual([0, 409, 0]);
});

it.each([
  [
    'sends the invitation’s code if the shopper types the invited e-mail address',
    'dana@shop.example',
    'Dana@shop.example',
    '/',
    'invitation',
  ],
  [
    'doesn’t send the invitation’s code if the shopper types another e-mail address',
    'dana@shop.example',
    'noa@shop.example',
    '/',
    undefined,
  ],
  [
    'sends the invitation’s code with any e-mail address if the invitation’s link has opened the form',
    'dana@shop.example',
    'new@shop.example',
    '/?registrationEmail=dana@shop.example',
    'invitation',
  ],
  [
    'sends the invitation’s code if the invitation contains no e-mail address',
    '',
    'dana@shop.example',
    '/?registrationEmail=',
    'invitation',
  ],
])('registering %s', async (_, invited, email, address, code) => {
  const request = vi.fn().mockRejectedValue({ statusCode: 409 });
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: {} },
      { provide: DataLayer, useValue: { push: () => undefined, recordButtonClick: () => undefined } },
      { provide: Location, useValue: { path: () => address } },
      { provide: QvCaptcha, useValue: { resetCaptchas: () => undefined, getLastCaptchaVerifyHash: () => null } },
      { provide: Session, useValue: { getUserLoginData: () => undefined, holdBackReload: () => vi.fn(), beginLogin } },
    ],
  });
  const registration = TestBed.inject(Registration);
  registration.storeInvitation('invitation', invited);
  await registration.register({ email, password: 'secret1' }, async () => undefined);
  expect(request.mock.calls[0][0].data.externalUserCode).toBe(code);
});
