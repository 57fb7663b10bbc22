import { Cart } from '../../../cart/cart';
import { isProduct, lineKey } from '../../../cart/line';
import type { CartLine, NewLine } from '../../../cart/types';
import { roundNumber } from '../../../frame/round-number';
import { type ListedLine, soldByOf } from '../order-lines';

/** A line of an order that the shopper may put into the cart again, in the quantity that they want now. */
export type PickedLine = NewLine & { quantity: number; isTicked?: boolean };

/** None for a line whose product isn't sold any more. What was weighed in pieces is counted in pieces. */
export function pickedLine(line: ListedLine): PickedLine | undefined {
  const { product, quantity = 0, weighableProductUnits: units, isCase, isPseudo, type, comments } = line;
  if (!product) return undefined;
  const soldBy = soldByOf(line);
  const isInUnits = soldBy === 'Unit' && !isCase;
  const { productPropertyValueId = line.productPropertyValue?.id } = line;
  return {
    product: { ...product, soldBy },
    soldBy,
    quantity: isInUnits ? units! : roundNumber(quantity),
    isCase,
    isPseudo,
    type,
    comments,
    productPropertyValueId,
  };
}

/** What the cart holds of the product, by the unit or by the case. */
export const lineInCart = ({ lines }: Cart, { product }: PickedLine): CartLine | undefined =>
  [false, true].map(isCase => lines[lineKey(product.id, isCase)]).find(line => line && !line.removed && line.quantity);

/** It is to be had and not in the cart yet. */
export const canPick = (cart: Cart, item: PickedLine & Pick<ListedLine, 'isProductOutOfStock'>): boolean =>
  isProduct(item) && !item.isPseudo && !item.isProductOutOfStock && !lineInCart(cart, item);
