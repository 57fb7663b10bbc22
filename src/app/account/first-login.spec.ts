import { TestBed } from '@angular/core/testing';
import { FirstLogin } from './first-login';
import { Session } from './session';

it('doesn’t log a new shopper in if somebody else has logged in before the account was created', async () => {
  const login = vi.fn(async () => ({}));
  let uid: number | undefined;
  TestBed.configureTestingModule({
    providers: [{ provide: Session, useValue: { login, getUserLoginData: () => uid && { uid } } }],
  });
  const create = async () => (uid = 6);
  const shopper = { email: 'noa@shop.example', password: 'secret1' };
  await expect(TestBed.inject(FirstLogin).runAndLogIn(create, shopper)).rejects.toThrow();
  expect(login).not.toHaveBeenCalled();
});
