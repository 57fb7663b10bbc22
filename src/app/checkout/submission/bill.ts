import type { Cart } from '../../cart/cart';
import { orderTotal } from '../../cart/order-total';
import type { Config } from '../../frame/config/config';
import type { Bill } from '../payments/order-payments';
import type { EbtCalculatedAmounts } from '../payments/types';
import { excludedSums } from './gift-card-exclusion';

/** What the order of the cart costs as things stand. */
export const billOf = (cart: Cart, { retailer }: Config, ebt?: EbtCalculatedAmounts): Bill => ({
  total: orderTotal(cart.total),
  taxSaved: ebt?.total.taxSaved,
  excluded: excludedSums(cart.getLines(), retailer!.giftCardExclusion),
});
