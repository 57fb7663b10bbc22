import { orderTotal } from '../cart/order-total';
import type { CartLine, CartTotals } from '../cart/types';
import type { Config } from '../frame/config/config';
import { roundCurrency } from '../frame/filters/currency';
import { excludedSums } from './gift-card-exclusion';
import type { PaymentMethodId } from './methods';
import type { EbtCalculatedAmounts } from './types';

/** What an order costs, and what of it each way to pay may not pay. */
export interface Bill {
  /** The goods with the fees. */
  total: number;
  /** The goods alone. */
  goods: number;
  /** Food stamps pay no tax: so much isn't due. */
  taxSaved?: number;
  /** An EBT card pays a deposit for weighed goods: so much more is due. */
  deposit?: number;
  excluded?: Partial<Record<PaymentMethodId, number>>;
}

/** What all ways to pay share of it. */
export const costOf = (total: CartTotals): Bill => ({ total: orderTotal(total), goods: total.finalPriceWithTax });

/** What the order of the cart costs as things stand. */
export const billOf = (
  cart: { total: CartTotals; getLines(): CartLine[] },
  { retailer }: Config,
  ebt?: EbtCalculatedAmounts,
): Bill => ({
  ...costOf(cart.total),
  taxSaved: ebt?.total.taxSaved,
  deposit: ebt?.total.deposit,
  excluded: excludedSums(cart.getLines(), retailer!.giftCardExclusion),
});

/** What all payments of an order come to. */
export const dueOf = ({ total, taxSaved = 0, deposit = 0 }: Bill): number => roundCurrency(total - taxSaved + deposit);
