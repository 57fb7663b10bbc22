import type { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';

/** Whether the cart contains a new club membership, or the renewal of one. */
export const hasMembershipInCart = ({ lines }: Pick<Cart, 'lines'>): boolean =>
  Object.values(lines).some(({ type }) => type === CART_LINE_TYPES.REGISTER_LOYALTY);
