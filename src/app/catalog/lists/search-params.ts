import type { Named, PerLanguage, Product } from '../../product/product';
import type { Settings } from '../../frame/config/settings';
import type { SearchSortBoostType } from '../../product/enums';
import type { Special } from '../../product/special';

/** Lists come by so many. */
export const PAGE_SIZE = 20;

type Terms = Record<string, unknown>;

/** A product tag that must be there, and may be ruled out where the retailer shows products. */
export interface TagClause {
  should: { term: Terms; filters?: { mustNot: { term: Terms } }[] };
}

/** What narrows a list of products or specials; keys are paths such as "family.id". */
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
  /** The search engine's own queries, one of which must hold. */
  bool?: { should: object[] };
}

/** What puts products first: `topPriority` is the JSON text of records with the `id` of what they have. */
export interface SortBoost {
  sortType: SearchSortBoostType;
  topPriority: string;
}

/** The query of a request for a list. */
export interface SearchParams {
  from?: number;
  size?: number;
  query?: string;
  languageId?: number;
  filters?: SearchFilters;
  /** Each names a path and "asc" or "desc". */
  sort?: Record<string, string>[];
  sortBoosts?: SortBoost[];
  /** As `sortBoosts`, for a category. */
  categorySort?: SortBoost[];
  minScore?: number;
  /** Of the category and those above it, in every language. */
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

/** By what a list can be narrowed, with the number of its products. */
export interface FilterOptions {
  families?: { id: number; names?: PerLanguage<{ name?: string }>; count?: number }[];
  brands?: Counted[];
  categories?: Counted[];
  supervisions?: Counted[];
  productTags?: { id: number; count?: number }[];
  tags?: { id: number; name: string; count?: number }[];
}

/** What holds for every search: products that are for sale, as far as the retailer shows missing ones. */
export const searchFilters = (settings: Partial<Settings> = {}): SearchFilters => ({
  must: {
    exists: ['family.id', 'family.categoriesPaths.id', 'branch.regularPrice'],
    term: { 'branch.isActive': true, 'branch.isVisible': true },
  },
  ...stockFilters(settings, { 'branch.regularPrice': 0 }),
});

export const PRODUCTS = '/v2/retailers/:rid/branches/:bid/products';

/** For the products that a text finds. */
export const searchRequest = (query: string, shop: { languageId: number; settings?: Partial<Settings> }) => ({
  url: PRODUCTS,
  params: { query, languageId: shop.languageId, filters: searchFilters(shop.settings) } satisfies SearchParams,
});

/** For the product that an address names by the retailer's id or, as `catalogProduct`, by the catalogue's. */
export const productRequest = (paramName: string, id: number | string) =>
  paramName === 'product' ? { url: `${PRODUCTS}/${id}` } : { url: PRODUCTS, params: { catalogProductId: id } };

/** Hides products that are out of stock, or those whose time to be shown nevertheless is over. */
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
