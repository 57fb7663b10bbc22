import type { Product } from '../../product/product';

/** Tells products their places in a list, counted from 1. */
export function setProductIndexPosition(products: readonly Product[]): void {
  products.forEach((product, index) => (product.indexPosition = index + 1));
}
