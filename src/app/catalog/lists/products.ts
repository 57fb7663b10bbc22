import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { AddOptions } from '../../cart/events';
import type { Product } from '../../product/product';
import type { CartLine } from '../../cart/types';
import { TagClauses } from '../filters/tag-clauses';
import type { SearchParams } from './search-params';

/** What the tiles of one list do; one tile at a time shows its stepper. */
export class ProductsEditContext {
  /** Whose stepper was opened last. */
  private open?: Product;

  constructor(private readonly cart: Cart) {}

  /** Opens or closes a tile's stepper. `focus` moves to its "+". */
  toggleView(product: Product, focus = false): void {
    (document.activeElement as HTMLElement | null)?.blur();
    const isOpen = !product.editState;
    if (this.open) this.open.editState = false;
    this.open = product;
    product.editState = isOpen;
    if (!isOpen || !focus) return;
    const plus = `#line_quantity_${product.id} .product-action.action-increase`;
    setTimeout(() => document.querySelector<HTMLElement>(plus)?.focus({ preventScroll: true }));
  }

  addProduct(product: Product, options?: AddOptions): void {
    this.cart.addProduct(product, options);
    product.editState = false;
    this.toggleView(product, true);
  }

  changeIsCaseMode(product: Product, mode: boolean): void {
    product.isCaseMode = mode;
  }

  getLine(product: Product): CartLine | undefined {
    return this.cart.getProductLine(product);
  }

  /** Sold by the unit and by the case. One that costs the same either way is sold by the case only. */
  isTwoModes(product: Product): boolean {
    const { case: box, regularPrice } = product.branch ?? {};
    if (!box?.price) return false;
    if (box.price === regularPrice) product.isCaseMode = true;
    return box.price !== regularPrice;
  }
}

/** What lists of products share. */
@Injectable({ providedIn: 'root' })
export class Products {
  private readonly cart = inject(Cart);
  private readonly tagClauses = inject(TagClauses);

  productsEditContext(): ProductsEditContext {
    return new ProductsEditContext(this.cart);
  }

  /** Narrows the query to the tags by which the whole shop is filtered. */
  prepareSearchParams<T extends SearchParams>(params: T): Promise<T> {
    return this.tagClauses.parsePermanentProductTags(params);
  }
}
