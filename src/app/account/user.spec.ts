import { TestBed } from '@angular/core/testing';
import { createGuestSession } from '../../testing/account';
import { Events } from '../frame/events';
import { POLICY_ENFORCEMENT_MODES } from './enums';
import { Session } from './session';
import { User } from './user';

let account: ReturnType<typeof createGuestSession>;
let session: Session;
let user: User;

beforeEach(() => {
  account = createGuestSession();
  session = TestBed.inject(Session);
  user = TestBed.inject(User);
});

afterEach(() => void vi.useRealTimers());

describe('loading the shopper’s account', () => {
  it('sends only one request if two callers need the account at the same time', async () => {
    const { logIn, request } = account;
    await logIn();
    request.mockResolvedValueOnce({ firstName: 'Dana', points: 3 }).mockResolvedValueOnce({ firstName: 'Dan' });
    const [first, second] = await Promise.all([user.getUserSettings(), user.getUserSettings()]);
    expect(first).toBe(second);
    expect(await user.getUserSettings(true)).toBe(first);
    expect(first).toEqual({ firstName: 'Dan', lastName: '' });
    expect(request).toHaveBeenCalledTimes(3);
  });

  it.each([
    ['the shopper has logged out', () => session.setUserLoginData()],
    ['another shopper has logged in', () => session.setUserLoginData({ uid: 6, token: 't6' })],
  ])('ignores the response if %s meanwhile', async (_, change) => {
    const { logIn, request } = account;
    await logIn();
    let answer!: (record: unknown) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const reading = user.getUserSettings();
    await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
    change();
    const login = session.getUserLoginData();
    answer({ firstName: 'Dana', loyaltyClubCardId: '77' });
    expect(await reading).toEqual({});
    expect(session.getUserLoginData()).toEqual(login);
  });

  it('keeps the shopper logged in if the back end fails', async () => {
    const { logIn, request } = account;
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500, response: null });
    expect(await user.getUserSettings()).toEqual({});
    expect(session.getUserLoginData()?.uid).toBe(5);
  });

  it('makes getKnownUserSettings() reject if the back end fails', async () => {
    const { logIn, request } = account;
    await logIn();
    const down = () => request.mockRejectedValueOnce({ statusCode: 500, response: null });
    down();
    await user.getUserSettings();
    down();
    await expect(user.getKnownUserSettings()).rejects.toBe('record not known');
    request.mockResolvedValueOnce({ id: 5, creditCards: [] });
    expect(await user.getKnownUserSettings()).toMatchObject({ id: 5 });
  });

  it('logs the shopper out if the account isn’t verified', async () => {
    const { go, logIn, request } = account;
    await logIn();
    request
      .mockRejectedValueOnce({ response: { code: 'accountNotVerified' } })
      .mockResolvedValueOnce({ success: true });
    await user.getUserSettings();
    await vi.waitFor(() => expect(go).toHaveBeenCalledWith('app.home'));
    expect(session.getUserLoginData()).toBeUndefined();
  });

  it('doesn’t cancel a login from a link if the account isn’t verified for the stored login', async () => {
    const { logIn, request } = account;
    await logIn();
    let answer!: (session: object) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const linked = session.logInFromLink({ userId: 5, token: 'link' });
    request.mockRejectedValueOnce({ response: { code: 'accountNotVerified' } }).mockResolvedValue({ success: true });
    await user.getUserSettings();
    answer({ userId: 5, token: 't6', isPolicyApproved: true });
    await linked;
    expect(session.getUserLoginData()?.token).toBe('t6');
  });

  it('sets the shopper’s loyalty card, credit and delivery area', async () => {
    const { config, logIn, request } = account;
    config['branch'] = { id: 1, areas: [{ id: 101 }] };
    await logIn();
    request.mockResolvedValueOnce({
      loyaltyClubs: [{ loyaltyCardId: '88' }],
      isCreditCustomer: true,
      creditCustomerRemainingSum: 12,
      areaId: 101,
      areaName: 'Tel Aviv',
    });
    await user.getUserSettings();
    expect(session.getUserLoginData()?.loyaltyClubCardId).toBe('88');
    expect(user.creditCustomerRemainingSum).toBe(12);
    expect(config).toMatchObject({ branchAreaId: 101, branchAreaName: 'Tel Aviv' });
  });

  it('can update the area alone, which doesn’t reload the app even if the loyalty card is new', async () => {
    const { logIn, request } = account;
    await logIn();
    request
      .mockResolvedValueOnce({ id: 5, areaId: 1 })
      .mockResolvedValueOnce({ id: 5, areaId: 2, loyaltyClubCardId: '77' });
    await user.getUserSettings();
    request.mockClear();
    await Promise.all([user.reloadArea(), user.reloadArea()]);
    expect(request).toHaveBeenCalledOnce();
    expect([user.settings.areaId, session.isReloading]).toEqual([2, false]);
  });

  it('ignores the account’s delivery area if the chosen branch doesn’t deliver there', async () => {
    const { config, logIn, request } = account;
    config['branch'] = { id: 1, areas: [{ id: 101 }] };
    await logIn();
    request.mockResolvedValueOnce({ areaId: 201, areaName: 'Haifa' });
    await user.getUserSettings();
    expect(config).not.toMatchObject({ branchAreaId: 201 });
  });

  it('asks for consent to the terms only once, even if the account is loaded twice', async () => {
    const { config, dialog, logIn, request } = account;
    config['retailer'] = { settings: {}, policyEnforcementModeId: POLICY_ENFORCEMENT_MODES.FORCE };
    dialog.mockReturnValue(new Promise(() => undefined));
    await logIn();
    request.mockResolvedValue({ id: 5 });
    await user.getUserSettings();
    await user.getUserSettings(true);
    expect(dialog).toHaveBeenCalledTimes(1);
    expect(dialog.mock.calls[0][0]).toMatchObject({ inputs: { userId: 5, allowClosing: false }, escapeToClose: false });
  });

  it('doesn’t ask for consent to the terms while the shopper is reading them', async () => {
    const { config, dialog, logIn, request, state, transitions } = account;
    config['retailer'] = { settings: {}, policyEnforcementModeId: POLICY_ENFORCEMENT_MODES.FORCE };
    state.current.name = 'app.policies';
    await logIn();
    request.mockResolvedValue({ id: 5 });
    await user.getUserSettings();
    const move = (name: string) => {
      state.current.name = name;
      transitions.onSuccess.mock.calls[0][1]();
    };
    move('app.terms-and-conditions');
    expect(dialog).not.toHaveBeenCalled();
    move('app.home');
    expect(dialog).toHaveBeenCalledOnce();
  });

  it('is already possible in a listener of the “login” event', async () => {
    const { logIn, request } = account;
    const guest = user.getUserSettings();
    await expect(guest).rejects.toBe('not logged in');
    request.mockResolvedValue({ firstName: 'Dana' });
    let heard: unknown;
    TestBed.inject(Events).on('login', () => {
      heard = session.getUserLoginData();
      void user.getUserSettings();
    });
    await logIn();
    expect(heard).toEqual({ uid: 5, email: 'dana@shop.example', token: 't5' });
    expect(session.getAuthorizationToken()).toBe('Bearer t5');
    expect(await user.getUserSettings()).toEqual({ firstName: 'Dana', lastName: '' });
  });

  it('succeeds after a login in another tab', async () => {
    await expect(user.getUserSettings()).rejects.toBe('not logged in');
    localStorage.setItem('userLoginData', '{"uid":5,"token":"t5"}');
    account.request.mockResolvedValue({ firstName: 'Dana' });
    expect(await user.getUserSettings()).toMatchObject({ firstName: 'Dana' });
  });

  it('stores only data that a logout removes from the device', async () => {
    const { logIn, request } = account;
    await logIn();
    localStorage.setItem('ageRestriction', 'true');
    request.mockResolvedValueOnce({ firstName: 'Dana' }).mockResolvedValueOnce({ success: true });
    await user.getUserSettings();
    let heard: unknown;
    TestBed.inject(Events).on('logout', () => (heard = [session.getUserLoginData(), { ...user.settings }]));
    await session.logout();
    expect(heard).toEqual([undefined, {}]);
    expect(Object.keys(localStorage)).toEqual(['logouts']);
  });
});
