import type { Config } from '../frame/config/config';
import type { Cart } from './cart';
import { isEmptyObjectWithDelivery } from './line';

/** What the cart costs with its delivery; an empty cart costs nothing, delivery or not. */
export function priceWithFee({ lines, total }: Pick<Cart, 'lines' | 'total'>): number {
  return (!isEmptyObjectWithDelivery(lines) && total.finalPriceForViewWithDeliveryFee) || total.finalPriceForView;
}

/** The text that says which fee that price includes, if it does. */
export function feeIncluded(config: Config, { lines }: Pick<Cart, 'lines'>): string | undefined {
  const isShown = config.retailer?.settings.includeDeliveryFeeInCart === 'true' && config.deliveryAreaPrice;
  const type = config.branch && config.getBranchArea()?.deliveryTypeId;
  if (!isShown || !type || isEmptyObjectWithDelivery(lines)) return undefined;
  return `includes_delivery_type_${type}_fee`;
}
