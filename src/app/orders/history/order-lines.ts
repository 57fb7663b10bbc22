import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine } from '../../cart/types';
import type { SoldBy } from '../../product/product';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { isUnitsWeighable } from '../../product/sale-unit';
import { markStock } from '../../cart/stock';
import { LINE_STATUS } from '../enums';
import type { OrderLine } from '../types';

/** An order's line as the order screens list it, with marks for products that are out of stock. */
export type ListedLine = OrderLine & Pick<CartLine, 'isProductOutOfStock' | 'isNeedToShowOutOfStockLabel'>;

/**
 * The lines of a category. `name` is the category's name, in the shopper's language if it is known in that language.
 */
export interface LineGroup {
  readonly name: string;
  lines: ListedLine[];
}

const { COUPON, MARKETING, PRODUCT } = CART_LINE_TYPES;
const COUPONS = 'Coupons';

/**
 * Whether the store has added this product after the order was placed. Only use this if `hasOriginalPrices` is true: in
 * an unchanged order, no line has original prices.
 */
export const isCartLineAdded = ({ type, originalPrice, originalTotalPrice, substituteId }: OrderLine): boolean =>
  type === PRODUCT && !originalPrice && !originalTotalPrice && !substituteId;

/**
 * Groups an order's lines by category. Shoppers can also type a text instead of choosing a product. If the store has
 * found a product for such a text, the text is listed only once, right before that product.
 */
export function groupLines(lines: OrderLine[]): LineGroup[] {
  const shown: ListedLine[] = lines.filter(({ type }) => type !== MARKETING);
  const texts = new Map(shown.filter(({ isPseudo }) => isPseudo).map(line => [line.id, line]));
  const replaced = new Set(shown.map(({ substituteId }) => substituteId).filter(id => id && texts.has(id)));
  const groups = new Map<string, { line: ListedLine; index: number }[]>();
  for (const line of shown) {
    if (replaced.has(line.id)) continue;
    const { index = 0, type } = line;
    const categoryName = line.categoryName || (type === COUPON ? COUPONS : '');
    const group = groups.get(categoryName) ?? [];
    groups.set(categoryName, group);
    const text = line.substituteId && texts.get(line.substituteId);
    if (text) group.push({ line: text, index });
    if (text) texts.delete(text.id);
    group.push({ line, index });
  }
  markStock(shown);
  // Groups without a name, such as that of the delivery fee, come first. Further down, their lines would seem to belong
  // to the category above them.
  const inOrder = [...groups].toSorted(([one], [other]) => Number(!!one) - Number(!!other));
  return inOrder.map(([categoryName, group]) => {
    const lines = group.toSorted((a, b) => b.index - a.index).map(({ line }) => line);
    const named = lines.find(translatedCategoryName);
    // `name` is a getter, because the shopper may switch to another language.
    return {
      lines,
      get name() {
        return (
          (named && translatedCategoryName(named)) || (categoryName === COUPONS ? translate(COUPONS) : categoryName)
        );
      },
    };
  });
}

/**
 * Returns the name of the line's category in the shopper's language. The order has this name in one language only, so
 * it is taken from the product.
 */
function translatedCategoryName({ product, categoryId }: OrderLine): string {
  const categories = product?.family?.categoriesPaths?.flat() ?? [];
  return name(categories.find(({ id }) => id === categoryId)?.names);
}

/** Returns how an order's line was sold, if its product is sold both by the unit and by weight. */
export function soldByOf({ product, weighableProductUnits }: OrderLine): SoldBy | undefined {
  if (!product || !isUnitsWeighable(product)) return undefined;
  return weighableProductUnits ? 'Unit' : 'Weight';
}

/**
 * Counts the products that the shopper gets. A replacement isn't counted in addition to the product that it replaces.
 */
export const countItems = (lines: OrderLine[]): number =>
  lines.filter(({ type, status, substitute }) => type === PRODUCT && status !== LINE_STATUS.MISSING && !substitute)
    .length;

/** Whether the store has changed the order since it was placed. */
export const hasOriginalPrices = (lines: OrderLine[]): boolean =>
  lines.some(({ originalPrice, originalTotalPrice }) => !!originalPrice && !!originalTotalPrice);

/** Returns the id of the property value that was chosen for the product, such as “sliced”. */
export const chosenPropertyId = (line: OrderLine): number | undefined =>
  line.productPropertyValueId ?? line.productPropertyValue?.id;

/** Whether the product has properties to choose from, but none was chosen. */
export const lacksChosenProperty = (line: OrderLine): boolean =>
  !!line.product?.productProperties?.length && !chosenPropertyId(line);
