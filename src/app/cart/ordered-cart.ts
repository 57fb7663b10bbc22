import { declareHook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import type { Order } from '../orders/types';
import type { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { roundQuantity, lineKey } from './line';
import type { CartLine, NewLine } from './types';

/** The order that was placed or changed with a cart, and the quantities that belong to it, by line key. */
export interface OrderedCart {
  orderId: number;
  quantities: Record<string, number>;
}

export const FIND_ORDER = declareHook<(cartId: number) => Promise<OrderedCart | undefined>>('findOrder of Cart');

/**
 * Called when the back end's cart turns out to contain an order that is being edited, and this device doesn't know it
 * yet. Another device may have begun the edit, or this one before a reload. Returns whether this device joins the edit.
 *
 * `taken` has the keys of lines that the back end has just removed from its cart, because their products are no longer
 * sold. This hook puts those of the order back into the back end's cart.
 */
export const MAY_JOIN_EDIT =
  declareHook<(orderId: number, cartId: number, taken: string[]) => Promise<boolean>>('mayJoinEdit of Cart');

const { COUPON, PRODUCT, REGISTER_LOYALTY } = CART_LINE_TYPES;

/** Whether the shopper has chosen the line, unlike fees and automatic coupons. */
const isChosenByShopper = ({ type = PRODUCT, isAutoAddToCart }: Pick<NewLine, 'type' | 'isAutoAddToCart'>): boolean =>
  type === PRODUCT || type === REGISTER_LOYALTY || (type === COUPON && !isAutoAddToCart);

const chosenLines = ({ lines }: Cart): [string, CartLine][] =>
  Object.entries(lines).filter(([, line]) => !line.removed && isChosenByShopper(line));

export const orderQuantities = ({ lines = [] }: Pick<Order, 'lines'>): OrderedCart['quantities'] =>
  Object.fromEntries(
    lines
      .filter(isChosenByShopper)
      .map(({ name, product, productId, isCase, isPseudo, weighableProductUnits: units, quantity = 0 }) => {
        const key = lineKey(isPseudo ? name : (product?.id ?? productId), isCase, isPseudo);
        return [key, (!isCase && units) || quantity];
      }),
  );

export const cartQuantities = (cart: Cart): OrderedCart['quantities'] =>
  Object.fromEntries(chosenLines(cart).map(([key, { quantity }]) => [key, quantity]));

/** Returns how much more of each line `quantities` has than `others`. */
export const quantitiesBeyond = (
  quantities: OrderedCart['quantities'],
  others: OrderedCart['quantities'],
): OrderedCart['quantities'] =>
  Object.fromEntries(
    Object.entries(quantities).map(([key, quantity]) => [key, Math.max(quantity - (others[key] ?? 0), 0)]),
  );

/** Returns what the cart contains beyond `quantities`, as new lines with the shopper's comments and other wishes. */
export const linesBeyond = (cart: Cart, quantities: OrderedCart['quantities'] = {}): NewLine[] =>
  chosenLines(cart).flatMap(([key, line]) => {
    const quantity = roundQuantity(line.quantity - (quantities[key] ?? 0));
    const { product, type, isCase, isPseudo, soldBy, comments, adminComments, metaData } = line;
    const { productPropertyValue, productPropertyValueId } = line;
    const wishes = { soldBy, comments, adminComments, metaData, productPropertyValue, productPropertyValueId };
    return quantity > 0 ? { product, type, isCase, isPseudo, ...wishes, quantity } : [];
  });

/**
 * Call this when the cart has been ordered, or can't be used any more. Begins a new, empty cart. If the ordered
 * `quantities` are given, adds what the old cart contained beyond them.
 */
export function beginNextCart(cart: Cart, quantities?: OrderedCart['quantities']): void {
  const more = quantities ? linesBeyond(cart, quantities) : [];
  quietly(cart.clear(true));
  if (more.length) cart.addLines(more).catch(console.error);
}
