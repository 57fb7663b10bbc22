import { CART_LINE_TYPES } from '../../cart/enums';
import type { CartLine } from '../../cart/types';
import type { SoldBy } from '../../product/product';
import { name } from '../../frame/filters/name';
import { translate } from '../../frame/filters/translate';
import { isUnitsWeighable } from '../../product/sale-unit';
import { markStock } from '../../cart/stock';
import { LINE_STATUS } from '../enums';
import type { OrderLine } from '../types';

/** A line as the screens of an order list it. */
export type ListedLine = OrderLine & Pick<CartLine, 'isProductOutOfStock' | 'isNeedToShowOutOfStockLabel'>;

/** The lines of a category, by its name in the shopper's language. */
export interface LineGroup {
  readonly name: string;
  lines: ListedLine[];
}

const { COUPON, MARKETING, PRODUCT } = CART_LINE_TYPES;
const COUPONS = 'Coupons';

/** A product that came into the order when it was edited. */
export const isCartLineAdded = ({ type, originalPrice, originalTotalPrice, substituteId }: OrderLine): boolean =>
  type === PRODUCT && !originalPrice && !originalTotalPrice && !substituteId;

/** An order's lines by category. A free text that something else stands in for comes with that, and only there. */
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
  // What has no category, such as the delivery, would stand under the heading of another.
  const inOrder = [...groups].toSorted(([one], [other]) => Number(!!one) - Number(!!other));
  return inOrder.map(([categoryName, group]) => {
    const lines = group.toSorted((a, b) => b.index - a.index).map(({ line }) => line);
    const named = lines.find(ownCategoryName);
    // The shopper may read another language by now.
    return {
      lines,
      get name() {
        return (named && ownCategoryName(named)) || (categoryName === COUPONS ? translate(COUPONS) : categoryName);
      },
    };
  });
}

/** Orders name a category in one language, products in all. */
function ownCategoryName({ product, categoryId }: OrderLine): string {
  const categories = product?.family?.categoriesPaths?.flat() ?? [];
  return name(categories.find(({ id }) => id === categoryId)?.names);
}

/** How an order's line was sold, where its product is sold by the unit and by weight. */
export function soldByOf({ product, weighableProductUnits }: OrderLine): SoldBy | undefined {
  if (!product || !isUnitsWeighable(product)) return undefined;
  return weighableProductUnits ? 'Unit' : 'Weight';
}

/** Products that the shopper gets; what stands in for another isn't one more. */
export const countItems = (lines: OrderLine[]): number =>
  lines.filter(({ type, status, substitute }) => type === PRODUCT && status !== LINE_STATUS.MISSING && !substitute)
    .length;

/** The store has changed the order since it was placed. */
export const hasOriginalPrices = (lines: OrderLine[]): boolean =>
  lines.some(({ originalPrice, originalTotalPrice }) => !!originalPrice && !!originalTotalPrice);

/** Which one was chosen of a product that comes in several kinds. */
export const propertyOf = (line: OrderLine): number | undefined =>
  line.productPropertyValueId ?? line.productPropertyValue?.id;

/** Of the products that come in several kinds, those for which none was chosen. */
export const lacksProperty = (line: OrderLine): boolean =>
  !!line.product?.productProperties?.length && !propertyOf(line);
