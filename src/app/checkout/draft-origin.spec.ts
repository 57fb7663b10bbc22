import { DestroyRef } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { Cart } from '../cart/cart';
import { keepDetails, keptDetails } from './address/given-details';
import { DraftOrigin } from './draft-origin';
import { OrderDraft } from './order-draft';

const HOUR = 3_600_000;

/** What another device has done by the time the record is read again. */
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
    [User, { settings, renew: async () => elsewhere() }],
  ];
  TestBed.configureTestingModule({ providers: services.map(([provide, useValue]) => ({ provide, useValue })) });
  return { cart, chosen, mode, settings };
}

/** Who has left the checkout at its last step, and comes back after `change`. */
function comeBack(change: (shop: ReturnType<typeof openShop>) => unknown, method?: 'pickAndGo', isExpired = false) {
  const shop = openShop();
  const { chosen, settings } = shop;
  const [draft, origin] = [TestBed.inject(OrderDraft), TestBed.inject(DraftOrigin)];
  draft.begin({ method: 'delivery', state: 'summary', paymentDetails: { paymentMethod: 'CreditCard' } });
  keepDetails({ address: { typed: { friendlyName: 'Rosa' }, begun: {} } }, 1);
  let leave!: () => void;
  origin.follow({ onDestroy: (callback: () => void) => (leave = callback) } as unknown as DestroyRef);
  // What the shopper does in the checkout is no reason to begin anew.
  chosen.branchAreaId = 102;
  settings.loyaltyClubs[0].redeemedPointsAmount = 20;
  const record = { ...settings };
  // The record is nobody's then, until the next login.
  if (isExpired) Object.assign(settings, { id: undefined, creditCards: [], addresses: [] });
  leave();
  Object.assign(settings, record);
  change(shop);
  origin.forgetOutdated(method);
  const { state, paymentDetails } = draft;
  return [!!keptDetails(1).address, !!state, !!paymentDetails];
}

afterEach(() => {
  vi.useRealTimers();
  elsewhere = () => undefined;
});

it.each<[string, Parameters<typeof comeBack>[0], kept: boolean[]]>([
  ['nothing', () => undefined, [true, true, true]],
  ['only what is known of the shopper', ({ settings }) => (settings.id = undefined), [true, true, true]],
  ['the cart', ({ cart }) => (cart.serverCartId = 8), [false, false, false]],
  ['the day', () => vi.useFakeTimers({ now: Date.now() + 25 * HOUR }), [false, false, false]],
  ['the area', ({ chosen }) => (chosen.branchAreaId = 105), [true, false, false]],
  ['the shop’s mode', ({ mode }) => (mode.isExpress = true), [true, false, false]],
  ['the stored address', ({ settings }) => (settings.addresses[0].text1 = 'Herzl 6'), [true, false, false]],
  ['the stored flat', ({ settings }) => (settings.addresses[0].apartment = '4'), [true, false, false]],
  ['the stored phone', ({ settings }) => (settings.phones = []), [true, false, false]],
  ['the cards', ({ settings }) => (settings.creditCards = []), [true, true, false]],
  ['the points set aside', ({ settings }) => (settings.loyaltyClubs = [{}]), [true, true, false]],
])('when %s has changed, of what was given, the step and the payment stay %j', (_, change, kept) => {
  expect(comeBack(change)).toEqual(kept);
});

it('a login that expires in the checkout changes nothing', () => {
  expect(comeBack(() => undefined, undefined, true)).toEqual([true, true, true]);
});

it('a cart of the store’s begins an order of its own', () => {
  expect(comeBack(() => undefined, 'pickAndGo')).toEqual([false, false, false]);
});

it.each<[string, (shop: ReturnType<typeof openShop>) => unknown, boolean]>([
  ['address', ({ settings }) => (settings.addresses[0].text1 = 'Herzl 6'), true],
  ['cards', ({ settings }) => (settings.creditCards = []), false],
  ['login', ({ settings }) => (settings.id = undefined), false],
])('whose %s changes elsewhere while the checkout is open begins anew there: %s', async (_, change, isOther) => {
  const shop = openShop();
  const hasMoved = TestBed.inject(DraftOrigin).follow({ onDestroy: () => undefined } as unknown as DestroyRef);
  expect(await hasMoved()).toBe(false);
  elsewhere = () => change(shop);
  expect(await hasMoved()).toBe(isOther);
});
