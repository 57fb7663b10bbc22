import { TestBed } from '@angular/core/testing';
import { Cart } from '../../cart/cart';
import { IrrelevantSales } from '../../cart/irrelevant-sales';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { useDisplay } from '../../frame/filters/display';
import type { TimesDetails } from '../types';
import { TimeCheck } from './time-check';

const at = (slot: object): TimesDetails => ({
  deliveryDay: { date: '2026-03-02T00:00:00Z', isToday: false, day: 1, times: [] },
  deliveryTime: { id: 1, type: 1, from: '2026-03-02T08:00:00Z', ...slot },
});
const regular = at({ to: '2026-03-02T10:00:00Z' });
const open = at({});

/** Checks a cart that costs 50 today, and at the delivery what is said here. */
async function check(times: TimesDetails, { then = 50, settings = {}, answer = undefined as false | undefined } = {}) {
  const config = { retailer: { settings } };
  useDisplay(config as never);
  const dialog = vi.fn(async (_options: { inputs: object }) => answer);
  const save = vi.fn(async () => ({}));
  const cart = {
    timeTravel: { date: 'of an earlier choice' } as object | null,
    total: { finalPriceForView: 50, finalPriceForViewPotential: then },
    getLines: () => [],
    setTimeTravel: (travel: object | null) => (cart.timeTravel = travel && { ...cart.timeTravel, ...travel }),
    save,
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Cart, useValue: cart },
      { provide: Config, useValue: config },
      { provide: IrrelevantSales, useValue: { coupons: async () => [] } },
      { provide: MDesign, useValue: { dialog } },
    ],
  });
  const isRight = await TestBed.inject(TimeCheck).check(times);
  return { isRight, asked: dialog.mock.calls.length, travel: cart.timeTravel, saved: save.mock.calls.length };
}

const travel = { date: new Date('2026-03-02T10:00:00Z') };

it.each([
  ['a slot prices the cart for its end', regular, {}, { asked: 0, travel: { ...travel, override: false }, saved: 1 }],
  [
    'what costs more then is told, and accepted',
    regular,
    { then: 60 },
    { asked: 1, travel: { ...travel, override: true }, saved: 2 },
  ],
  [
    'a time without an end takes the date of an earlier choice away',
    open,
    { then: 60 },
    { asked: 0, travel: null, saved: 1 },
  ],
  [
    'so does a shop that grants promotions at the charge',
    regular,
    { then: 60, settings: { specialsCalculationTime: '2' } },
    { asked: 0, travel: null, saved: 1 },
  ],
])('%s', async (_, times, setup, expected) => {
  expect(await check(times, setup)).toEqual({ isRight: true, ...expected });
});

it('the shopper may choose another time instead', async () => {
  expect((await check(regular, { then: 60, answer: false })).isRight).toBe(false);
});
