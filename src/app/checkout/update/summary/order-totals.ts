import { emptyTotals } from '../../../cart/totals';
import type { CartTotals } from '../../../cart/types';
import { roundCurrency } from '../../../frame/filters/currency';
import type { Order } from '../../../orders/types';

/** What a placed order comes to, as a cart's totals say it. Its fees are among its lines. */
export function orderTotals({ lines = [], totalAmount = 0 }: Order, isRegularPriceWithTax: boolean): CartTotals {
  const goods = lines.reduce((sum, { totalPrice = 0, taxAmount = 0 }) => {
    return sum + (isRegularPriceWithTax ? totalPrice / (1 + taxAmount) : totalPrice);
  }, 0);
  const finalPriceWithoutTax = roundCurrency(goods);
  const tax = roundCurrency(totalAmount - finalPriceWithoutTax);
  return { ...emptyTotals(), calculating: false, finalPriceWithTax: totalAmount, finalPriceWithoutTax, tax };
}
