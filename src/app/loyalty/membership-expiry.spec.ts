import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import type { UserLoyaltyClub } from '../account/types';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import { MDesign } from '../frame/dialogs/m-design';
import { Destination } from '../frame/routing/destination';
import { MembershipExpiry } from './membership-expiry';
import type { LoyaltyClientConfig } from './types';

const expired: UserLoyaltyClub = {
  id: 80,
  loyaltyClubId: 1,
  loyaltyClubDriverId: 3,
  loyaltyCardId: '123',
  loyaltyClubExpiration: '2020-01-01T00:00:00Z',
};

const renewed = { ...expired, loyaltyClubExpiration: '2099-01-01T00:00:00Z' };

interface Situation {
  clubs?: UserLoyaltyClub[];
  /** The memberships after each reload of the account. */
  elsewhere?: UserLoyaltyClub[][];
  clientConfig?: LoyaltyClientConfig;
  lines?: Record<string, unknown>;
  /** The result with which each dialog closes. An error means that the shopper dismisses the dialog. */
  answers?: unknown[];
  /** The current screen. Empty if the shopper opens the checkout by its URL. */
  from?: string;
  /** The screen that the shopper wants to open, while the home screen is shown in its place. */
  wantedScreen?: string;
}

function start(situation: Situation) {
  const {
    clubs = [expired],
    elsewhere = [],
    clientConfig,
    lines = { 10: {} },
    answers = [],
    from = 'app.cart',
    wantedScreen,
  } = situation;
  let now = clubs;
  const done: unknown[] = [];
  const note =
    (name: string) =>
    async (...values: unknown[]) =>
      void done.push([name, ...values]);
  const dialog = async () => {
    done.push('asks');
    const answer = answers.shift();
    if (answer instanceof Error) throw undefined;
    return answer;
  };
  const product = { renewRetailerProductId: 77, renewProductPrice: 29 };
  const drivers = [{ id: 11, loyaltyClubDriverId: 3, clientConfig: clientConfig ?? { product } }];
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: ({ method, url }: { method: string; url: string }) => note(method)(url) } },
      { provide: Cart, useValue: { lines, addLine: note('adds'), quantityChanged: () => done.push('prices') } },
      { provide: Config, useValue: {} },
      { provide: Destination, useValue: { wantedScreen } },
      { provide: MDesign, useValue: { dialog, alert: note('says') } },
      { provide: Retailer, useValue: { getRetailerSettings: async () => ({ loyaltyClubDrivers: drivers }) } },
      { provide: Session, useValue: {} },
      { provide: StateService, useValue: { go: note('goes to'), current: { name: from } } },
      {
        provide: User,
        useValue: {
          getUserSettings: async (force?: boolean) => (force && done.push('reads'), { loyaltyClubs: now }),
          refresh: async () => void (now = elsewhere.shift() ?? now),
        },
      },
    ],
  });
  const outcome = TestBed.inject(MembershipExpiry)
    .validateLoyaltyExpirationDate()
    .then(
      () => 'opens',
      reason => reason,
    );
  return { outcome, done };
}

const deleted = ['DELETE', '/v2/retailers/:rid/users/:uid/loyalty-clubs/80'];

it.each<[name: string, situation: Situation, outcome: unknown, done: unknown[]]>([
  ['opens for a shopper without a membership', { clubs: [] }, 'opens', []],
  ['opens for a shopper with a valid membership', { clubs: [renewed] }, 'opens', []],
  ['opens if the membership was renewed on another device', { elsewhere: [[renewed]] }, 'opens', []],
  [
    'doesn’t end a membership that another device has renewed while the dialog was open',
    { elsewhere: [[expired], [renewed]], answers: ['deleteLoyalty'] },
    'opens',
    ['asks'],
  ],
  [
    'doesn’t renew a membership that another device has renewed while the dialog was open',
    { elsewhere: [[expired], [renewed]], answers: ['renew'] },
    'opens',
    ['asks'],
  ],
  [
    'opens if the retailer no longer has the expired club',
    { clubs: [{ ...expired, loyaltyClubDriverId: 4 }] },
    'opens',
    [],
  ],
  [
    'opens in spite of an expired membership if the club has the extended screen',
    { clientConfig: { extendedLoyaltyClub: true } },
    'opens',
    [],
  ],
  ['opens if the renewal is in the cart', { lines: { 770: {} } }, 'opens', []],
  [
    'stays closed if the shopper dismisses the dialog about the expired membership',
    { answers: [new Error()] },
    undefined,
    ['asks'],
  ],
  [
    'is replaced by the cart if the shopper opens it by its URL and dismisses the dialog',
    { answers: [new Error()], from: '' },
    undefined,
    ['asks', ['goes to', 'app.cart', {}, { location: 'replace' }]],
  ],
  [
    'is replaced by the cart if the shopper dismisses the dialog over a temporary home screen',
    { answers: [new Error()], from: 'app.home', wantedScreen: 'app.cart.checkout' },
    undefined,
    ['asks', ['goes to', 'app.cart']],
  ],
  [
    'stays closed if the shopper dismisses the dialog on the home screen',
    { answers: [new Error()], from: 'app.home' },
    undefined,
    ['asks'],
  ],
  ['opens if the dialog closes without a choice', { answers: [undefined] }, 'opens', ['asks']],
  [
    'stays closed after the shopper has ended the membership',
    { answers: ['deleteLoyalty'] },
    true,
    ['asks', deleted, 'reads', 'prices'],
  ],
  [
    'is replaced by the club’s screen if the shopper wants to enter another card number',
    { answers: ['findCustomer'] },
    true,
    ['asks', deleted, ['goes to', 'app.loyaltyClub', { showLookupForm: true }], 'reads', 'prices'],
  ],
  [
    'is replaced by the club’s screen if the shopper wants to renew, but the shop sells no renewals',
    { clientConfig: { isRenewActive: true }, answers: ['renew'] },
    true,
    ['asks', ['goes to', 'app.loyaltyClub']],
  ],
  [
    'opens if the shop sells no renewals, but a new membership is in the cart',
    { clientConfig: { isRenewActive: true }, lines: { 90: { type: 4 } }, answers: ['renew'] },
    'opens',
    ['asks'],
  ],
])('the checkout %s', async (_name, situation, expected, done) => {
  const { outcome, done: happened } = start(situation);
  expect(await outcome).toBe(expected);
  expect(happened).toEqual(done);
});

it('before the checkout, asks about each expired membership in turn', async () => {
  const { outcome, done } = start({ clubs: [expired, { ...expired, id: 81 }], answers: ['renew', new Error()] });
  expect(await outcome).toBeUndefined();
  const renewal = {
    product: { id: 77 },
    quantity: 1,
    type: 4,
    metaData: '{"club":1,"renewData":{"customerId":"123","retailerLoyaltyClubDriverId":11}}',
  };
  const text = "Your membership has been renewed successfully.\nYou can enjoy the club's benefits in this order.";
  expect(done).toEqual(['asks', ['adds', renewal], ['says', text], 'reads', 'asks']);
});
