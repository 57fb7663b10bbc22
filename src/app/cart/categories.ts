import { CART_LINE_TYPES } from './enums';
import type { PerLanguage, Product } from '../product/product';

/** A line of the cart, of a shopping list or of the usual list. */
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

/** Lines by the id of their main category; "coupon" and "unknown" besides. */
export type CategoryGroups<L extends Grouped> = Record<string, L[]>;

const { COUPON, DELIVERY } = CART_LINE_TYPES;

function mainCategory({ product, type, isPseudo }: Grouped): { id: number | string; names?: PerLanguage<string> } {
  if (type === COUPON) return { id: 'coupon' };
  // What the shopper described belongs to no family of products. Nor may a membership, which is charged all the same.
  const own = isPseudo ? product?.categories?.[0] : undefined;
  return product?.family?.categories?.[0] ?? own ?? { id: 'unknown' };
}

/** Groups lines by main category. Groups that are there already stay, unless forced. */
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
    .sort(byDeepFamily);
  const found: CategoryGroups<L> = {};
  for (const line of sorted) {
    const { id, names } = mainCategory(line);
    line.mainCategoryNames = names;
    (found[id] ??= []).push(line);
  }
  return found;
}

/** Shelves of one kind lie together. */
function byDeepFamily(a: Grouped, b: Grouped): number {
  const shelf = ({ product }: Grouped) => product?.family?.categories?.[1]?.id;
  return shelf(a)! - shelf(b)! || 0;
}

/** The groups as a list: first those of the tree's categories in its order, then the others. */
export function sortByTree<L extends Grouped>(
  groups: CategoryGroups<L> | L[][],
  categories: readonly { id: number }[] = [],
): L[][] {
  const byId = groups as CategoryGroups<L>;
  const first = categories.map(({ id }) => String(id)).filter(id => byId[id]?.length);
  const others = Object.keys(byId).filter(id => !first.includes(id));
  return [...first, ...others].map(id => byId[id]);
}

/** Takes the line out of its group, in place. */
export function takeOut<L extends Grouped>(groups: CategoryGroups<L> | L[][], id: L['id']): void {
  for (const group of Object.values(groups)) {
    const index = group.findIndex(line => line.id === id);
    if (index >= 0) group.splice(index, 1);
  }
}
