import { DestroyRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { Cart } from '../cart/cart';
import { storeDetails, getStoredDetails } from './address/given-details';
import { DraftOrigin } from './draft-origin';
import { OrderDraft } from './order-draft';

const HOUR = 3_600_000;

/** Simulates a change by another device, which arrives when the shopper's account is loaded again. */
let elsewhere: () => unknown = () => undefined;

function openShop() {
  const settings = {
    id: 501 as number | undefined,
    addresses: [{ text1: 'Herzl 5', apartment: '3' }],
    phones: [{ phoneNumber: '050' }],
    creditCards: [{ id: 31 }],
    loyaltyClubs: [{}] as { redeemedPointsAmount?: number }[],
  };
  const [cart, chosen, mode] = [{ serverCartId: 7 }, { branchAreaId: 101 }, { isExpress: false }];
  const services = [
    [Cart, cart],
    [ChosenArea, chosen],
    [DeliveryMode, mode],
    [User, { settings, reloadInBackground: async () => elsewhere() }],
  ];
  TestBed.configureTestingModule({ providers: services.map(([provide, useValue]) => ({ provide, useValue })) });
  return { cart, chosen, mode, settings };
}

/**
 * Leaves the checkout at its last step, makes the `change`, and comes back. Returns whether the typed address, the step
 * and the payment are still there.
 */
function comeBack(change: (shop: ReturnType<typeof openShop>) => unknown, method?: 'pickAndGo', isExpired = false) {
  const shop = openShop();
  const { chosen, settings } = shop;
  const [draft, origin] = [TestBed.inject(OrderDraft), TestBed.inject(DraftOrigin)];
  draft.reset({ method: 'delivery', state: 'summary', paymentDetails: { paymentMethod: 'CreditCard' } });
  storeDetails({ address: { typed: { friendlyName: 'Rosa' }, begun: {} } }, 1);
  let leave!: () => void;
  origin.trackDraftBasis({ onDestroy: (callback: () => void) => (leave = callback) } as unknown as DestroyRef);
  // Changes that the shopper makes in the checkout mustn't reset the order.
  chosen.branchAreaId = 102;
  settings.loyaltyClubs[0].redeemedPointsAmount = 20;
  const record = { ...settings };
  // After the login has expired, the account's data is empty until the next login.
  if (isExpired) Object.assign(settings, { id: undefined, creditCards: [], addresses: [] });
  leave();
  Object.assign(settings, record);
  change(shop);
  origin.resetOutdatedDraft(method);
  const { state, paymentDetails } = draft;
  return [!!getStoredDetails(1).address, !!state, !!paymentDetails];
}

afterEach(() => {
  vi.useRealTimers();
  elsewhere = () => undefined;
});

it.each<[string, Parameters<typeof comeBack>[0], kept: boolean[]]>([
  ['keeps all details if cart, area and account are unchanged', () => undefined, [true, true, true]],
  ['keeps all details if the login has expired', ({ settings }) => (settings.id = undefined), [true, true, true]],
  ['clears all details if the shopper has another cart', ({ cart }) => (cart.serverCartId = 8), [false, false, false]],
  ['clears all details after a day', () => vi.useFakeTimers({ now: Date.now() + 25 * HOUR }), [false, false, false]],
  [
    'keeps only the typed address if the shopper has chosen another area',
    ({ chosen }) => (chosen.branchAreaId = 105),
    [true, false, false],
  ],
  [
    'keeps only the typed address if the shopper has switched to express delivery',
    ({ mode }) => (mode.isExpress = true),
    [true, false, false],
  ],
  [
    'keeps only the typed address if the street in the shopper’s account has changed',
    ({ settings }) => (settings.addresses[0].text1 = 'Herzl 6'),
    [true, false, false],
  ],
  [
    'keeps only the typed address if the apartment in the shopper’s account has changed',
    ({ settings }) => (settings.addresses[0].apartment = '4'),
    [true, false, false],
  ],
  [
    'keeps only the typed address if the phone number in the shopper’s account has changed',
    ({ settings }) => (settings.phones = []),
    [true, false, false],
  ],
  [
    'clears only the payment method if the stored cards have changed',
    ({ settings }) => (settings.creditCards = []),
    [true, true, false],
  ],
  [
    'clears only the payment method if the shopper redeems another number of points',
    ({ settings }) => (settings.loyaltyClubs = [{}]),
    [true, true, false],
  ],
])('when the shopper returns to it, the checkout %s', (_, change, kept) => {
  expect(comeBack(change)).toEqual(kept);
});

it('keeps all details of the checkout if the login expires, and the shopper logs in again', () => {
  expect(comeBack(() => undefined, undefined, true)).toEqual([true, true, true]);
});

it('clears the details of a delivery when the shopper pays in a branch with Pick & Go', () => {
  expect(comeBack(() => undefined, 'pickAndGo')).toEqual([false, false, false]);
});

it.each<[string, (shop: ReturnType<typeof openShop>) => unknown, boolean]>([
  [
    'has to start again if another device has changed the shopper’s address',
    ({ settings }) => (settings.addresses[0].text1 = 'Herzl 6'),
    true,
  ],
  ['goes on if another device has changed the stored cards', ({ settings }) => (settings.creditCards = []), false],
  ['goes on if the login has expired', ({ settings }) => (settings.id = undefined), false],
])('an open checkout %s', async (_, change, isOther) => {
  const shop = openShop();
  const hasMoved = TestBed.inject(DraftOrigin).trackDraftBasis({ onDestroy: () => undefined } as unknown as DestroyRef);
  expect(await hasMoved()).toBe(false);
  elsewhere = () => change(shop);
  expect(await hasMoved()).toBe(isOther);
  await TestBed.inject(DraftOrigin).acceptOwnChange();
  expect(await hasMoved()).toBe(false);
});
