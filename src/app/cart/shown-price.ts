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
 * Returns the price to show for the cart. For an order being edited, it is the order's total with all fees. Otherwise,
 * it leaves out products that are out of stock, and includes the delivery fee only if the retailer shows that in carts.
 * An empty cart costs nothing.
 */
export function priceWithFee({ lines, total, editOrderId }: Shown): number {
  if (isEmptyObjectWithDelivery(lines)) return total.finalPriceForView;
  if (editOrderId) return orderTotal(total);
  if (!total.finalPriceForViewWithDeliveryFee) return total.finalPriceForView;
  const missing = Object.values(lines).filter(line => line.isProductOutOfStock);
  return missing.reduce((sum, line) => sum - line.finalPriceWithTax, total.finalPriceForViewWithDeliveryFee);
}

/**
 * Returns the translation key for the name of the cart's delivery fee, which depends on the delivery type. Looks for
 * the area that has this fee, because another device may have added it for another area than the one chosen here.
 */
export function feeNameKey(chosen: ChosenArea, lines: Shown['lines']): string {
  const fee = Object.values(lines).find(({ type }) => type === CART_LINE_TYPES.DELIVERY)?.product.id;
  const own = chosen.branch && chosen.getBranchArea();
  const charged = [own, ...(chosen.branch?.areas ?? [])].find(area => area && area.deliveryProduct_Id === fee) ?? own;
  const type = charged?.deliveryTypeId || DELIVERY;
  return `delivery_type_${type === PICK_AND_GO || type === SCAN_AND_GO ? PICKUP : type}_fee`;
}

/**
 * Returns the translation key of the text that says which delivery fee `priceWithFee` includes. Returns undefined if it
 * includes none, or if the back end has yet to price the fee.
 */
export function includedFeeKey(
  config: Config,
  chosen: ChosenArea,
  { lines, total, editOrderId }: Shown,
): string | undefined {
  const isShown = editOrderId || config.retailer?.settings.includeDeliveryFeeInCart;
  if (!isShown || !total.deliveryCost.finalPriceWithTax || isEmptyObjectWithDelivery(lines)) return undefined;
  return `includes_${feeNameKey(chosen, lines)}`;
}
