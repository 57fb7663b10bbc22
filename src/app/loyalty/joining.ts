import type { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';

/** Whether a club membership is in the cart. It begins when the shopper places the order. */
export const hasMembershipInCart = ({ lines }: Pick<Cart, 'lines'>): boolean =>
  Object.values(lines).some(({ type }) => type === CART_LINE_TYPES.REGISTER_LOYALTY);
