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
  it('shows the back end’s message if it refuses the login', async () => {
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
    ['before', ['maya', 'dana']],
    ['after', ['dana', 'maya']],
  ])('has no effect if its response arrives %s that of a later login', async (_, order) => {
    const { alert, request, session } = account;
    const answers: Record<string, (session: object) => void> = {};
    request.mockImplementation(({ data }) => new Promise(resolve => (answers[data.username] = resolve)));
    const [first, next] = ['maya', 'dana'].map(name => session.login(name, 'secret'));
    const isGivenUp = expect(first).rejects.toBeUndefined();
    for (const name of order) {
      answers[name]({ userId: name === 'dana' ? 5 : 6, token: name });
      await vi.advanceTimersByTimeAsync(0);
    }
    await Promise.all([isGivenUp, next]);
    expect([session.getUserLoginData()?.uid, alert.mock.calls]).toEqual([5, []]);
  });

  it('has no effect if somebody else has logged in in another tab meanwhile', async () => {
    const { request, session } = account;
    request.mockImplementation(async () => {
      onDevice.setItem('userLoginData', JSON.stringify({ uid: 5, token: 't5' }));
      return { userId: 6, token: 't6' };
    });
    await expect(session.login('maya@shop.example', 'secret')).rejects.toBeUndefined();
    expect(session.getUserLoginData()?.uid).toBe(5);
  });

  it.each([
    ['dana@shop.co.il', 'an e-mail address'],
    ['dana@shop', 'a phone number'],
    ['050-555-0101', 'a phone number'],
    ['', 'a phone number'],
  ])('treats the entry "%s" as %s', (credentials, type) => {
    const { session } = account;
    const { EMAIL, PHONE_NUMBER } = LOGIN_WITH_OTP_OPTIONS;
    expect(session.getTypeOfOTPFromCredentials(credentials)).toBe(type === 'a phone number' ? PHONE_NUMBER : EMAIL);
  });
});

describe('when the login data changes, the app', () => {
  const office = { organizationId: 70, organizationTypeId: ORGANIZATION_TYPES.OBLIGO, organizationRoleId: 1 } as const;
  const branches = (...ids: number[]) => ({ organizationBranches: ids.map(id => ({ id })) });

  it.each([
    ['reloads if the shopper has joined an organisation', {}, office, true],
    [
      'doesn’t reload if the shopper has joined an organisation of type SIMPLE',
      {},
      { ...office, organizationTypeId: ORGANIZATION_TYPES.SIMPLE },
      false,
    ],
    [
      'doesn’t reload if the organisation’s branches are in another order',
      { ...office, ...branches(3, 4) },
      { ...office, ...branches(4, 3) },
      false,
    ],
    [
      'reloads if the organisation’s branches have changed',
      { ...office, ...branches(3, 4) },
      { ...office, ...branches(3, 5) },
      true,
    ],
    ['reloads if the organisation no longer lists its branches', { ...office, ...branches(3) }, office, true],
    ['reloads for a new loyalty card', {}, { loyaltyClubCardId: '77' }, true],
    ['doesn’t reload for the same loyalty card', { loyaltyClubCardId: '77' }, { loyaltyClubCardId: '77' }, false],
  ])('%s', (_, before, after, reloads) => {
    const { reload, session } = account;
    session.setUserLoginData({ uid: 5, token: 't5', ...before });
    vi.clearAllTimers();
    session.setUserLoginData({ uid: 5, token: 't5', ...after });
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledTimes(reloads ? 1 : 0);
  });

  it('doesn’t reload before all callers of holdBackReload() allow it', async () => {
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

  it('doesn’t reload for a new loyalty card if the shopper has logged out meanwhile', () => {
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

  it('reloads only once if the URL contains outdated login data', () => {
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
  ['reloads after a logout', undefined, 1],
  ['reloads after a login of another shopper', { uid: 6, token: 't6' }, 1],
  ['doesn’t reload after a change of the loyalty card', { uid: 5, token: 't5', loyaltyClubCardId: '77' }, 0],
])('the page %s in another tab', async (_, login, reloads) => {
  const { logIn, reload } = account;
  await logIn();
  localStorage.setItem('userLoginData', JSON.stringify(login ?? null));
  dispatchEvent(new Event('storage'));
  expect(reload).toHaveBeenCalledTimes(reloads);
});

it('going back from another site reloads the page if the shopper has logged out meanwhile', async () => {
  const { logIn, reload } = account;
  await logIn();
  const comeBack = () => dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  comeBack();
  expect(reload).not.toHaveBeenCalled();
  localStorage.removeItem('userLoginData');
  comeBack();
  expect(reload).toHaveBeenCalledOnce();
});

it('the page reloads when another tab removes the data of a shopper whose login has ended', async () => {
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
  ['the next login of the same shopper keeps the stored data', 5, true],
  ['the login of another shopper removes the stored data', 6, false],
])('if a login has ended without a logout, %s', async (_, userId, goesOn) => {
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
  ['of the same shopper doesn’t reload the page', 5, 0],
  ['of another shopper reloads the page', 6, 1],
])('after a logout, the login %s', async (_, userId, reloads) => {
  const { logIn, reload, request, session } = account;
  await logIn();
  // The work of the shopper who logs out may never end, so it doesn't hold back the reload.
  session.holdBackReload();
  request.mockResolvedValueOnce({ success: true });
  await session.logout();
  const letGo = session.holdBackReload();
  request.mockResolvedValue({ userId, token: 't', isPolicyApproved: true });
  await session.login('somebody@shop.example', 'secret');
  vi.advanceTimersByTime(50);
  expect(reload).not.toHaveBeenCalled();
  letGo();
  vi.advanceTimersByTime(50);
  expect(reload).toHaveBeenCalledTimes(reloads);
  expect(session.isReloadingForNext).toBe(!!reloads);
});

it.each([
  ['keeps their old login until the response arrives', 5, ['t5', 't']],
  ['removes another shopper’s login at once', 6, [undefined, 't']],
])('a link that logs a shopper in %s', async (_, userId, tokens) => {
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

it('a second tap on a link doesn’t use its token again while the first login is in progress', async () => {
  const { request, session } = account;
  request.mockResolvedValueOnce({ userId: 5, token: 't5', isPolicyApproved: true });
  request.mockRejectedValue({ statusCode: 404 });
  await Promise.all([1, 2].map(() => session.logInFromLink({ userId: 5, token: 'link' })));
  expect(session.storedLogin?.token).toBe('t5');
});

it('a later tap on a link logs the shopper in if the first login gets no response', async () => {
  const { request, session } = account;
  request.mockReturnValueOnce(new Promise(() => undefined));
  void session.logInFromLink({ userId: 5, token: 'link' });
  vi.advanceTimersByTime(20_000);
  request.mockResolvedValueOnce({ userId: 5, token: 't5', isPolicyApproved: true });
  void session.logInFromLink({ userId: 5, token: 'link' });
  await vi.advanceTimersByTimeAsync(0);
  expect(session.storedLogin?.token).toBe('t5');
});

it('a link doesn’t log a shopper in again who has logged out before the response', async () => {
  const { logIn, request, session } = account;
  await logIn();
  let answer!: (session: object) => void;
  request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  const linked = session.logInFromLink({ userId: 5, token: 'link' });
  request.mockResolvedValueOnce({ success: true });
  await session.logout();
  answer({ userId: 5, token: 't', isPolicyApproved: true });
  await linked;
  expect(session.getUserLoginData()).toBeUndefined();
});

it('after an outage, a link doesn’t try again to log a shopper in who is logging in by hand', async () => {
  const { request, session } = account;
  request.mockRejectedValueOnce({ statusCode: 0 });
  const linked = session.logInFromLink({ userId: 5, token: 'link' });
  let answer!: (session: object) => void;
  request.mockReturnValue(new Promise(resolve => (answer = resolve)));
  const typed = session.login('dana@shop.example', 'secret');
  await vi.advanceTimersByTimeAsync(5000);
  answer({ userId: 5, token: 't5', isPolicyApproved: true });
  await Promise.all([typed, linked]);
  expect([session.storedLogin?.token, session.isSSOLoginInProgress]).toEqual(['t5', false]);
});

it.each([
  ['the next login of the same shopper keeps the stored data', 5, 'theirs'],
  ['the login of another shopper removes the stored data', 6, null],
])('if a login has expired, %s', async (_, userId, left) => {
  const { logIn, request, session } = account;
  await logIn();
  localStorage.setItem('newAddress', 'theirs');
  session.expireLogin();
  onDevice.clearPersonalExcept(onDevice.keysOf('returning'));
  request.mockResolvedValue({ userId, token: 't', isPolicyApproved: true });
  await session.login('somebody@shop.example', 'secret');
  expect(localStorage.getItem('newAddress')).toBe(left);
});

it.each([
  ['keeps the stored data of the same shopper', 5, 'theirs'],
  ['removes the stored data of another shopper', 6, null],
])('a login in the URL %s', async (_, userId, left) => {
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
  it('leaves the shopper logged in if the back end fails', async () => {
    const { logIn, request, session } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500 });
    await session.logout();
    expect(session.getUserLoginData()?.uid).toBe(5);
  });

  it.each<[string, { failure?: object; token?: string; answers: object[] }, number, boolean]>([
    ['is completed at the next start if the page was closed', { answers: [{ success: true }] }, 2, false],
    [
      'is tried again at the next start until there is a network',
      { answers: [{ statusCode: 0 }, { success: true }] },
      3,
      false,
    ],
    ['isn’t completed at the next start if there is a newer login', { token: 'later', answers: [] }, 1, true],
    [
      'isn’t tried again at the next start if the shopper has seen it fail',
      { failure: { statusCode: 500 }, answers: [] },
      1,
      true,
    ],
  ])('%s', async (_, { failure, token, answers }, asked, isLoggedIn) => {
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

  it('doesn’t end the next shopper’s login if the response arrives late', async () => {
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
    ['forgets that the shopper had just registered', 'true', 'false'],
    ['changes nothing if the shopper hadn’t just registered', 'false', 'false'],
    ['stores nothing about a registration if nothing was stored before', null, null],
  ])('%s', async (_, before, after) => {
    const { logIn, request, session } = account;
    await logIn();
    if (before) localStorage.setItem('isFirstUserLogin', before);
    request.mockResolvedValueOnce({ success: true });
    await session.logout();
    expect(localStorage.getItem('isFirstUserLogin')).toBe(after);
  });

  it.each([
    ['opens the home screen', '', undefined, ['app.home']],
    [
      'doesn’t open the home screen if the shopper has opened another screen meanwhile',
      '/categories/2/products',
      undefined,
      [],
    ],
    ['doesn’t interrupt a dialog that is closing above the home screen', '', 'app.home', []],
  ])('%s', async (_, next, changing, opened) => {
    const { go, logIn, request, session, state } = account;
    Object.assign(state, { transition: changing && { dynamic: () => true, to: () => ({ name: changing }) } });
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
