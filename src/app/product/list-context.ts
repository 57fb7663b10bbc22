import type { Product } from './product';

/** Where a product was opened from: the list that it stands in, and how analytics names it. */
export interface ListContext {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
  searchTerm?: string;
  resultsCount?: number;
  /** Its place among all products of the list; `index` may count from the last page's beginning. */
  realIndex?: number;
  /** The product after or before that place in the list, as far as that is loaded. */
  next?: (position: number) => Product | undefined;
  previous?: (position: number) => Product | undefined;
}
