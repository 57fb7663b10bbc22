/*
 * Checks how long a form's draft survives: across reopening, logins, an expired login, logouts and
 * a change of shopper. A test stores a draft with write(), changes the session or the clock, and
 * reads the draft back with found(). Both helpers call restoreAndKeepDraft() in an injection
 * context, and share the session that is created anew before each test.
 */
import { TestBed } from '@angular/core/testing';
import { createGuestSession } from '../../testing/account';
import { dropDraft, restoreAndKeepDraft } from './draft';
import type { Session } from './session';

let account: ReturnType<typeof createGuestSession>;
beforeEach(() => void (account = createGuestSession()));
afterEach(() => void vi.useRealTimers());

/** Types a text into a form and switches to another tab, which stores the draft. */
const write = (text: string): void => {
  // The password is there to be filtered out: the tests expect only `text` to come back.
  TestBed.runInInjectionContext(() => restoreAndKeepDraft('passwordMail', () => ({ text, password: 'secret' })));
  document.dispatchEvent(new Event('visibilitychange'));
};
/**
 * Reading also registers a handler that would store an empty draft at the next `visibilitychange`,
 * so such an event between two reads could replace the draft.
 */
const found = () => TestBed.runInInjectionContext(() => restoreAndKeepDraft('passwordMail', () => ({})));

const logOut = async (session: Session) => {
  // Queues a single answer, so this must come right before the logout that uses it up.
  account.request.mockResolvedValueOnce({ success: true });
  await session.logout();
};

// Each row has the end of the test's name, what happens between writing and reading, and whether
// the draft is still there. Ten minutes are exactly 600,000 ms, and a guest's draft must be
// younger than that, so it is already lost at the limit.
it.each<[string, (session: Session) => unknown, boolean]>([
  ['restored if the form opens again at once', () => undefined, true],
  ['restored if the form opens again after a login', () => account.logIn(), true],
  ['lost after ten minutes', () => vi.advanceTimersByTime(600_000), false],
  ['lost after a logout', async session => (await account.logIn(), await logOut(session)), false],
  ['lost after dropDraft()', () => dropDraft('passwordMail'), false],
])('what a guest has typed into a form is %s', async (_, pass, isThere) => {
  write('Your cashier');
  await pass(account.session);
  expect(found()).toEqual(isThere ? { text: 'Your cashier' } : {});
});

it('restores what a shopper has typed when they log in again after their login has expired', async () => {
  await account.logIn();
  write('My order');
  account.session.expireLogin();
  document.dispatchEvent(new Event('visibilitychange'));
  expect(found()).toEqual({});
  await account.logIn();
  expect(found()).toEqual({ text: 'My order' });
  await logOut(account.session);
  // The form may still be open, and must not store the draft again.
  document.dispatchEvent(new Event('visibilitychange'));
  expect([sessionStorage.getItem('drafts'), sessionStorage.getItem('ownDrafts')]).toEqual([null, null]);
});

it('removes what a shopper has typed into a form when another shopper logs in', async () => {
  await account.logIn();
  write('My order');
  account.request.mockResolvedValueOnce({ userId: 6, token: 't6', isPolicyApproved: true });
  await account.session.login('yael@shop.example', 'secret');
  // The first shopper's form still has its handler, which must not write the draft back now that
  // user 6 is logged in.
  document.dispatchEvent(new Event('visibilitychange'));
  expect(JSON.stringify({ ...sessionStorage })).not.toContain('My order');
  expect(found()).toEqual({});
});
