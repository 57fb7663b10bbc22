import type { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';

/** A membership of the club is in the cart, and begins with the order. */
export const isJoining = ({ lines }: Pick<Cart, 'lines'>): boolean =>
  Object.values(lines).some(({ type }) => type === CART_LINE_TYPES.REGISTER_LOYALTY);
