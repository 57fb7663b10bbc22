import type { CartLine } from '../cart/types';
import type { Product } from '../product/product';

/**
 * Returns copies of the products in these lines. Each contains a copy of its line as `singleLine`. Analytics events use
 * these copies, because the lines may change before the event is sent.
 */
export const copyLineProducts = (lines: CartLine[]): Product[] =>
  lines
    .filter(({ product }) => product.productId)
    .map(line => ({ ...line.product, isCaseMode: !!line.isCase, singleLine: { ...line } }));
