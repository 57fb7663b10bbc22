import type { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { keyByLine, quantityInterval } from '../../cart/line';
import type { CartLine, NewLine } from '../../cart/types';
import type { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { roundNumber } from '../../frame/round-number';
import { propertyText } from '../../product/filters';
import type { Product, ProductPropertyValue } from '../../product/product';
import { inPieces } from '../../product/sale-unit';

/** A product on one of the shopper's lists, or among what they usually buy. The cart knows nothing of it. */
export interface ListItem extends NewLine {
  quantity: number;
  productId?: number;
  /** Ticked for the cart, or not, by the shopper. */
  isChoosing?: boolean;
  isRemoving?: boolean;
}

/** More, or less. */
export type Direction = 1 | -1;

/** As the back end sends it. */
export type ServerListItem = Omit<NewLine, 'id' | 'product'> & {
  id?: number;
  product?: Product | null;
  productId?: number;
};

/** Those that the shop still knows; free texts belong to no category. */
export const listItems = (items: ServerListItem[]): ListItem[] =>
  items
    .filter(({ product, isPseudo }) => (product && isPseudo) || product?.family?.categoriesPaths?.length)
    .map(item => ({
      ...item,
      id: undefined,
      product: item.product!,
      quantity: wanted(item),
      type: CART_LINE_TYPES.PRODUCT,
    }));

function wanted({ isCase, product, quantity }: ServerListItem): number {
  const amount = Number(quantity) || 0;
  return isCase || product!.isWeighable ? amount : inPieces(amount);
}

/** What one tap on "+" or "-" makes of the wanted quantity. */
export const stepped = (item: ListItem, direction: Direction, step = quantityInterval(item, item.soldBy)): number =>
  Math.max(roundNumber(item.quantity + direction * step), 0);

/**
 * Of some products the shopper has to choose how they are to be, such as cut or whole, before the cart takes any of the
 * list. Where that is missing, this says so, leads to the first of them and answers false.
 */
export async function haveProperties(
  items: ListItem[],
  nameOf: (product: Product) => string,
  design: Pick<MDesign, 'alert'>,
  rows: readonly { show(item: ListItem): unknown }[],
): Promise<boolean> {
  const lacking = items.filter(
    ({ product, productPropertyValueId }) => product.productProperties?.length && !productPropertyValueId,
  );
  if (!lacking.length) return true;
  const names = lacking.map(({ product }) => nameOf(product)).join(', ');
  await design.alert(`${translate('Product properties need to be selected for', ':')} ${names}`);
  for (const each of rows) void each.show(lacking[0]);
  return false;
}

/** What is chosen of the product's property, such as "sliced" of "cut". */
function propertyValueOf({ product, productPropertyValueId }: ListItem): ProductPropertyValue | undefined {
  for (const { names, values } of product.productProperties ?? []) {
    const value = values.find(({ id }) => id === productPropertyValueId);
    if (value) return { ...value, propertyNames: names };
  }
  return undefined;
}

/** That in words, such as "Cut: sliced". */
export const propertyOf = (item: ListItem): string => propertyText(propertyValueOf(item));

/** A line of its own for the cart, so that the list keeps its quantity whatever becomes of it there. */
export function toCartLine(item: ListItem): NewLine {
  const { product, quantity, soldBy, isCase, isPseudo, comments, productPropertyValueId } = item;
  const productPropertyValue = propertyValueOf(item);
  return {
    ...{ product, quantity, soldBy, isCase, isPseudo, comments, productPropertyValueId },
    ...(productPropertyValue && { productPropertyValue }),
  };
}

/** What the cart holds of the same, if anything; `isEither` also counts cases for units, and the other way round. */
export function lineInCart({ lines }: Pick<Cart, 'lines'>, item: ListItem, isEither = false): CartLine | undefined {
  const { isCase, isPseudo, product } = item;
  return [isCase, ...(isEither ? [!isCase] : [])]
    .map(inCases => lines[keyByLine({ product, isPseudo, isCase: inCases })])
    .find(line => line?.quantity && !line.removed);
}
