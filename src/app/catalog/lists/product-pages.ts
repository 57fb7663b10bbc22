import { inject } from '@angular/core';
import { Replacements } from '../../cart/replacements';
import type { Product } from '../../product/product';
import { ListEntry, isProduct } from '../../product/bumper';
import { Bumpers } from './bumpers';
import { setProductIndexPosition } from './index-position';
import { ListPages } from './list-pages';
import type { ProductPage } from './search-params';

/** The products of a screen, with the bumpers between them. */
export class ProductPages extends ListPages<ListEntry, ProductPage> {
  private readonly bumpers = inject(Bumpers);
  private readonly replacements = inject(Replacements);

  /** Without the bumpers. */
  get catalogProducts(): Product[] {
    return this.items.filter(isProduct);
  }

  protected add({ products }: ProductPage): number {
    const page: ListEntry[] = this.cart.getProducts(products);
    setProductIndexPosition(products);
    products.forEach((product, index) => this.link(product, index, products.length));
    this.bumpers.handleProductsBumpers(this.items, page);
    this.items.push(...page);
    void this.replacements.injectSuggestionsForProducts(products);
    return products.length;
  }

  /** Its place in the list, and the way to its neighbours. */
  private link(product: Product, index: number, total: number): void {
    if (!product.productId) return;
    const at = (position: number) => {
      const neighbour = this.catalogProducts[position];
      return neighbour?.productId ? neighbour : undefined;
    };
    product.itemsData = {
      next: position => at(position + 1),
      previous: position => at(position - 1),
      total,
      index,
      realIndex: this.received + index,
    };
  }
}
