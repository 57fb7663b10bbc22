import type { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { keyByLine, quantityInterval, roundQuantity } from '../../cart/line';
import type { CartLine, NewLine } from '../../cart/types';
import type { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { propertyText } from '../../product/filters';
import type { Product, ProductPropertyValue } from '../../product/product';
import { weightToPieces } from '../../product/sale-unit';

/** An item of a list outside the cart, such as a shopping list or the products that the shopper usually buys. */
export interface ListItem extends NewLine {
  quantity: number;
  productId?: number;
  /** Whether the item is ticked, to be added to the cart. If undefined, the screen's default applies. */
  isChoosing?: boolean;
  isRemoving?: boolean;
}

/** 1 for a tap on "+", -1 for a tap on "-". */
export type Direction = 1 | -1;

/** An item as the back end sends it. */
export type ServerListItem = Omit<NewLine, 'id' | 'product'> & {
  id?: number;
  product?: Product | null;
  productId?: number;
};

/**
 * Converts the items that the back end sends for a list. Leaves out products without a category, because they are no
 * longer sold. Free texts have no category either, but stay.
 */
export const toListItems = (items: ServerListItem[]): ListItem[] =>
  items
    .filter(({ product, isPseudo }) => (product && isPseudo) || product?.family?.categoriesPaths?.length)
    .map(item => ({
      ...item,
      id: undefined,
      product: item.product!,
      quantity: wantedQuantity(item),
      type: CART_LINE_TYPES.PRODUCT,
    }));

function wantedQuantity({ isCase, product, quantity }: ServerListItem): number {
  const amount = Number(quantity) || 0;
  return isCase || product!.isWeighable ? amount : weightToPieces(amount);
}

export const quantityAfterTap = (
  item: ListItem,
  direction: Direction,
  step = quantityInterval(item, item.soldBy),
): number => Math.max(roundQuantity(item.quantity + direction * step), 0);

/**
 * Checks that the shopper has chosen a value for each product that needs one, such as "sliced" for bread. If some
 * products lack it, names them in an alert, scrolls to the first of them, and returns false.
 */
export async function ensurePropertiesChosen(
  items: ListItem[],
  nameOf: (product: Product) => string,
  design: Pick<MDesign, 'alert'>,
  rows: readonly { scrollToItem(item: ListItem): unknown }[],
): Promise<boolean> {
  const lacking = items.filter(
    ({ product, productPropertyValueId }) => product.productProperties?.length && !productPropertyValueId,
  );
  if (!lacking.length) return true;
  const names = lacking.map(({ product }) => nameOf(product)).join(', ');
  await design.alert(`${translate('Product properties need to be selected for', ':')} ${names}`);
  for (const each of rows) void each.scrollToItem(lacking[0]);
  return false;
}

/** Returns the chosen value of the product's property, such as "sliced" for "cut". */
function chosenPropertyValue({ product, productPropertyValueId }: ListItem): ProductPropertyValue | undefined {
  for (const { names, values } of product.productProperties ?? []) {
    const value = values.find(({ id }) => id === productPropertyValueId);
    if (value) return { ...value, propertyNames: names };
  }
  return undefined;
}

/** Returns the chosen property as text, such as "Cut: sliced". */
export const chosenPropertyText = (item: ListItem): string => propertyText(chosenPropertyValue(item));

/** Creates a cart line from the item. It is a copy, so that changes in the cart don't change the list. */
export function toCartLine(item: ListItem): NewLine {
  const { product, quantity, soldBy, isCase, isPseudo, comments, productPropertyValueId } = item;
  const productPropertyValue = chosenPropertyValue(item);
  return {
    ...{ product, quantity, soldBy, isCase, isPseudo, comments, productPropertyValueId },
    ...(productPropertyValue && { productPropertyValue }),
  };
}

/**
 * Returns the cart's line for the item's product, if there is one. With `isEither`, an item that counts cases also
 * matches a line that counts single units, and the other way round.
 */
export function lineInCart({ lines }: Pick<Cart, 'lines'>, item: ListItem, isEither = false): CartLine | undefined {
  const { isCase, isPseudo, product } = item;
  return [isCase, ...(isEither ? [!isCase] : [])]
    .map(inCases => lines[keyByLine({ product, isPseudo, isCase: inCases })])
    .find(line => line?.quantity && !line.removed);
}
