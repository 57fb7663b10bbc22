import { currency } from '../frame/filters/currency';
import { name } from '../frame/filters/name';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';
import { COUPON_MEANINGLESS_REMAINING_VALUES, PURCHASE_TYPES } from '../product/enums';
import type { SpecialReminder } from './types';

const { UNITS, AMOUNT, MEASURE } = PURCHASE_TYPES;

/** The texts for the cart are short. Those for the coupon's dialog also say that the products are for the coupon. */
const TEXTS: Record<'cart' | 'details', Partial<Record<number, string>>> = {
  cart: {
    [UNITS]: 'add_units_cart_coupon',
    [AMOUNT]: 'add_currency_cart_coupon',
    [MEASURE]: 'add_measure_cart_coupon',
  },
  details: { [UNITS]: 'add_units_coupon', [AMOUNT]: 'add_currency_coupon', [MEASURE]: 'add_measure_coupon' },
};

/**
 * Returns what the shopper still has to add to use a coupon, such as "Add 2 more products". Empty if there is no number
 * to show.
 */
export function missingForCoupon({ purchaseType, remaining = 0 }: SpecialReminder, place: 'cart' | 'details'): string {
  const isUnits = purchaseType === UNITS;
  const text = TEXTS[place][purchaseType ?? 0];
  if (!text || !remaining || (isUnits && COUPON_MEANINGLESS_REMAINING_VALUES.includes(remaining))) return '';
  const isSingle = place === 'cart' && isUnits && remaining === 1;
  return translate(isSingle ? 'add_unit_cart_coupon' : text, remaining)
    .replace('{remaining}', () => (purchaseType === AMOUNT ? currency(remaining) : String(remaining)))
    .replace('{unit}', () => name(display.defaultWeightUnitNames));
}
