import type { Settings } from '../../../frame/config/settings';
import { tryParseJson } from '../../../frame/json';
import { CATEGORIES_TYPES } from '../../../product/enums';
import type { Sorter } from '../../filters/filters-manager';
import { PAGE_SIZE, SearchParams, SortBoost, stockFilters } from '../../lists/search-params';
import { Category, actualType } from '../category';

interface Wanted {
  from?: number;
  languageId: number;
  settings?: Partial<Settings>;
}

export const categoryProductsUrl = ([{ id }]: Category[]): string =>
  `/v2/retailers/:rid/branches/:bid/categories/${id}/products`;

/** Returns the parameters of the request for a page of a category's products. Filters may add conditions to them. */
export const categoryProductsParams = (path: Category[], { from = 0, languageId, settings }: Wanted): SearchParams => ({
  from,
  size: PAGE_SIZE,
  languageId,
  minScore: 0,
  filters: stockFilters(settings),
  names: path.flatMap(({ names }) => Object.values(names)),
});

/**
 * Returns the parameters that sort a category's products. The products that the retailer prefers come first, then those
 * in `others`, for example products that the shopper has bought before.
 */
export function categorySortParams(
  path: Category[],
  others: (SortBoost | undefined)[] = [],
  { name, isDesc }: Sorter = {},
): Pick<SearchParams, 'sort' | 'categorySort'> {
  const own = path.find(({ categorySort }) => categorySort?.length)?.categorySort ?? [];
  const boosts = [
    ...own.map(({ sortType, topPriority }) => ({ sortType, topPriority: keepOnlyIds(topPriority) }) as SortBoost),
    ...others.filter(boost => !!boost),
  ];
  const categorySort = boosts.length ? boosts : undefined;
  // Menus are sorted by product family, even if the shopper has chosen another sort order.
  if (actualType(path) === CATEGORIES_TYPES.MENU) {
    const families = { 'family.id': 'asc' };
    return { sort: categorySort ? [families] : [families, { 'localBarcode.raw': 'asc' }], categorySort };
  }
  // If the shopper has chosen a sort order, it replaces the preferences above.
  return name ? { sort: [{ [name]: isDesc ? 'desc' : 'asc' }] } : { categorySort };
}

const keepOnlyIds = (topPriority: string) =>
  topPriority && JSON.stringify(tryParseJson<{ id: number }[]>(topPriority, []).map(({ id }) => ({ id })));
