import { Component, DestroyRef, ElementRef, OnInit, inject, input } from '@angular/core';
import type { Product } from '../../product/product';
import { Events } from '../../frame/events';
import { PageMeta } from '../../frame/routing/page-meta';
import { ProductPage } from './product-page';

/**
 * The dialog of a product. When the shopper goes on to another product, creates a new `<product-page>`, so that nothing
 * of the previous product remains.
 */
@Component({
  selector: 'qv-single-product',
  imports: [ProductPage],
  template: `
    @for (each of [shown]; track each) {
      <product-page [product]="each" [menuProduct]="menuProduct()" />
    }
  `,
})
export class SingleProductCtrl implements OnInit {
  private readonly element = inject<ElementRef<HTMLElement>>(ElementRef).nativeElement;
  private readonly meta = inject(PageMeta);
  readonly product = input.required<Product>();
  /** Whether the product is on a restaurant's menu. Then its page doesn't show its picture. */
  readonly menuProduct = input(false);
  protected shown!: Product;

  constructor() {
    const destroyed = inject(DestroyRef);
    inject(Events).on('dialogProduct.change', product => product && this.showAndFocus(product), destroyed);
    destroyed.onDestroy(() => this.meta.updateMetaByProduct());
  }

  ngOnInit(): void {
    this.show(this.product());
  }

  private show(product: Product): void {
    this.shown = product;
    this.meta.updateMetaByProduct(product);
  }

  private showAndFocus(product: Product): void {
    this.show(product);
    // The control that the shopper tapped has been removed, so the focus moves to the dialog.
    this.element.closest<HTMLElement>('[role=dialog]')?.focus();
  }
}
