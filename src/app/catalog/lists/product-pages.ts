import { DestroyRef, inject } from '@angular/core';
import type {} from '../../frame/config/config';
import { Events } from '../../frame/events';
import type { Product } from '../../product/product';
import { ListEntry, isProduct } from '../../product/bumper';
import { Bumpers } from './bumpers';
import { setProductIndexPosition } from './index-position';
import { ListPages } from './list-pages';
import type { ProductPage } from './search-params';

/** The list of products on a screen, with recipes, videos and banners ("bumpers") between them. */
export class ProductPages extends ListPages<ListEntry, ProductPage> {
  private readonly bumpers = inject(Bumpers);
  /**
   * The list in which a product's dialog finds the previous and the next product. It is emptied when the shopper leaves
   * the screen, so that "previous" and "next" don't lead through a list that is no longer visible.
   */
  private readonly shown: Shown = { items: this.items };

  constructor(...options: ConstructorParameters<typeof ListPages<ListEntry, ProductPage>>) {
    super(...options);
    const destroyed = inject(DestroyRef);
    const dropOtherLanguages = () => (this.items = this.shown.items = this.bumpers.withoutOtherLanguages(this.items));
    inject(Events).on('config.language.set', dropOtherLanguages, destroyed);
    dropOtherLanguages();
    destroyed.onDestroy(() => (this.shown.items = []));
    // Each product finds the previous and the next product in the list to which it is linked. The products of a
    // restored list are still linked to the closed screen's list, which is empty. Links them to this list.
    this.items.filter(isProduct).forEach(createNeighbourLinker(this.shown, 0));
  }

  protected add({ products }: ProductPage): number {
    const page: ListEntry[] = this.cart.getProductsWithReplacements(products);
    setProductIndexPosition(products);
    this.shown.items = this.items;
    products.forEach(createNeighbourLinker(this.shown, this.received));
    this.bumpers.handleProductsBumpers(this.items, page);
    this.items.push(...page);
    return products.length;
  }
}

interface Shown {
  items: ListEntry[];
}

/**
 * Returns a function that links a product to the list: `itemsData` then contains the product's position, and
 * functions that return the products before and after it. Products can exist longer than the screen, so they must refer
 * only to `list`, and not to the screen itself.
 */
function createNeighbourLinker(list: Shown, received: number) {
  const productAt = (position: number) => {
    const neighbour = list.items.filter(isProduct)[position];
    return neighbour?.productId ? neighbour : undefined;
  };
  const next = (position: number) => productAt(position + 1);
  const previous = (position: number) => productAt(position - 1);
  return (product: Product, index: number) => {
    if (product.productId) product.itemsData = { next, previous, index, realIndex: received + index };
  };
}
