import { CART_LINE_TYPES } from '../cart/enums';
import type { OrderLine } from './types';

/** A product that came into the order when it was edited. */
export const isCartLineAdded = ({ type, originalPrice, originalTotalPrice, substituteId }: OrderLine): boolean =>
  type === CART_LINE_TYPES.PRODUCT && !originalPrice && !originalTotalPrice && !substituteId;
