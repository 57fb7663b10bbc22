import type { Named, PerLanguage, Product } from '../../product/product';
import type { Settings } from '../../frame/config/settings';
import type { SearchSortBoostType } from '../../product/enums';
import type { Special } from '../../product/special';

/** How many entries most lists load at a time. */
export const PAGE_SIZE = 20;

type Terms = Record<string, unknown>;

/**
 * The condition that a product has a certain tag. `mustNot` leaves out products that the retailer has excluded from the
 * filter for this tag.
 */
export interface TagClause {
  should: { term: Terms; filters?: { mustNot: { term: Terms } }[] };
}

/** The conditions of a request for products or specials. Keys are paths such as "family.id". */
export interface SearchFilters {
  must?: {
    exists?: string[];
    missing?: string[];
    term?: Terms;
    filters?: TagClause[];
    lessThan?: Terms;
    greaterThan?: Terms;
  };
  mustNot?: { term?: Terms };
  /** Queries in the search engine's own language. At least one of them must match. */
  bool?: { should: object[] };
}

/** Puts certain products first, for example those with a tag. `topPriority` is a JSON array of objects with an `id`. */
export interface SortBoost {
  sortType: SearchSortBoostType;
  topPriority: string;
}

/** The URL parameters of a request for a list. */
export interface SearchParams {
  from?: number;
  size?: number;
  query?: string;
  languageId?: number;
  filters?: SearchFilters;
  /** Each entry contains the name of a field, and "asc" or "desc", such as `{ priority: 'desc' }`. */
  sort?: Record<string, string>[];
  sortBoosts?: SortBoost[];
  /** Puts certain products of a category first. Requests for a search use `sortBoosts` instead. */
  categorySort?: SortBoost[];
  minScore?: number;
  /** The names of the category and of those above it, in every language. */
  names?: string[];
  isExpressDeliveryMode?: boolean;
}

export interface ProductPage {
  total: number;
  products: Product[];
}

export interface SpecialPage {
  total: number;
  specials: Special[];
}

type Counted = Named & { count?: number };

/** The values that a list can be filtered by. `count` says how many entries of the list have the value. */
export interface FilterOptions {
  families?: { id: number; names?: PerLanguage<{ name?: string }>; count?: number }[];
  brands?: Counted[];
  categories?: Counted[];
  supervisions?: Counted[];
  productTags?: { id: number; count?: number }[];
  tags?: { id: number; name: string; count?: number }[];
}

/** Returns the usual conditions for products: they must be for sale, and in stock if the retailer wants that. */
export const searchFilters = (settings: Partial<Settings> = {}): SearchFilters => ({
  must: {
    exists: ['family.id', 'family.categoriesPaths.id', 'branch.regularPrice'],
    term: { 'branch.isActive': true, 'branch.isVisible': true },
  },
  ...stockFilters(settings, { 'branch.regularPrice': 0 }),
});

export const PRODUCTS = '/v2/retailers/:rid/branches/:bid/products';

/** Returns the request for the products that match a text. */
export const searchRequest = (query: string, shop: { languageId: number; settings?: Partial<Settings> }) => ({
  url: PRODUCTS,
  params: { query, languageId: shop.languageId, filters: searchFilters(shop.settings) } satisfies SearchParams,
});

/**
 * Returns the request for the product in a URL such as `?product=5` (the retailer's id for it) or `?catalogProduct=7`
 * (its catalogue-wide id).
 */
export const productRequest = (paramName: string, id: number | string) =>
  paramName === 'product' ? { url: `${PRODUCTS}/${id}` } : { url: PRODUCTS, params: { catalogProductId: id } };

/**
 * Returns conditions that hide products that are out of stock: at once, after some time, or never, depending on the
 * retailer's settings. Products that match `mustNot` are hidden, too.
 */
export function stockFilters(settings: Partial<Settings> = {}, mustNot?: Terms): SearchFilters {
  const { showUnavailableProducts, isOutOfStockDuration } = settings;
  const isHidden = !showUnavailableProducts;
  const term = { ...mustNot, ...(isHidden && { 'branch.isOutOfStock': true }) };
  return {
    ...(Object.keys(term).length && { mustNot: { term } }),
    ...(!isHidden && isOutOfStockDuration && { bool: { should: STILL_SHOWN } }),
  };
}

const UNTIL = 'branch.outOfStockShowUntilDate';
const STILL_SHOWN = [
  { bool: { must_not: { exists: { field: UNTIL } } } },
  { bool: { must: [{ range: { [UNTIL]: { gt: 'now' } } }, { term: { 'branch.isOutOfStock': true } }] } },
  { bool: { must: [{ term: { 'branch.isOutOfStock': false } }] } },
];
