import { copyLineProducts } from '../../analytics/line-products';
import type { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { orderTotal } from '../../cart/order-total';
import { roundNumber } from '../../frame/round-number';
import type { OrderDraft } from '../order-draft';

/** Returns the data about an order for analytics. Reads them from the cart, which must not be emptied before. */
export function purchaseOf(cart: Cart, { isDelivery, paymentDetails }: OrderDraft, id: number) {
  const { total } = cart;
  const lines = cart.getLines();
  const coupon = lines.find(({ type }) => type === CART_LINE_TYPES.COUPON)?.product;
  const purchase = {
    id,
    affiliation: isDelivery ? 'Delivery' : 'Pickup',
    revenue: roundNumber(orderTotal(total)),
    tax: roundNumber(total.tax),
    shipping: roundNumber(total.deliveryCost.finalPriceWithTax || total.deliveryCost.priceWithTax),
    coupon: String(coupon?.localName ?? coupon?.id ?? ''),
    paymentType: paymentDetails?.paymentMethod,
  };
  return { purchase, products: copyLineProducts(lines) };
}
