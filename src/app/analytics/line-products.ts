import type { CartLine } from '../cart/types';
import type { Product } from '../product/product';

/** The products of cart lines as they are now: whatever becomes of the cart, an event tells of this moment. */
export const lineProducts = (lines: CartLine[]): Product[] =>
  lines
    .filter(({ product }) => product.productId)
    .map(line => ({ ...line.product, isCaseMode: !!line.isCase, singleLine: { ...line } }));
