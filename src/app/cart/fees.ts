import type { AreaOfTimes, TimeSlot } from '../areas/types';
import type { Config } from '../frame/config/config';
import type { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';

const { DELIVERY, SERVICE_FEE } = CART_LINE_TYPES;

/** The product that stands for the delivery in a slot, if that costs anything. */
export const feeOf = (slot?: TimeSlot | null, area?: Pick<AreaOfTimes, 'deliveryProductId'>): number | undefined =>
  slot?.deliveryFeeForEntireDay?.retailerProductId ?? slot?.deliveryTimeProductId ?? area?.deliveryProductId;

/** Puts the lines into the cart that charge for the order's way to the shopper, in place of earlier ones. */
export async function replaceFees(cart: Cart, config: Config, feeId?: number): Promise<void> {
  const serviceId = config.retailer!.serviceFeeProduct?.id;
  const wanted = [
    ...(serviceId ? [{ quantity: 1, type: SERVICE_FEE, product: { id: serviceId } }] : []),
    ...(feeId ? [{ quantity: 1, deliveryProduct: true, type: DELIVERY, product: { id: feeId } }] : []),
  ];
  const present = Object.values(cart.lines).filter(({ type }) => type === DELIVERY || type === SERVICE_FEE);
  const isSame = ({ quantity, type, product }: (typeof wanted)[number]) =>
    present.some(line => line.type === type && line.product.id === product.id && line.quantity === quantity);
  if (present.length === wanted.length && wanted.every(isSame)) return;
  void cart.removeLines(present, true);
  if (wanted.length) await cart.addLines(wanted);
}
