import { Location } from '@angular/common';
import { TestBed } from '@angular/core/testing';
import { createAccount } from '../../testing/account';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { LOGIN_WITH_OTP_OPTIONS, ORGANIZATION_TYPES } from './enums';
import { Session } from './session';

let account: ReturnType<typeof createAccount>;
beforeEach(() => void (account = createAccount()));
afterEach(() => void vi.useRealTimers());

describe('logging in', () => {
  it('says what the back end says when it refuses, and keeps nothing', async () => {
    const { alert, request, session } = account;
    const refusal = { statusCode: 401, response: { error: 'Wrong password' } };
    request.mockRejectedValue(refusal);
    await expect(session.login('dana', 'wrong')).rejects.toBe(refusal);
    expect(alert).toHaveBeenCalledWith('Wrong password');
    expect(session.getUserLoginData()).toBeUndefined();
  });

  it('takes an answer without a token for a refusal', async () => {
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
  ])('sends the code for "%s" the right way', (credentials, type) => {
    const { session } = account;
    expect(session.getTypeOfOTPFromCredentials(credentials)).toBe(type);
  });
});

describe('starting afresh', () => {
  const office = { organizationId: 70, organizationTypeId: ORGANIZATION_TYPES.OBLIGO, organizationRoleId: 1 } as const;
  const branches = (...ids: number[]) => ({ organizationBranches: ids.map(id => ({ id })) });

  it.each([
    ['an organisation', {}, office, true],
    ['an organisation of the simple type', {}, { ...office, organizationTypeId: ORGANIZATION_TYPES.SIMPLE }, false],
    ['the same branches in another order', { ...office, ...branches(3, 4) }, { ...office, ...branches(4, 3) }, false],
    ['another branch', { ...office, ...branches(3, 4) }, { ...office, ...branches(3, 5) }, true],
    ['no branches any more', { ...office, ...branches(3) }, office, true],
    ['a loyalty card', {}, { loyaltyClubCardId: '77' }, true],
    ['nothing new', { loyaltyClubCardId: '77' }, { loyaltyClubCardId: '77' }, false],
  ])('with %s', (_, before, after, reloads) => {
    const { reload, session } = account;
    session.setUserLoginData({ uid: 5, token: 't5', ...before });
    vi.clearAllTimers();
    session.setUserLoginData({ uid: 5, token: 't5', ...after });
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledTimes(reloads ? 1 : 0);
  });

  it('not for a card that comes with a login of the dialog, and later for one that a club gives, once all have let go', async () => {
    const { reload, session } = account;
    const card = (loyaltyClubCardId: string) => session.setUserLoginData({ uid: 5, token: 't5', loyaltyClubCardId });
    await session.withoutReload(async () => card('77'));
    const letGo = session.putOffReload();
    await session.withoutReload(async () => card('78'));
    const letGoLater = session.putOffReload();
    card('79');
    letGo();
    vi.advanceTimersByTime(50);
    expect(reload).not.toHaveBeenCalled();
    letGoLater();
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledOnce();
  });

  it('not for a card whose shopper has left meanwhile', () => {
    const { reload, session } = account;
    const [letGo, letGoLater] = [session.putOffReload(), session.putOffReload()];
    session.setUserLoginData({ uid: 5, token: 't5', loyaltyClubCardId: '77' });
    letGo();
    session.setUserLoginData();
    letGoLater();
    session.setUserLoginData({ uid: 5, token: 't6' });
    session.putOffReload()();
    vi.advanceTimersByTime(50);
    expect(reload).not.toHaveBeenCalled();
  });

  it('once only when the address keeps naming another organisation', () => {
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
  ['logs out', undefined, 1],
  ['is replaced by another', { uid: 6, token: 't6' }, 1],
  ['gets another card', { uid: 5, token: 't5', loyaltyClubCardId: '77' }, 0],
])('a shopper who %s in another tab takes this one along', async (_, login, reloads) => {
  const { logIn, reload } = account;
  await logIn();
  localStorage.setItem('userLoginData', JSON.stringify(login ?? null));
  dispatchEvent(new Event('storage'));
  expect(reload).toHaveBeenCalledTimes(reloads);
});

it('"back" from another site to a page from before a logout begins anew', async () => {
  const { logIn, reload } = account;
  await logIn();
  const comeBack = () => dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  comeBack();
  expect(reload).not.toHaveBeenCalled();
  localStorage.removeItem('userLoginData');
  comeBack();
  expect(reload).toHaveBeenCalledOnce();
});

it('what is left of a login that the back end ended goes from every tab', async () => {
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
  ['who was logged in before goes on', 5, true],
  ['another shopper begins anew', 6, false],
])('after a login that the back end ended, %s', async (_, userId, goesOn) => {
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
  ['the same shopper once more leaves the login of other tabs until there is a new one', 5, ['t5', 't']],
  ['another shopper ends the one before at once', 6, [undefined, 't']],
])('a link that logs in %s, and a lost request is sent again', async (_, userId, tokens) => {
  const { logIn, request, session } = account;
  await logIn();
  request
    .mockRejectedValueOnce({ statusCode: 0 })
    .mockResolvedValueOnce({ userId, token: 't', isPolicyApproved: true });
  const kept = () => session.keptLogin?.token;
  const done = session.signOn({ userId, token: 'link' });
  const seen = [kept()];
  // What the old login is refused meanwhile ends nothing.
  expect(session.isHeld('Bearer t5')).toBe(false);
  await vi.advanceTimersByTimeAsync(5000);
  await done;
  expect([...seen, kept()]).toEqual(tokens);
});

it.each([
  ['who had it', 5, 'theirs'],
  ['another', 6, null],
])('what outlives an expired login is there for %s', async (_, userId, left) => {
  const { logIn, request, session } = account;
  await logIn();
  localStorage.setItem('newAddress', 'theirs');
  session.expire();
  onDevice.clear(onDevice.keysOf('returning'));
  request.mockResolvedValue({ userId, token: 't', isPolicyApproved: true });
  await session.login('somebody@shop.example', 'secret');
  expect(localStorage.getItem('newAddress')).toBe(left);
});

it.each([
  ['who is logged in', 5, 'theirs'],
  ['another', 6, null],
])('a link that brings %s leaves them what is theirs', async (_, userId, left) => {
  const { config, logIn, session } = account;
  await logIn();
  localStorage.setItem('newAddress', 'theirs');
  config.loginAsData = { token: 'link', userId };
  // As the shopper's record is read.
  session.setUserLoginData({ uid: userId, token: 'link' });
  expect(localStorage.getItem('newAddress')).toBe(left);
  expect(session.keptLogin?.uid).toBe(userId);
});

describe('logging out', () => {
  it('changes nothing when the back end cannot end the session', async () => {
    const { logIn, request, session } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500 });
    await session.logout();
    expect(session.getUserLoginData()?.uid).toBe(5);
  });

  it.each<[string, { failure?: object; token?: string; answers: object[] }, number, boolean]>([
    ['that the page was closed upon ends with the next one', { answers: [{ success: true }] }, 2, false],
    ['waits there for a network', { answers: [{ statusCode: 0 }, { success: true }] }, 3, false],
    ['ends no login that came later', { token: 'later', answers: [] }, 1, true],
    ['that failed, as the shopper has read, isn’t tried again', { failure: { statusCode: 500 }, answers: [] }, 1, true],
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
    // At the start, and whenever somebody comes back.
    for (let times = 3; times--; await vi.advanceTimersByTimeAsync(0)) await next.finishLogout();
    expect(request).toHaveBeenCalledTimes(asked);
    expect(!!next.getUserLoginData()).toBe(isLoggedIn);
  });

  it('asks nothing of the back end for a guest', async () => {
    const { request, session } = account;
    await session.logout();
    expect(request).not.toHaveBeenCalled();
  });

  it('ends nobody else’s login when its answer comes late, and its own token no longer counts', async () => {
    const { logIn, request, session } = account;
    await logIn();
    let answer!: (body: object) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    expect(session.isHeld('Bearer t5')).toBe(true);
    const done = Promise.all([session.logout(), session.logout()]);
    expect(session.isHeld('Bearer t5')).toBe(false);
    session.setUserLoginData({ uid: 6, token: 't6' }, true);
    answer({ success: true });
    await done;
    expect(request).toHaveBeenCalledTimes(2);
    expect(session.getUserLoginData()?.uid).toBe(6);
    expect(session.isHeld('Bearer t6')).toBe(true);
  });

  it.each([
    ['true', 'false'],
    ['false', 'false'],
    [null, null],
  ])('what a new shopper agreed to holds for nobody after them (%s)', async (before, after) => {
    const { logIn, request, session } = account;
    await logIn();
    if (before) localStorage.setItem('isFirstUserLogin', before);
    request.mockResolvedValueOnce({ success: true });
    await session.logout();
    expect(localStorage.getItem('isFirstUserLogin')).toBe(after);
  });

  it.each([
    ['leads home', '', ['app.home']],
    ['leaves who looks at another category meanwhile there', '/categories/2/products', []],
  ])('%s', async (_, next, opened) => {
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

  it('succeeds when the back end has ended the login already', async () => {
    const { logIn, request, session } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 401 });
    await session.logout();
    expect(session.getUserLoginData()).toBeUndefined();
  });
});
