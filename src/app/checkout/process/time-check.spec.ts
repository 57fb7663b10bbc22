import { TestBed } from '@angular/core/testing';
import { DeliveryMode } from '../../areas/delivery-mode';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import { Cart } from '../../cart/cart';
import { IrrelevantSales } from '../../cart/irrelevant-sales';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { setDisplay } from '../../frame/filters/display';
import { EnLanguage } from '../../translations/languages';
import type { TimesDetails } from '../types';
import { TimeCheck } from './time-check';

const at = (slot: object): TimesDetails => ({
  deliveryDay: { date: '2026-03-02T00:00:00Z', isToday: false, day: 1, times: [] },
  deliveryTime: { id: 1, type: 1, from: '2026-03-02T08:00:00Z', ...slot },
});
const regular = at({ to: '2026-03-02T10:00:00Z' });
const open = at({});

/**
 * Checks a cart that costs 50 today, and `then` at the time of the delivery. With a surcharge, the shopper sees `shown`
 * today.
 */
async function check(
  times: TimesDetails,
  {
    then = 50,
    shown = 50,
    type = 1,
    settings = {},
    answer = undefined as false | undefined,
    isOffered = false,
    limits = {},
    isLeft = false,
  } = {},
) {
  const config = { language: EnLanguage, retailer: { settings, expressDeliveryProductsLimit: 12 } };
  setDisplay(config as never);
  const dialog = vi.fn(async (_options: { inputs: { unavailable: { potentialCartTotal: number } } }) => answer);
  const alert = vi.fn(async (_text: string) => undefined);
  const getExpressTimeProductTagLimits = () => ({ isEnabled: true, isUnderQuantityLimit: true, ...limits });
  const save = vi.fn(async () => ({}));
  const requestCoupons = async () => {
    if (isLeft) await TestBed.inject(TimeCheck).cancelCheckAndReprice();
    return [];
  };
  const prices = { finalPriceForView: shown, finalPriceForViewPotential: then, finalPriceWithoutTaxPotential: then };
  const line = { type, quantity: 1, product: {}, gifts: [], priced: { finalPriceWithoutTax: 50 }, ...prices };
  const cart = {
    timeTravel: { date: 'of an earlier choice' } as object | null,
    total: prices,
    lines: {},
    getLines: () => [line],
    setTimeTravel: (travel: object | null) => (cart.timeTravel = travel && { ...cart.timeTravel, ...travel }),
    save,
  };
  TestBed.configureTestingModule({
    providers: [
      TimeCheck,
      { provide: Cart, useValue: cart },
      { provide: Config, useValue: config },
      { provide: DeliveryMode, useValue: { isOffered } },
      { provide: IrrelevantSales, useValue: { requestCoupons } },
      { provide: MDesign, useValue: { alert, dialog } },
      { provide: QvDeliveryTimesService, useValue: { getExpressTimeProductTagLimits } },
    ],
  });
  const isRight = await TestBed.inject(TimeCheck).check(times);
  const told = alert.mock.calls.map(([text]) => text).join();
  const estimate = dialog.mock.calls[0]?.[0].inputs.unavailable.potentialCartTotal;
  const [asked, saved] = [dialog, save].map(({ mock }) => mock.calls.length);
  return { isRight, asked, estimate, travel: cart.timeTravel, saved, told };
}

const travel = { date: new Date('2026-03-02T10:00:00Z') };

it.each([
  [
    'requests the prices that will be valid at the delivery',
    regular,
    {},
    { asked: 0, travel: { ...travel, override: false }, saved: 1 },
  ],
  [
    'opens a dialog if the cart will cost more on the day of the delivery',
    regular,
    { then: 60, shown: 55 },
    { asked: 1, estimate: 66, travel: { ...travel, override: true }, saved: 2 },
  ],
  [
    'opens a dialog if the discount of a coupon ends before the delivery',
    regular,
    { then: 60, type: 3 },
    { asked: 1, estimate: 60, travel: { ...travel, override: true }, saved: 2 },
  ],
  [
    'opens no dialog if the cart has a surcharge, but will cost the same on the day of the delivery',
    regular,
    { shown: 55 },
    { asked: 0, travel: { ...travel, override: false }, saved: 1 },
  ],
  ['requests today’s prices if the slot has no end', open, { then: 60 }, { asked: 0, travel: null, saved: 1 }],
  [
    'requests today’s prices if the retailer’s promotions don’t depend on the delivery time',
    regular,
    { then: 60, settings: { specialsCalculationTime: '2' } },
    { asked: 0, travel: null, saved: 1 },
  ],
  [
    'opens no dialog about higher prices if the shopper leaves the checkout',
    regular,
    { then: 60, isLeft: true },
    { asked: 0, travel: null, saved: 2 },
  ],
])('after the shopper has chosen a slot, %s', async (_, times, setup, expected) => {
  expect(await check(times, setup)).toEqual({ isRight: true, told: '', ...expected });
});

it('doesn’t accept the chosen slot if the shopper declines the higher prices on that day', async () => {
  expect((await check(regular, { then: 60, answer: false })).isRight).toBe(false);
});

describe('after the cart has changed, the check of the chosen slot', () => {
  const tooMany = { isUnderQuantityLimit: false };
  it.each([
    [
      'shows an alert if the cart has too many products for a delivery within a few hours',
      { type: 2, limits: tooMany, says: /limited to 12 items/ },
    ],
    [
      'shows an alert if the cart has products that can’t be delivered by express',
      { type: 2, limits: { isEnabled: false }, says: /express items only/ },
    ],
    [
      'shows an alert if the cart has too many products for an express delivery',
      { type: 5, isOffered: true, limits: tooMany, says: /limited to 12 items/ },
    ],
    // If express delivery is a mode of the shop, slots of type 2 don't count as express.
    [
      'accepts many products if a delivery within a few hours doesn’t count as express',
      { type: 2, isOffered: true, limits: tooMany, says: /^$/ },
    ],
    ['accepts many products for an ordinary delivery', { type: 1, limits: tooMany, says: /^$/ }],
    ['accepts few products for a delivery within a few hours', { type: 2, limits: {}, says: /^$/ }],
  ])('%s', async (_, { type, says, ...setup }) => {
    const { isRight, told } = await check(at({ type }), setup);
    expect(told).toMatch(says);
    expect(isRight).toBe(!told);
  });
});

it('the chosen slot has to be checked again after the cart has changed', async () => {
  await check(regular);
  const timeCheck = TestBed.inject(TimeCheck);
  expect(timeCheck.isOutdated).toBe(false);
  Object.assign(TestBed.inject(Cart).lines, { 10: { id: 10, type: 1, quantity: 1 } });
  expect(timeCheck.isOutdated).toBe(true);
});
