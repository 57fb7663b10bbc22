import type { Product, ProductImage } from '../../product/product';
import { productImages } from '../../product/filters';

const sortPosition = ({ sort, isDefault }: ProductImage) => (sort == null ? 0 : sort + 1) || (isDefault ? 0 : 100);

/** Returns a product's pictures in the order in which they are shown. */
export const sortedPictures = (product: Product): ProductImage[] =>
  productImages(product).sort((a, b) => sortPosition(a) - sortPosition(b) || (a.id ?? 0) - (b.id ?? 0));
