import type { Product } from './product';

/**
 * Describes the list from which a product was opened or added to the cart. Analytics uses it, and so do the buttons for
 * the next and the previous product.
 */
export interface ListContext {
  source?: string;
  index?: number;
  componentType?: number;
  componentPosition?: number;
  searchTerm?: string;
  resultsCount?: number;
  /**
   * The product's position in the whole list. `index` may be its position in the part of the list that was loaded with
   * it.
   */
  realIndex?: number;
  /** These return the product after or before a position in the list, if it is loaded. */
  next?: (position: number) => Product | undefined;
  previous?: (position: number) => Product | undefined;
}
