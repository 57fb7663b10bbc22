import type { CartLine } from '../cart/types';
import type { Product } from '../product/product';

/**
 * Returns copies of the lines' products, each with its line as `singleLine`. So an event that is sent later still
 * contains the present quantities.
 */
export const lineProducts = (lines: CartLine[]): Product[] =>
  lines
    .filter(({ product }) => product.productId)
    .map(line => ({ ...line.product, isCaseMode: !!line.isCase, singleLine: { ...line } }));
