import { TestBed } from '@angular/core/testing';
import { Events } from '../frame/events';
import { FirstLogin } from './first-login';
import { Session } from './session';

const { beginLogin } = Session.prototype;

it('doesn’t log a new shopper in if somebody else has begun to log in before the account was created', async () => {
  const session = { login: vi.fn(async () => ({})), beginLogin, loginCount: 0 };
  TestBed.configureTestingModule({ providers: [{ provide: Session, useValue: session }] });
  const create = async () => void TestBed.inject(Session).beginLogin();
  const shopper = { email: 'noa@shop.example', password: 'secret1' };
  await expect(TestBed.inject(FirstLogin).runAndLogIn(create, shopper)).rejects.toBeUndefined();
  expect(session.login).not.toHaveBeenCalled();
});

it('logs a new shopper in who registers again before the first response has arrived', async () => {
  const session = { login: vi.fn(async () => ({})), beginLogin, loginCount: 0 };
  TestBed.configureTestingModule({ providers: [{ provide: Session, useValue: session }] });
  const shopper = { email: 'noa@shop.example', password: 'secret1' };
  const register = (create: () => Promise<unknown>) => TestBed.inject(FirstLogin).runAndLogIn(create, shopper);
  void register(() => new Promise(() => undefined));
  await register(() => Promise.reject({ statusCode: 409, response: { error: 'This email already exists' } }));
  expect(session.login).toHaveBeenCalledOnce();
});

it('shows no failure of a registration after a later login has succeeded', async () => {
  const session = { beginLogin, loginCount: 0, getUserLoginData: () => ({ uid: 5 }) };
  TestBed.configureTestingModule({ providers: [{ provide: Session, useValue: session }] });
  const alert = vi.fn();
  TestBed.inject(Events).on('qvApi.error', alert);
  const create = () => {
    TestBed.inject(Session).beginLogin();
    return Promise.reject({ statusCode: 0 });
  };
  const shopper = { email: 'noa@shop.example', password: 'secret1' };
  await expect(TestBed.inject(FirstLogin).runAndLogIn(create, shopper)).rejects.toBeUndefined();
  expect(alert).not.toHaveBeenCalled();
});
