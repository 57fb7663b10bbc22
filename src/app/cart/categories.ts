import { CART_LINE_TYPES } from './enums';
import type { PerLanguage, Product } from '../product/product';

/** A line of the cart, of a shopping list, or of the list of products that the shopper usually buys. */
export interface Grouped {
  id?: number | string;
  product?: Product;
  type?: number;
  quantity?: number;
  isPseudo?: boolean;
  isAutoAddToCart?: boolean;
  mainCategoryNames?: PerLanguage<string>;
  $key?: string;
}

/** Lines by the id of their main category. Coupons are under "coupon", and lines without a category under "unknown". */
export type CategoryGroups<L extends Grouped> = Record<string, L[]>;

const { COUPON, DELIVERY } = CART_LINE_TYPES;

function mainCategory({ product, type, isPseudo }: Grouped): { id: number | string; names?: PerLanguage<string> } {
  if (type === COUPON) return { id: 'coupon' };
  // If the shopper has typed a text instead of choosing a product (`isPseudo`), the line has no product family, but may
  // have a category of its own. A club membership may have neither, but has to be listed, because it is charged.
  const own = isPseudo ? product?.categories?.[0] : undefined;
  return product?.family?.categories?.[0] ?? own ?? { id: 'unknown' };
}

/**
 * Groups lines by their main category. If there are `groups` already, returns them as they are, unless `force` is true.
 */
export function sortCartByCategories<L extends Grouped>(
  lines: Record<string, L> | L[],
  groups: CategoryGroups<L> | L[][] = [],
  force?: boolean,
): CategoryGroups<L> | L[][] {
  if (Object.keys(groups).length && !force) return groups;
  const taken = Object.entries(lines).filter(
    ([, line]) => line.type !== DELIVERY && !(line.type === COUPON && !line.quantity && line.isAutoAddToCart),
  );
  if (!taken.length) return [];
  const sorted = taken
    .map(([key, line]) => Object.assign(line, { $key: key }))
    .filter(line => line.product)
    .sort(bySubcategory);
  const found: CategoryGroups<L> = {};
  for (const line of sorted) {
    const { id, names } = mainCategory(line);
    line.mainCategoryNames = names;
    (found[id] ??= []).push(line);
  }
  return found;
}

/** Sorts lines by subcategory, so that similar products are next to each other. */
function bySubcategory(a: Grouped, b: Grouped): number {
  const subcategoryId = ({ product }: Grouped) => product?.family?.categories?.[1]?.id;
  return subcategoryId(a)! - subcategoryId(b)! || 0;
}

/** Returns the groups as a list: first those in the category tree, in its order, then the others. */
export function sortByTree<L extends Grouped>(
  groups: CategoryGroups<L> | L[][],
  categories: readonly { id: number }[] = [],
): L[][] {
  const byId = groups as CategoryGroups<L>;
  const first = categories.map(({ id }) => String(id)).filter(id => byId[id]?.length);
  const others = Object.keys(byId).filter(id => !first.includes(id));
  return [...first, ...others].map(id => byId[id]);
}

/** Removes the line from its group. Changes `groups`. */
export function removeFromGroup<L extends Grouped>(groups: CategoryGroups<L> | L[][], id: L['id']): void {
  for (const group of Object.values(groups)) {
    const index = group.findIndex(line => line.id === id);
    if (index >= 0) group.splice(index, 1);
  }
}
