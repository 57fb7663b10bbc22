import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { createGuestSession } from '../../testing/account';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { LOGIN_WITH_OTP_OPTIONS, ORGANIZATION_TYPES } from './enums';
import { Session } from './session';

let account: ReturnType<typeof createGuestSession>;
beforeEach(() => void (account = createGuestSession()));
afterEach(() => void vi.useRealTimers());

describe('logging in', () => {
  it('shows the back end’s reason if it refuses the login, and stores no login', async () => {
    const { alert, request, session } = account;
    const refusal = { statusCode: 401, response: { error: 'Wrong password' } };
    request.mockRejectedValue(refusal);
    await expect(session.login('dana', 'wrong')).rejects.toBe(refusal);
    expect(alert).toHaveBeenCalledWith('Wrong password');
    expect(session.getUserLoginData()).toBeUndefined();
  });

  it('fails if the response contains no token', async () => {
    const { request, session } = account;
    request.mockResolvedValue({ userId: 5 });
    await expect(session.loginWithToken({ userId: 5, token: 'link' })).rejects.toEqual({ userId: 5 });
    expect(session.getUserLoginData()).toBeUndefined();
  });

  it.each([
    ['dana@shop.co.il', LOGIN_WITH_OTP_OPTIONS.EMAIL],
    ['dana@shop', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
    ['050-555-0101', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
    ['', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
  ])('recognises whether "%s" is an e-mail address or a phone number', (credentials, type) => {
    const { session } = account;
    expect(session.getTypeOfOTPFromCredentials(credentials)).toBe(type);
  });
});

describe('when the login data changes, the app', () => {
  const office = { organizationId: 70, organizationTypeId: ORGANIZATION_TYPES.OBLIGO, organizationRoleId: 1 } as const;
  const branches = (...ids: number[]) => ({ organizationBranches: ids.map(id => ({ id })) });

  it.each([
    ['new organisation', {}, office, true],
    ['organisation of type SIMPLE: no reload', {}, { ...office, organizationTypeId: ORGANIZATION_TYPES.SIMPLE }, false],
    ['branches in another order: no reload', { ...office, ...branches(3, 4) }, { ...office, ...branches(4, 3) }, false],
    ['another branch', { ...office, ...branches(3, 4) }, { ...office, ...branches(3, 5) }, true],
    ['no branches any more', { ...office, ...branches(3) }, office, true],
    ['new loyalty card', {}, { loyaltyClubCardId: '77' }, true],
    ['same loyalty card: no reload', { loyaltyClubCardId: '77' }, { loyaltyClubCardId: '77' }, false],
  ])('reloads only for another organisation, branch or loyalty card (%s)', (_, before, after, reloads) => {
    const { reload, session } = account;
    session.setUserLoginData({ uid: 5, token: 't5', ...before });
    vi.clearAllTimers();
    session.setUserLoginData({ uid: 5, token: 't5', ...after });
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledTimes(reloads ? 1 : 0);
  });

  it('postpones the reload as long as any caller holds it back', async () => {
    const { reload, session } = account;
    const card = (loyaltyClubCardId: string) => session.setUserLoginData({ uid: 5, token: 't5', loyaltyClubCardId });
    await session.runWithoutReload(async () => card('77'));
    const letGo = session.holdBackReload();
    await session.runWithoutReload(async () => card('78'));
    const letGoLater = session.holdBackReload();
    card('79');
    letGo();
    vi.advanceTimersByTime(50);
    expect(reload).not.toHaveBeenCalled();
    letGoLater();
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledOnce();
  });

  it('cancels a postponed reload if the shopper logs out', () => {
    const { reload, session } = account;
    const [letGo, letGoLater] = [session.holdBackReload(), session.holdBackReload()];
    session.setUserLoginData({ uid: 5, token: 't5', loyaltyClubCardId: '77' });
    letGo();
    session.setUserLoginData();
    letGoLater();
    session.setUserLoginData({ uid: 5, token: 't6' });
    session.holdBackReload()();
    vi.advanceTimersByTime(50);
    expect(reload).not.toHaveBeenCalled();
  });

  it('doesn’t reload again and again if the URL still contains the shopper’s old organisation', () => {
    const { config, reload, session } = account;
    config.loginAsData = { token: 't5', userId: 5, organization: { id: 71, roleId: 1 } };
    for (let times = 0; times < 3; times++) {
      session.setUserLoginData({ uid: 5, token: 't5', ...office });
      vi.advanceTimersByTime(50);
      vi.clearAllTimers();
    }
    expect(reload).toHaveBeenCalledTimes(1);
  });
});

it.each([
  ['logout', undefined, 1],
  ['login of another shopper', { uid: 6, token: 't6' }, 1],
  ['only a new loyalty card: no reload', { uid: 5, token: 't5', loyaltyClubCardId: '77' }, 0],
])('a tab reloads when its shopper’s login ends in another tab (%s)', async (_, login, reloads) => {
  const { logIn, reload } = account;
  await logIn();
  localStorage.setItem('userLoginData', JSON.stringify(login ?? null));
  dispatchEvent(new Event('storage'));
  expect(reload).toHaveBeenCalledTimes(reloads);
});

it('"back" from another site reloads the page if the shopper has logged out in the meantime', async () => {
  const { logIn, reload } = account;
  await logIn();
  const comeBack = () => dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  comeBack();
  expect(reload).not.toHaveBeenCalled();
  localStorage.removeItem('userLoginData');
  comeBack();
  expect(reload).toHaveBeenCalledOnce();
});

it('a tab reloads when another tab removes the data of the shopper who was logged in', async () => {
  const { logIn, reload, session } = account;
  await logIn();
  session.setUserLoginData();
  for (const newValue of ['5', null]) {
    expect(reload).not.toHaveBeenCalled();
    dispatchEvent(new StorageEvent('storage', { key: 'formerShopper', newValue }));
  }
  expect(reload).toHaveBeenCalledOnce();
});

it.each([
  ['same shopper: data stays', 5, true],
  ['another shopper', 6, false],
])('logging in removes the data of another shopper who hasn’t logged out (%s)', async (_, userId, goesOn) => {
  const { logIn, reload, request, session } = account;
  await logIn();
  const cleared = vi.fn();
  TestBed.inject(Events).on('logout', cleared);
  session.setUserLoginData();
  request.mockResolvedValue({ userId, token: 't', isPolicyApproved: true });
  await session.login('somebody@shop.example', 'secret');
  vi.advanceTimersByTime(50);
  expect([!cleared.mock.calls.length, !reload.mock.calls.length]).toEqual([goesOn, goesOn]);
  expect(session.getUserLoginData()?.uid).toBe(userId);
});

it.each([
  ['same shopper: login stays', 5, ['t5', 't']],
  ['another shopper', 6, [undefined, 't']],
])('a link that logs a shopper in removes another shopper’s login at once (%s)', async (_, userId, tokens) => {
  const { logIn, request, session } = account;
  await logIn();
  request
    .mockRejectedValueOnce({ statusCode: 0 })
    .mockResolvedValueOnce({ userId, token: 't', isPolicyApproved: true });
  const kept = () => session.storedLogin?.token;
  const done = session.logInFromLink({ userId, token: 'link' });
  const seen = [kept()];
  // In the meantime, a refused request of the old login must not end the session.
  expect(session.isCurrentToken('Bearer t5')).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  await done;
  expect([...seen, kept()]).toEqual(tokens);
});

it.each([
  ['same shopper: data stays', 5, 'theirs'],
  ['another shopper', 6, null],
])('logging in removes the data of another shopper whose login has expired (%s)', async (_, userId, left) => {
  const { logIn, request, session } = account;
  await logIn();
  localStorage.setItem('newAddress', 'theirs');
  session.expireLogin();
  onDevice.clearExcept(onDevice.keysOf('returning'));
  request.mockResolvedValue({ userId, token: 't', isPolicyApproved: true });
  await session.login('somebody@shop.example', 'secret');
  expect(localStorage.getItem('newAddress')).toBe(left);
});

it.each([
  ['same shopper: data stays', 5, 'theirs'],
  ['another shopper', 6, null],
])('a URL that contains a login removes another shopper’s stored data (%s)', async (_, userId, left) => {
  const { config, logIn, session } = account;
  await logIn();
  localStorage.setItem('newAddress', 'theirs');
  config.loginAsData = { token: 'link', userId };
  // This is what happens when the shopper's account has been loaded.
  session.setUserLoginData({ uid: userId, token: 'link' });
  expect(localStorage.getItem('newAddress')).toBe(left);
  expect(session.storedLogin?.uid).toBe(userId);
});

describe('logging out', () => {
  it('keeps the shopper logged in if the back end can’t end the session', async () => {
    const { logIn, request, session } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500 });
    await session.logout();
    expect(session.getUserLoginData()?.uid).toBe(5);
  });

  it.each<[string, { failure?: object; token?: string; answers: object[] }, number, boolean]>([
    ['the page was closed', { answers: [{ success: true }] }, 2, false],
    ['there is no network at first', { answers: [{ statusCode: 0 }, { success: true }] }, 3, false],
    ['but not if there is a newer login', { token: 'later', answers: [] }, 1, true],
    ['but not if the shopper has seen that it failed', { failure: { statusCode: 500 }, answers: [] }, 1, true],
  ])('is completed later if it was interrupted (%s)', async (_, { failure, token, answers }, asked, isLoggedIn) => {
    const { config, logIn, request, session } = account;
    await logIn();
    request.mockClear();
    request.mockReturnValueOnce(failure ? Promise.reject(failure) : new Promise(() => undefined));
    void session.logout();
    await vi.advanceTimersByTimeAsync(0);
    const next = TestBed.runInInjectionContext(() => new Session());
    if (token) config.loginAsData = { token, userId: 5 };
    for (const answer of answers) {
      request.mockImplementationOnce(async () => {
        if ('statusCode' in answer) throw answer;
        return answer;
      });
    }
    // The app calls this at the start, and whenever the shopper returns.
    for (let times = 3; times--; await vi.advanceTimersByTimeAsync(0)) await next.completeInterruptedLogout();
    expect(request).toHaveBeenCalledTimes(asked);
    expect(!!next.getUserLoginData()).toBe(isLoggedIn);
  });

  it('sends no request for a guest', async () => {
    const { request, session } = account;
    await session.logout();
    expect(request).not.toHaveBeenCalled();
  });

  it('invalidates the token at once, and a late response doesn’t end the next login', async () => {
    const { logIn, request, session } = account;
    await logIn();
    let answer!: (body: object) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    expect(session.isCurrentToken('Bearer t5')).toBe(true);
    const done = Promise.all([session.logout(), session.logout()]);
    expect(session.isCurrentToken('Bearer t5')).toBe(false);
    session.setUserLoginData({ uid: 6, token: 't6' }, true);
    answer({ success: true });
    await done;
    expect(request).toHaveBeenCalledTimes(2);
    expect(session.getUserLoginData()?.uid).toBe(6);
    expect(session.isCurrentToken('Bearer t6')).toBe(true);
  });

  it.each([
    ['newly registered: no longer new', 'true', 'false'],
    ['not new: unchanged', 'false', 'false'],
    ['nothing stored: unchanged', null, null],
  ])('updates whether the shopper counts as newly registered (%s)', async (_, before, after) => {
    const { logIn, request, session } = account;
    await logIn();
    if (before) localStorage.setItem('isFirstUserLogin', before);
    request.mockResolvedValueOnce({ success: true });
    await session.logout();
    expect(localStorage.getItem('isFirstUserLogin')).toBe(after);
  });

  it.each([
    ['no other screen', '', ['app.home']],
    ['another category', '/categories/2/products', []],
  ])('opens the home screen, unless the shopper has opened another screen meanwhile (%s)', async (_, next, opened) => {
    const { go, logIn, request, session } = account;
    const location = TestBed.inject(Location);
    location.go('/categories/1/products');
    await logIn();
    let answer!: (body: object) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const done = session.logout();
    if (next) location.go(next);
    answer({ success: true });
    await done;
    expect(go.mock.calls.flat()).toEqual(opened);
  });

  it('succeeds if the back end has already ended the session', async () => {
    const { logIn, request, session } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 401 });
    await session.logout();
    expect(session.getUserLoginData()).toBeUndefined();
  });
});
