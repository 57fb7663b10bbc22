import type { Product } from './product';

/** The list from which a product was opened, and its names for analytics. */
export interface ListContext {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
  searchTerm?: string;
  resultsCount?: number;
  /** The product's position in the whole list. `index` may be its position in the last page that was loaded. */
  realIndex?: number;
  /** These return the product after or before a position in the list, if it is loaded. */
  next?: (position: number) => Product | undefined;
  previous?: (position: number) => Product | undefined;
}
