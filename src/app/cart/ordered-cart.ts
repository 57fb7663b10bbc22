import { hook } from '../frame/hook';
import { quietly } from '../frame/quietly';
import type { Order } from '../orders/types';
import type { Cart } from './cart';
import { cleanQuantity, isActiveProductLine, isProduct, lineKey } from './line';
import type { NewLine } from './types';

/** The order that a server's cart has become, and how much it has of each line, by the lines' keys. */
export interface OrderedCart {
  orderId: number;
  quantities: Record<string, number>;
}

export const FIND_ORDER = hook<(cartId: number) => Promise<OrderedCart | undefined>>('findOrder of Cart');

/**
 * Another device has made the server's cart the edit of an order: answers whether it is that here, too. Otherwise the
 * lines here hold, and the order isn't in edit any more.
 */
export const MAY_JOIN_EDIT = hook<(orderId: number) => Promise<boolean>>('mayJoinEdit of Cart');

export const quantitiesOf = ({ lines = [] }: Pick<Order, 'lines'>): OrderedCart['quantities'] =>
  Object.fromEntries(
    lines
      .filter(isProduct)
      .map(({ name, product, productId, isCase, isPseudo, weighableProductUnits: units, quantity = 0 }) => {
        const key = lineKey(isPseudo ? name : (product?.id ?? productId), isCase, isPseudo);
        return [key, (!isCase && units) || quantity];
      }),
  );

export const quantitiesIn = ({ lines }: Cart): OrderedCart['quantities'] =>
  Object.fromEntries(
    Object.values(lines)
      .filter(isActiveProductLine)
      .map(({ id, quantity }) => [id, quantity]),
  );

/** What the cart holds beyond those quantities. */
export const notOrdered = (cart: Cart, quantities: OrderedCart['quantities']): NewLine[] =>
  Object.entries(cart.lines).flatMap(([key, line]) => {
    const quantity = cleanQuantity(line.quantity - (quantities[key] ?? 0));
    const { product, isCase, isPseudo, soldBy, comments } = line;
    return isActiveProductLine(line) && quantity > 0 ? { product, isCase, isPseudo, soldBy, comments, quantity } : [];
  });

/** What has been ordered leaves the cart, which last `held` those amounts. Changes of some lines came too `late` for that. */
export function dropOrdered(
  cart: Cart,
  quantities: OrderedCart['quantities'],
  held = quantities,
  late: Record<string, boolean> = {},
): void {
  const amountOf = (key: string): number => cart.lines[key]?.quantity ?? 0;
  const last = Object.entries(held);
  // Single lines may have changed since. When most are gone or fewer, another device has emptied the cart: what is in it
  // was put in anew and stays, but for what this device had just changed of the order's, or put on top of it.
  const isFilledAnew = last.filter(([key, quantity]) => amountOf(key) >= quantity).length <= last.length / 2;
  const isLeft = (key: string) => !isFilledAnew || !!late[key];
  const ordered = Object.entries(quantities).filter(([key, quantity]) => amountOf(key) > (isLeft(key) ? 0 : quantity));
  if (!ordered.length) return;
  const more = notOrdered(cart, Object.fromEntries(ordered));
  quietly(cart.clear());
  if (more.length) cart.addLines(more).catch(console.error);
}

/** The cart has been ordered: what it holds beyond those quantities is the next one. */
export function beginNextCart(cart: Cart, quantities?: OrderedCart['quantities']): void {
  const more = quantities ? notOrdered(cart, quantities) : [];
  quietly(cart.clear(true));
  if (more.length) cart.addLines(more).catch(console.error);
}
