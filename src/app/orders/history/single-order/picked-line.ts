import type { Cart } from '../../../cart/cart';
import { isProduct } from '../../../cart/line';
import { type ListItem, lineInCart } from '../../../catalog/shopping-lists/items';
import { roundNumber } from '../../../frame/round-number';
import { inPieces } from '../../../product/sale-unit';
import { type ListedLine, propertyOf, soldByOf } from '../order-lines';

/**
 * A line of an order as an item that the shopper may put into the cart again, in the quantity that they want now. None
 * for a free text, and for a line whose product isn't sold any more. What was weighed in pieces is counted in pieces.
 */
export function pickedLine(line: ListedLine): ListItem | undefined {
  const { product, quantity = 0, weighableProductUnits: units, isCase, isPseudo, type, comments } = line;
  if (!product || isPseudo) return undefined;
  const soldBy = soldByOf(line);
  const isByPiece = !isCase && (soldBy === 'Unit' || !product.isWeighable);
  const productPropertyValueId = propertyOf(line);
  const { isProductOutOfStock, isNeedToShowOutOfStockLabel } = line;
  return {
    product: { ...product, soldBy },
    soldBy,
    quantity: isByPiece ? inPieces(quantity, units) : roundNumber(quantity),
    ...{ isCase, type, comments, productPropertyValueId, isProductOutOfStock, isNeedToShowOutOfStockLabel },
  };
}

/** It is to be had and not in the cart yet. */
export const canPick = (cart: Cart, item: ListItem): boolean =>
  isProduct(item) && !item.isProductOutOfStock && !lineInCart(cart, item, true);
