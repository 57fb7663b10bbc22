import type { Product } from '../../product/product';

/** Stores in each product its position among these products, counted from 1, for analytics. */
export function setProductIndexPosition(products: readonly Product[]): void {
  products.forEach((product, index) => (product.indexPosition = index + 1));
}
