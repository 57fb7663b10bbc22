import { hook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import type { Order } from '../orders/types';
import type { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { cleanQuantity, lineKey } from './line';
import type { CartLine, NewLine } from './types';

/** The order that a server's cart has become, and how much it has of each line, by the lines' keys. */
export interface OrderedCart {
  orderId: number;
  quantities: Record<string, number>;
}

export const FIND_ORDER = hook<(cartId: number) => Promise<OrderedCart | undefined>>('findOrder of Cart');

/**
 * Another device has made the server's cart the edit of an order: answers whether it is that here, too. Otherwise the
 * lines here hold, and the order isn't in edit any more. `taken` are the keys of lines that the server took out as it was
 * asked for the cart, since they aren't sold any more: the order keeps them.
 */
export const MAY_JOIN_EDIT =
  hook<(orderId: number, cartId: number, taken: string[]) => Promise<boolean>>('mayJoinEdit of Cart');

const { COUPON, PRODUCT, REGISTER_LOYALTY } = CART_LINE_TYPES;

/** What the shopper wants, unlike the fees that follow from it. */
const isWanted = ({ type = PRODUCT, isAutoAddToCart }: Pick<NewLine, 'type' | 'isAutoAddToCart'>): boolean =>
  type === PRODUCT || type === REGISTER_LOYALTY || (type === COUPON && !isAutoAddToCart);

const wantedIn = ({ lines }: Cart): [string, CartLine][] =>
  Object.entries(lines).filter(([, line]) => !line.removed && isWanted(line));

export const quantitiesOf = ({ lines = [] }: Pick<Order, 'lines'>): OrderedCart['quantities'] =>
  Object.fromEntries(
    lines
      .filter(isWanted)
      .map(({ name, product, productId, isCase, isPseudo, weighableProductUnits: units, quantity = 0 }) => {
        const key = lineKey(isPseudo ? name : (product?.id ?? productId), isCase, isPseudo);
        return [key, (!isCase && units) || quantity];
      }),
  );

export const quantitiesIn = (cart: Cart): OrderedCart['quantities'] =>
  Object.fromEntries(wantedIn(cart).map(([key, { quantity }]) => [key, quantity]));

/** How much of each line the first have beyond the others. */
export const beyond = (
  quantities: OrderedCart['quantities'],
  others: OrderedCart['quantities'],
): OrderedCart['quantities'] =>
  Object.fromEntries(
    Object.entries(quantities).map(([key, quantity]) => [key, Math.max(quantity - (others[key] ?? 0), 0)]),
  );

/** What the cart holds beyond those quantities, as it was wanted. */
export const notOrdered = (cart: Cart, quantities: OrderedCart['quantities'] = {}): NewLine[] =>
  wantedIn(cart).flatMap(([key, line]) => {
    const quantity = cleanQuantity(line.quantity - (quantities[key] ?? 0));
    const { product, type, isCase, isPseudo, soldBy, comments, adminComments, metaData } = line;
    const { productPropertyValue, productPropertyValueId } = line;
    const wishes = { soldBy, comments, adminComments, metaData, productPropertyValue, productPropertyValueId };
    return quantity > 0 ? { product, type, isCase, isPseudo, ...wishes, quantity } : [];
  });

/** The cart has been ordered: what it holds beyond those quantities is the next one. */
export function beginNextCart(cart: Cart, quantities?: OrderedCart['quantities']): void {
  const more = quantities ? notOrdered(cart, quantities) : [];
  quietly(cart.clear(true));
  if (more.length) cart.addLines(more).catch(console.error);
}
