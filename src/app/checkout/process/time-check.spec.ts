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

/** Checks a cart that costs 50 today, and `then` at the time of the delivery. */
async function check(
  times: TimesDetails,
  {
    then = 50,
    settings = {},
    answer = undefined as false | undefined,
    isOffered = false,
    limits = {},
    isLeft = false,
  } = {},
) {
  const config = { language: EnLanguage, retailer: { settings, expressDeliveryProductsLimit: 12 } };
  setDisplay(config as never);
  const dialog = vi.fn(async (_options: { inputs: object }) => answer);
  const alert = vi.fn(async (_text: string) => undefined);
  const getExpressTimeProductTagLimits = () => ({ isEnabled: true, isUnderQuantityLimit: true, ...limits });
  const save = vi.fn(async () => ({}));
  const requestCoupons = async () => {
    if (isLeft) await TestBed.inject(TimeCheck).cancelCheckAndReprice();
    return [];
  };
  const cart = {
    timeTravel: { date: 'of an earlier choice' } as object | null,
    total: { finalPriceForView: 50, finalPriceForViewPotential: then },
    lines: {},
    getLines: () => [],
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
  return { isRight, asked: dialog.mock.calls.length, travel: cart.timeTravel, saved: save.mock.calls.length, told };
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
    'opens a dialog if the cart will cost more at the delivery',
    regular,
    { then: 60 },
    { asked: 1, travel: { ...travel, override: true }, saved: 2 },
  ],
  ['requests today’s prices if the slot has no end', open, { then: 60 }, { asked: 0, travel: null, saved: 1 }],
  [
    'requests today’s prices if promotions don’t depend on the delivery time',
    regular,
    { then: 60, settings: { specialsCalculationTime: '2' } },
    { asked: 0, travel: null, saved: 1 },
  ],
  [
    'opens no dialog if the shopper leaves the checkout during the check',
    regular,
    { then: 60, isLeft: true },
    { asked: 0, travel: null, saved: 2 },
  ],
])('after the shopper has chosen a slot, %s', async (_, times, setup, expected) => {
  expect(await check(times, setup)).toEqual({ isRight: true, told: '', ...expected });
});

it('doesn’t accept the slot if the shopper would rather choose another', async () => {
  expect((await check(regular, { then: 60, answer: false })).isRight).toBe(false);
});

describe('if the cart has changed since the slot was chosen', () => {
  const tooMany = { isUnderQuantityLimit: false };
  it.each([
    ['too many products for a delivery within hours', { type: 2, limits: tooMany, says: /limited to 12 items/ }],
    ['products that aren’t sold express', { type: 2, limits: { isEnabled: false }, says: /express items only/ }],
    [
      'too many products for an express delivery',
      { type: 5, isOffered: true, limits: tooMany, says: /limited to 12 items/ },
    ],
    // If express delivery is a mode of the shop, slots of type 2 don't count as express.
    ['many products, but the slot doesn’t count as express', { type: 2, isOffered: true, limits: tooMany, says: /^$/ }],
    ['many products, but an ordinary slot', { type: 1, limits: tooMany, says: /^$/ }],
    ['few products', { type: 2, limits: {}, says: /^$/ }],
  ])('alerts only if it no longer fits the express slot (%s)', async (_, { type, says, ...setup }) => {
    const { isRight, told } = await check(at({ type }), setup);
    expect(told).toMatch(says);
    expect(isRight).toBe(!told);
  });
});

it('the chosen slot has to be checked again as soon as the cart changes', async () => {
  await check(regular);
  const timeCheck = TestBed.inject(TimeCheck);
  expect(timeCheck.isOutdated).toBe(false);
  Object.assign(TestBed.inject(Cart).lines, { 10: { id: 10, type: 1, quantity: 1 } });
  expect(timeCheck.isOutdated).toBe(true);
});
