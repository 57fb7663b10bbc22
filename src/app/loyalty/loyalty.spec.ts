import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { Session } from '../account/session';
import { User } from '../account/user';
import type { UserSettings } from '../account/types';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import type { RetailerSettings } from '../frame/config/types';
import { Destination } from '../frame/routing/destination';
import { Loyalty } from './loyalty';
import type { LoyaltyDriver } from './types';

/**
 * The driver with the id 1 has the type 17 and the clubs 7 and 9. The one with the id 17 has the type 3 and the club 1.
 */
const drivers: LoyaltyDriver[] = [
  {
    id: 1,
    loyaltyClubDriverId: 17,
    isActive: true,
    loyaltyClubIds: [7, 9],
    clientConfig: { loyaltyClubs: { 7: { pointsToCashback: true }, 9: {} } },
  },
  {
    id: 17,
    loyaltyClubDriverId: 3,
    loyaltyClubIds: [1],
    clientConfig: { loyaltyClubs: { 1: { pointsToCashback: true } } },
  },
];
const member = {
  loyaltyClubs: [
    { id: 7, loyaltyClubId: 9 },
    { id: 3, loyaltyClubId: 1 },
  ],
};

function start(retailer: Partial<RetailerSettings> = {}, settings: UserSettings = member, isLoggedIn = true) {
  const request = vi.fn(async (_: unknown): Promise<unknown> => ({}));
  const go = vi.fn().mockResolvedValue({});
  const isAtOrGoingTo = vi.fn();
  const arrivals: (() => void)[] = [];
  const nextArrival = () => new Promise<void>(resolve => arrivals.push(resolve));
  const getUserSettings = vi.fn();
  const getUserLoginData = () => (isLoggedIn ? {} : undefined);
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      {
        provide: Config,
        useValue: { retailer: { loyaltyClubDrivers: drivers, loyaltyClubDriver: drivers[0], ...retailer } },
      },
      { provide: Destination, useValue: { isAtOrGoingTo, nextArrival } },
      { provide: StateService, useValue: { go } },
      { provide: Session, useValue: { getUserLoginData } },
      { provide: User, useValue: { settings, getUserSettings } },
    ],
  });
  return { loyalty: TestBed.inject(Loyalty), request, go, isAtOrGoingTo, arrivals, getUserSettings };
}

it('finds a loyalty club by its id, even if a membership or a provider has the same id', () => {
  const { loyalty } = start();
  expect(loyalty.getLoyaltyDriver(17)).toBe(drivers[0]);
  expect(loyalty.getLoyaltyDriver(1)).toBeUndefined();
  expect(loyalty.isCashbackLoyaltyClub(1)).toBe(drivers[1]);
  expect(loyalty.isCashbackLoyaltyClub(17)).toBeUndefined();
  expect([7, 9, 1].map(club => loyalty.getRetailerClubConfig(club))).toEqual([
    { pointsToCashback: true },
    null,
    undefined,
  ]);
  expect(loyalty.findUserCashbackLoyaltyClub()).toBe(member.loyaltyClubs[1]);
});

it('finds the membership with the points if the shopper has joined the same club through two providers', () => {
  const [byCard, withPoints] = ([7, 3] as const).map(type => ({
    id: type,
    loyaltyClubId: 1,
    loyaltyClubDriverId: type,
  }));
  const { loyalty } = start({}, { loyaltyClubs: [byCard, withPoints] });
  expect(loyalty.findUserCashbackLoyaltyClub()).toBe(withPoints);
});

it.each([
  ['returns a whole number of loyalty points unchanged', 12, undefined, 12],
  ['rounds loyalty points to two decimal places if the caller wants that', 12.345, 2, '12.35'],
  ['rounds loyalty points to a whole number by default', 12.345, undefined, '12'],
  ['accepts a number of loyalty points that the back end sends as a text', '12.3', 1, '12.3'],
  ['returns 0 loyalty points unchanged', 0, 2, 0],
])('%s', async (_, points, digits, shown) => {
  const { loyalty, request } = start();
  request.mockResolvedValue({ points, token: 'x' });
  expect(await loyalty.getUserCashbackPoints(3, digits)).toEqual({ points: shown, token: 'x' });
  expect(request.mock.calls[0][0]).toMatchObject({ url: expect.stringContaining('/loyalty-clubs/3/_points') });
});

it.each<[name: string, retailer: Partial<RetailerSettings>, settings: UserSettings, asked: boolean]>([
  ['sent if the retailer’s club provider requires it', {}, member, true],
  ['not sent for a shopper without a membership', {}, { loyaltyClubs: [] }, false],
  [
    'not sent if only the retailer’s second club provider requires it',
    { loyaltyClubDrivers: [drivers[1], drivers[0]] },
    member,
    false,
  ],
])('the request to end expired memberships is %s', async (_name, retailer, settings, asked) => {
  const { loyalty, request } = start(retailer);
  request.mockRejectedValue({ statusCode: 500 });
  expect(await loyalty.syncExpiredLoyaltyUser(settings)).toEqual({ isExpired: false });
  expect(request).toHaveBeenCalledTimes(asked ? 1 : 0);
});

it.each([
  [
    'opens the club’s screen if the back end has ended one instead',
    { isDeleted: true, isChanged: true },
    'home',
    'app.loyaltyClub',
    1,
  ],
  ['stays on the current screen if a membership has only changed', { isChanged: true }, 'home', undefined, 1],
  ['stays in the checkout if a membership has changed', { isChanged: true }, 'cart.checkout', undefined, 1],
  ['stays on the current screen if nothing has changed', {}, 'home', undefined, 0],
])('when the app asks the back end to renew memberships, it %s', async (_, answer, screen, page, readings) => {
  const { loyalty, request, go, isAtOrGoingTo, getUserSettings } = start();
  request.mockResolvedValue(answer);
  isAtOrGoingTo.mockImplementation(name => name === `app.${screen}`);
  await loyalty.loyaltyClubAutoRenew(member);
  expect(go.mock.calls.map(([name]) => name)).toEqual(page ? [page] : []);
  expect(getUserSettings).toHaveBeenCalledTimes(readings);
});

it('if a membership ends during a payment, opens the club’s screen only after the payment', async () => {
  const before = start();
  before.request.mockResolvedValue({ isDeleted: true });
  before.isAtOrGoingTo.mockReturnValue(true);
  void before.loyalty.loyaltyClubAutoRenew(member);
  await vi.waitFor(() => expect(before.arrivals).toHaveLength(1));
  TestBed.resetTestingModule();

  const { loyalty, go, isAtOrGoingTo, arrivals } = start();
  isAtOrGoingTo.mockReturnValue(true);
  const led = loyalty.leadToClubAfterLoss();
  await vi.waitFor(() => expect(arrivals).toHaveLength(1));
  // The shopper opens the next step of the checkout.
  arrivals.pop()!();
  await vi.waitFor(() => expect(arrivals).toHaveLength(1));
  expect(go).not.toHaveBeenCalled();
  isAtOrGoingTo.mockReturnValue(false);
  arrivals.pop()!();
  await led;
  expect(go.mock.calls.map(([name]) => name)).toEqual(['app.loyaltyClub']);
});

it.each<[name: string, event: number, settings: UserSettings, isLoggedIn: boolean, active: boolean]>([
  ['for new registrations is shown to a guest', 1, {}, false, true],
  [
    'for new registrations isn’t shown to a shopper who is logged in',
    1,
    { id: 5, eligiblePromotions: [8] },
    true,
    false,
  ],
  ['is shown to an eligible shopper', 2, { id: 5, eligiblePromotions: [8] }, true, true],
  ['isn’t shown to a shopper who isn’t eligible', 2, { id: 5, eligiblePromotions: [9] }, true, false],
  ['is shown to a shopper whose account isn’t loaded yet', 2, {}, true, true],
])('a promotion %s', (_name, eventType, settings, isLoggedIn, active) => {
  const { loyalty } = start({ promotion: { id: 8, eventType } }, settings, isLoggedIn);
  expect(loyalty.isRetailerPromotionActive()).toBe(active);
});
