import { orderTotal } from '../cart/order-total';
import type { CartLine, CartTotals } from '../cart/types';
import type { Config } from '../frame/config/config';
import { roundCurrency } from '../frame/filters/currency';
import { excludedSums } from './gift-card-exclusion';
import type { PaymentMethodId } from './methods';
import type { EbtCalculatedAmounts } from './types';

/** What an order costs, and how much of that each payment method can't pay. */
export interface Bill {
  /** The price of the products and all fees. */
  total: number;
  /** The price of the products alone. */
  goods: number;
  /** The tax that isn't due, because there is no tax on what food stamps pay for. */
  taxSaved?: number;
  /** The deposit that an EBT card pays for weighed products, in addition to the total. */
  deposit?: number;
  excluded?: Partial<Record<PaymentMethodId, number>>;
}

/** Returns the part of the bill that doesn't depend on the payment method. */
export const basicBill = (total: CartTotals): Bill => ({ total: orderTotal(total), goods: total.finalPriceWithTax });

/** Returns the bill for the cart as it is now. */
export const billOfCart = (
  cart: { total: CartTotals; getLines(): CartLine[] },
  { retailer }: Config,
  ebt?: EbtCalculatedAmounts,
): Bill => ({
  ...basicBill(cart.total),
  taxSaved: ebt?.total.taxSaved,
  deposit: ebt?.total.deposit,
  excluded: excludedSums(cart.getLines(), retailer!.giftCardExclusion),
});

/** Returns the sum that all payments of the order have to reach. */
export const amountDue = ({ total, taxSaved = 0, deposit = 0 }: Bill): number =>
  roundCurrency(total - taxSaved + deposit);
