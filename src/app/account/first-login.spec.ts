import { TestBed } from '@angular/core/testing';
import { FirstLogin } from './first-login';
import { Session } from './session';

it('doesn’t log a new shopper in if somebody else has begun to log in before the account was created', async () => {
  const session = { login: vi.fn(async () => ({})), loginCount: 0 };
  TestBed.configureTestingModule({ providers: [{ provide: Session, useValue: session }] });
  const create = async () => session.loginCount++;
  const shopper = { email: 'noa@shop.example', password: 'secret1' };
  await expect(TestBed.inject(FirstLogin).runAndLogIn(create, shopper)).rejects.toBeUndefined();
  expect(session.login).not.toHaveBeenCalled();
});
