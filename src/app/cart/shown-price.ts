import type { ChosenArea } from '../areas/chosen-area';
import { DELIVERY_TYPES } from '../areas/enums';
import type { Config } from '../frame/config/config';
import type { Cart } from './cart';
import { isEmptyObjectWithDelivery } from './line';

const { DELIVERY, PICKUP, PICK_AND_GO, SCAN_AND_GO } = DELIVERY_TYPES;

/** What the cart costs with its delivery; an empty cart costs nothing, delivery or not. */
export function priceWithFee({ lines, total }: Pick<Cart, 'lines' | 'total'>): number {
  return (!isEmptyObjectWithDelivery(lines) && total.finalPriceForViewWithDeliveryFee) || total.finalPriceForView;
}

/** What the fee is called. Whoever fetches the order, or scans it in the branch, pays for the pickup. */
export function feeName(chosen: ChosenArea): string {
  const type = (chosen.branch && chosen.getBranchArea()?.deliveryTypeId) || DELIVERY;
  return `delivery_type_${type === PICK_AND_GO || type === SCAN_AND_GO ? PICKUP : type}_fee`;
}

/** The text that says which fee that price includes, if it does. */
export function feeIncluded(config: Config, chosen: ChosenArea, { lines }: Pick<Cart, 'lines'>): string | undefined {
  const isShown = config.retailer?.settings.includeDeliveryFeeInCart && chosen.deliveryAreaPrice;
  if (!isShown || !chosen.branch || !chosen.getBranchArea() || isEmptyObjectWithDelivery(lines)) return undefined;
  return `includes_${feeName(chosen)}`;
}
