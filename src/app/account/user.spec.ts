import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Reload } from '../frame/reload';
import { Root } from '../frame/root';
import { LOGIN_WITH_OTP_OPTIONS, ORGANIZATION_TYPES, POLICY_ENFORCEMENT_MODES } from './enums';
import { User } from './user';

const request = vi.fn();
const reload = vi.fn();
const alert = vi.fn();
const dialog = vi.fn();
const go = vi.fn();
let config: { loginAsData: Record<string, unknown>; branch?: { id: number }; [field: string]: unknown };
let user: User;

beforeEach(() => {
  vi.resetAllMocks();
  vi.useFakeTimers();
  localStorage.clear();
  sessionStorage.clear();
  alert.mockResolvedValue(undefined);
  dialog.mockResolvedValue(undefined);
  config = {
    loginAsData: {},
    branch: { id: 1 },
    retailer: { settings: {} },
    waitForBranchId: () => Promise.resolve(1),
    setLocalStorageItem: vi.fn(),
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Config, useValue: config },
      { provide: MDesign, useValue: { alert, dialog } },
      { provide: Reload, useValue: { reload } },
      { provide: StateService, useValue: { go } },
    ],
  });
  user = TestBed.inject(User);
});

afterEach(() => void vi.useRealTimers());

const session = { userId: 5, token: 't5', isPolicyApproved: true };

async function logIn(more = {}): Promise<void> {
  request.mockResolvedValueOnce({ ...session, ...more });
  await user.login('dana@shop.example', 'secret');
}

describe('logging in', () => {
  it('tells those who listen, who see the new shopper and read the record afresh', async () => {
    const guest = user.getUserSettings();
    await expect(guest).rejects.toBe('not logged in');
    request.mockResolvedValue({ firstName: 'Dana' });
    let heard: unknown;
    TestBed.inject(Events).on('login', () => {
      heard = user.getUserLoginData();
      void user.getUserSettings();
    });
    await logIn();
    expect(heard).toEqual({ uid: 5, email: 'dana@shop.example', token: 't5' });
    expect(user.getAuthorizationToken()).toBe('Bearer t5');
    expect(await user.getUserSettings()).toEqual({ firstName: 'Dana', lastName: '' });
  });

  it('says what the back end says when it refuses, and keeps nothing', async () => {
    const refusal = { statusCode: 401, response: { error: 'Wrong password' } };
    request.mockRejectedValue(refusal);
    await expect(user.login('dana', 'wrong')).rejects.toBe(refusal);
    expect(alert).toHaveBeenCalledWith('Wrong password');
    expect(user.getUserLoginData()).toBeUndefined();
  });

  it('takes an answer without a token for a refusal', async () => {
    request.mockResolvedValue({ userId: 5 });
    await expect(user.loginWithToken(5, 'link')).rejects.toEqual({ userId: 5 });
    expect(user.getUserLoginData()).toBeUndefined();
  });

  it.each([
    ['dana@shop.co.il', LOGIN_WITH_OTP_OPTIONS.EMAIL],
    ['dana@shop', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
    ['050-555-0101', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
    ['', LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER],
  ])('sends the code for "%s" the right way', (credentials, type) => {
    expect(user.getTypeOfOTPFromCredentials(credentials)).toBe(type);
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
    user.setUserLoginData({ uid: 5, token: 't5', ...before });
    vi.clearAllTimers();
    user.setUserLoginData({ uid: 5, token: 't5', ...after });
    vi.advanceTimersByTime(50);
    expect(reload).toHaveBeenCalledTimes(reloads ? 1 : 0);
  });

  it('not for a card while the login dialog deals with it', () => {
    user.setIsTriggerMultiLoyalty(true);
    user.setUserLoginData({ uid: 5, token: 't5', loyaltyClubCardId: '77' });
    vi.advanceTimersByTime(50);
    expect(reload).not.toHaveBeenCalled();
  });

  it('once only when the address keeps naming another organisation', () => {
    config.loginAsData = { token: 't5', userId: 5, organization: { id: 71, roleId: 1 } };
    for (let times = 0; times < 3; times++) {
      user.setUserLoginData({ uid: 5, token: 't5', ...office });
      vi.advanceTimersByTime(50);
      vi.clearAllTimers();
    }
    expect(reload).toHaveBeenCalledTimes(1);
  });
});

describe("the shopper's record", () => {
  it('is read once for all who ask, and changes in place', async () => {
    await logIn();
    request.mockResolvedValueOnce({ firstName: 'Dana', points: 3 }).mockResolvedValueOnce({ firstName: 'Dan' });
    const [first, second] = await Promise.all([user.getUserSettings(), user.getUserSettings()]);
    expect(first).toBe(second);
    expect(await user.getUserSettings(true)).toBe(first);
    expect(first).toEqual({ firstName: 'Dan', lastName: '' });
    expect(request).toHaveBeenCalledTimes(3);
  });

  it.each([
    ['the shopper has logged out', () => user.setUserLoginData()],
    ['another shopper has logged in', () => user.setUserLoginData({ uid: 6, token: 't6' })],
  ])('is dropped when it comes after %s', async (_, change) => {
    await logIn();
    let answer!: (record: unknown) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const reading = user.getUserSettings();
    await vi.waitFor(() => expect(request).toHaveBeenCalledTimes(2));
    change();
    const login = user.getUserLoginData();
    answer({ firstName: 'Dana', loyaltyClubCardId: '77' });
    expect(await reading).toEqual({});
    expect(user.getUserLoginData()).toEqual(login);
  });

  it('keeps the last one when it cannot be read', async () => {
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500, response: null });
    expect(await user.getUserSettings()).toEqual({});
    expect(user.getUserLoginData()?.uid).toBe(5);
  });

  it('logs out whom the back end does not take for verified', async () => {
    await logIn();
    request
      .mockRejectedValueOnce({ response: { code: 'accountNotVerified' } })
      .mockResolvedValueOnce({ success: true });
    await user.getUserSettings();
    await vi.waitFor(() => expect(go).toHaveBeenCalledWith('app.home'));
    expect(user.getUserLoginData()).toBeUndefined();
  });

  it('brings the card of the first club, the credit and a missing area along', async () => {
    await logIn();
    request.mockResolvedValueOnce({
      loyaltyClubs: [{ loyaltyCardId: '88' }],
      isCreditCustomer: true,
      creditCustomerRemainingSum: 12,
      areaId: 101,
      areaName: 'Tel Aviv',
    });
    await user.getUserSettings();
    expect(user.getUserLoginData()?.loyaltyClubCardId).toBe('88');
    expect(TestBed.inject(Root).creditCustomerRemainingSum).toBe(12);
    expect(config).toMatchObject({ branchAreaId: 101, branchAreaName: 'Tel Aviv' });
  });

  it('asks for consent where the retailer insists, in one dialog however often it is read', async () => {
    config['retailer'] = { settings: {}, policyEnforcementModeId: POLICY_ENFORCEMENT_MODES.FORCE };
    dialog.mockReturnValue(new Promise(() => undefined));
    await logIn();
    request.mockResolvedValue({ id: 5 });
    await user.getUserSettings();
    await user.getUserSettings(true);
    expect(dialog).toHaveBeenCalledTimes(1);
    expect(dialog.mock.calls[0][0]).toMatchObject({ inputs: { userId: 5, allowClosing: false }, escapeToClose: false });
  });
});

describe('logging out', () => {
  it('clears all that is known of the shopper, then tells', async () => {
    await logIn();
    localStorage.setItem('ageRestriction', 'true');
    request.mockResolvedValueOnce({ firstName: 'Dana' }).mockResolvedValueOnce({ success: true });
    await user.getUserSettings();
    let heard: unknown;
    TestBed.inject(Events).on('logout', () => (heard = [user.getUserLoginData(), { ...user.settings }]));
    await user.logout();
    expect(heard).toEqual([undefined, {}]);
    expect(localStorage.length).toBe(0);
  });

  it('changes nothing when the back end cannot end the session', async () => {
    await logIn();
    request.mockRejectedValueOnce({ statusCode: 500 });
    await user.logout();
    expect(user.getUserLoginData()?.uid).toBe(5);
  });

  it('asks nothing of the back end for a guest', async () => {
    await user.logout();
    expect(request).not.toHaveBeenCalled();
  });
});

it.each([
  ['a delivery area', { deliveryTypeId: 1, branch: { id: 3 } }, { deliveryTypeId: [1, 5], branchId: 3 }],
  ['a pickup point', { deliveryTypeId: 2 }, { deliveryTypeId: [2], branchId: null }],
] as const)('tells the back end of %s', async (_, area, sent) => {
  request.mockResolvedValue({});
  await user.setUserArea({ id: 10, name: 'Haifa', ...area }, 5);
  expect(request.mock.calls[0][0].data).toMatchObject({ ...sent, areaId: 10, cartId: null });
});

it('marks products that are out of stock and have replacements', async () => {
  await logIn();
  config['retailer'] = { settings: { enablePersonalReplacement: true } };
  const products = [{ id: 1, branch: { isOutOfStock: true } }, { id: 2, branch: { isOutOfStock: true } }, { id: 3 }];
  request.mockResolvedValueOnce([
    { id: 1, suggestions: [{ id: 9 }] },
    { id: 2, suggestions: [] },
  ]);
  await user.injectSuggestionsForProducts(products);
  expect(request.mock.calls[1][0].data).toEqual({ productIds: [1, 2], excludeIds: [] });
  expect(products[0]).toMatchObject({ showReplacementLabel: true, _suggestions: [{ id: 9 }] });
  expect(products[1]).not.toHaveProperty('showReplacementLabel');
});
