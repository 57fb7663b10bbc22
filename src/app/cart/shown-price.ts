import type { ChosenArea } from '../areas/chosen-area';
import { DELIVERY_TYPES } from '../areas/enums';
import type { Config } from '../frame/config/config';
import type { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { isEmptyObjectWithDelivery } from './line';
import { orderTotal } from './order-total';

const { DELIVERY, PICKUP, PICK_AND_GO, SCAN_AND_GO } = DELIVERY_TYPES;

type Shown = Pick<Cart, 'lines' | 'total'> & Partial<Pick<Cart, 'editOrderId'>>;

/**
 * What the cart costs with its delivery, as far as carts show that; an empty cart costs nothing, delivery or not. Who
 * changes an order approves all that it costs. A new one comes without what is out of stock.
 */
export function priceWithFee({ lines, total, editOrderId }: Shown): number {
  if (isEmptyObjectWithDelivery(lines)) return total.finalPriceForView;
  if (editOrderId) return orderTotal(total);
  if (!total.finalPriceForViewWithDeliveryFee) return total.finalPriceForView;
  const missing = Object.values(lines).filter(line => line.isProductOutOfStock);
  return missing.reduce((sum, line) => sum - line.finalPriceWithTax, total.finalPriceForViewWithDeliveryFee);
}

/**
 * What the cart's fee is called. Another device may have put it in, for another area. Whoever fetches the order, or scans
 * it in the branch, pays for the pickup.
 */
export function feeName(chosen: ChosenArea, lines: Shown['lines']): string {
  const fee = Object.values(lines).find(({ type }) => type === CART_LINE_TYPES.DELIVERY)?.product.id;
  const own = chosen.branch && chosen.getBranchArea();
  const charged = [own, ...(chosen.branch?.areas ?? [])].find(area => area && area.deliveryProduct_Id === fee) ?? own;
  const type = charged?.deliveryTypeId || DELIVERY;
  return `delivery_type_${type === PICK_AND_GO || type === SCAN_AND_GO ? PICKUP : type}_fee`;
}

/** The text that says which fee that price includes, if it does. A new one costs nothing until the server has priced it. */
export function feeIncluded(
  config: Config,
  chosen: ChosenArea,
  { lines, total, editOrderId }: Shown,
): string | undefined {
  const isShown = editOrderId || config.retailer?.settings.includeDeliveryFeeInCart;
  if (!isShown || !total.deliveryCost.finalPriceWithTax || isEmptyObjectWithDelivery(lines)) return undefined;
  return `includes_${feeName(chosen, lines)}`;
}
