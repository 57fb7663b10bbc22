import type { Cart } from '../../../cart/cart';
import { isProduct, roundQuantity } from '../../../cart/line';
import { isShowOutOfStock } from '../../../cart/stock';
import { type ListItem, lineInCart } from '../../../catalog/shopping-lists/items';
import { weightToPieces } from '../../../product/sale-unit';
import { type ListedLine, chosenPropertyId, soldByOf } from '../order-lines';

/**
 * Turns an order's line into an item that the shopper can put into the cart again. Returns undefined for a free text,
 * and for a product that is no longer sold. If the product is sold by the piece, the quantity is in pieces, even if the
 * order only has the weight.
 */
export function toPickableItem(line: ListedLine): ListItem | undefined {
  const { product, quantity = 0, weighableProductUnits: units, isCase, isPseudo, type, comments } = line;
  if (!product || isPseudo) return undefined;
  const soldBy = soldByOf(line);
  const isByPiece = !isCase && (soldBy === 'Unit' || !product.isWeighable);
  const productPropertyValueId = chosenPropertyId(line);
  const { isProductOutOfStock, isNeedToShowOutOfStockLabel } = line;
  return {
    product: { ...product, soldBy },
    soldBy,
    quantity: isByPiece ? weightToPieces(quantity, units) : roundQuantity(quantity),
    ...{ isCase, type, comments, productPropertyValueId, isProductOutOfStock, isNeedToShowOutOfStockLabel },
  };
}

/** Whether the product is available and not in the cart yet. */
export const canPick = (cart: Cart, item: ListItem): boolean =>
  isProduct(item) && !isShowOutOfStock(item) && !lineInCart(cart, item, true);
