import { inject } from '@angular/core';
import type { Product } from '../../product/product';
import { ListEntry, isProduct } from '../../product/bumper';
import { Bumpers } from './bumpers';
import { setProductIndexPosition } from './index-position';
import { ListPages } from './list-pages';
import type { ProductPage } from './search-params';

/** The products of a screen, with the bumpers between them. */
export class ProductPages extends ListPages<ListEntry, ProductPage> {
  private readonly bumpers = inject(Bumpers);

  protected add({ products }: ProductPage): number {
    const page: ListEntry[] = this.cart.showProducts(products);
    setProductIndexPosition(products);
    const link = linker(this.items, this.received);
    products.forEach(link);
    this.bumpers.handleProductsBumpers(this.items, page);
    this.items.push(...page);
    return products.length;
  }
}

/** Gives a product its place in the list, and the way to its neighbours. Products outlive the screen: they hold none of it. */
function linker(items: readonly ListEntry[], received: number) {
  const at = (position: number) => {
    const neighbour = items.filter(isProduct)[position];
    return neighbour?.productId ? neighbour : undefined;
  };
  const next = (position: number) => at(position + 1);
  const previous = (position: number) => at(position - 1);
  return (product: Product, index: number) => {
    if (product.productId) product.itemsData = { next, previous, index, realIndex: received + index };
  };
}
