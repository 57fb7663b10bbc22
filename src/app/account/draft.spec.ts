import { TestBed } from '@angular/core/testing';
import { createAccount } from '../../testing/account';
import { dropDraft, keepDraft } from './draft';
import type { Session } from './session';

let account: ReturnType<typeof createAccount>;
beforeEach(() => void (account = createAccount()));
afterEach(() => void vi.useRealTimers());

/** Types that into a form, and looks elsewhere. */
const write = (text: string): void => {
  TestBed.runInInjectionContext(() => keepDraft('passwordMail', () => ({ text, password: 'secret' })));
  document.dispatchEvent(new Event('visibilitychange'));
};
const found = () => TestBed.runInInjectionContext(() => keepDraft('passwordMail', () => ({})));

const logOut = async (session: Session) => {
  account.request.mockResolvedValueOnce({ success: true });
  await session.logout();
};

it.each<[string, (session: Session) => unknown, boolean]>([
  ['is there again', () => undefined, true],
  ['goes along into the login', () => account.logIn(), true],
  ['ends after ten minutes', () => vi.advanceTimersByTime(600_000), false],
  ['ends with a logout', async session => (await account.logIn(), await logOut(session)), false],
  ['ends where it is wanted no more', () => dropDraft('passwordMail'), false],
])('what a guest has begun %s', async (_, pass, isThere) => {
  write('Your cashier');
  await pass(account.session);
  expect(found()).toEqual(isThere ? { text: 'Your cashier' } : {});
});

it('what a shopper has begun waits for them after an expired login, and for nobody after a logout', async () => {
  await account.logIn();
  write('My order');
  account.session.expire();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(found()).toEqual({});
  await account.logIn();
  expect(found()).toEqual({ text: 'My order' });
  await logOut(account.session);
  // The form may still stand there.
  document.dispatchEvent(new Event('visibilitychange'));
  expect([sessionStorage.getItem('drafts'), sessionStorage.getItem('ownDrafts')]).toEqual([null, null]);
});

it('what a shopper has begun leaves the device with another one’s login, though their form still stands there', async () => {
  await account.logIn();
  write('My order');
  account.request.mockResolvedValueOnce({ userId: 6, token: 't6', isPolicyApproved: true });
  await account.session.login('yael@shop.example', 'secret');
  document.dispatchEvent(new Event('visibilitychange'));
  expect(JSON.stringify({ ...sessionStorage })).not.toContain('My order');
  expect(found()).toEqual({});
});
