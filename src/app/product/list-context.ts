import type { Product } from './product';

/** Where a product was opened from: the list that it stands in, and how analytics names it. */
export interface ListContext {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
  searchTerm?: string;
  resultsCount?: number;
  total?: number;
  /** Its place among all products of the list; `index` may count from the last page's beginning. */
  realIndex?: number;
  /** The product after or before that place in the list. */
  next?: (position: number) => Product | undefined | Promise<Product | undefined>;
  previous?: (position: number) => Product | undefined | Promise<Product | undefined>;
}
