import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { AddOptions } from '../../cart/events';
import { nextPaint } from '../../frame/painted';
import type { Product } from '../../product/product';
import type { CartLine } from '../../cart/types';
import { TagClauses } from '../filters/tag-clauses';
import type { SearchParams } from './search-params';

/**
 * Lets the tiles of a list add products to the cart, and open their steppers (the buttons "+" and "-"). Only one
 * stepper of a list is open at a time.
 */
export class ProductsEditContext {
  /** The product whose stepper was last opened or closed. */
  private open?: Product;

  constructor(private readonly cart: Cart) {}

  /**
   * Opens or closes the stepper on a product's tile. The "+" button of an opened stepper gets the focus. The same
   * product may have another tile elsewhere, for example behind a dialog.
   */
  toggleView(product: Product, tile: HTMLElement): void {
    (document.activeElement as HTMLElement | null)?.blur();
    const isOpen = !product.editState;
    if (this.open) this.open.editState = false;
    this.open = product;
    product.editState = isOpen;
    if (!isOpen) return;
    const plus = `#line_quantity_${product.id} .product-action.action-increase`;
    void nextPaint().then(() => tile.querySelector<HTMLElement>(plus)?.focus({ preventScroll: true }));
  }

  addProduct(product: Product, options: AddOptions, tile: HTMLElement): void {
    this.cart.addProduct(product, options);
    product.editState = false;
    this.toggleView(product, tile);
  }

  changeIsCaseMode(product: Product, mode: boolean): void {
    product.isCaseMode = mode;
  }

  getLine(product: Product): CartLine | undefined {
    return this.cart.getProductLine(product);
  }

  /**
   * Returns whether the shopper can choose between single units and cases. If both cost the same, the product is sold
   * only by the case, so this function also switches it to cases.
   */
  isTwoModes(product: Product): boolean {
    const { case: box, regularPrice } = product.branch ?? {};
    if (!box?.price) return false;
    if (box.price === regularPrice) product.isCaseMode = true;
    return box.price !== regularPrice;
  }
}

/**
 * Creates the `ProductsEditContext` of a list, which lets its tiles add products to the cart. Also adds the shop-wide
 * filters to requests for products.
 */
@Injectable({ providedIn: 'root' })
export class Products {
  private readonly cart = inject(Cart);
  private readonly tagClauses = inject(TagClauses);

  productsEditContext(): ProductsEditContext {
    return new ProductsEditContext(this.cart);
  }

  /** Limits a request to products with the tags by which the shopper filters the whole shop, if there are any. */
  prepareSearchParams<T extends SearchParams>(params: T): Promise<T> {
    return this.tagClauses.parsePermanentProductTags(params);
  }
}
