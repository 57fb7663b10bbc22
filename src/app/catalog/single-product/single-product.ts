import { Component, DestroyRef, ElementRef, OnInit, inject, input } from '@angular/core';
import type { Product } from '../../product/product';
import { Events } from '../../frame/events';
import { PageMeta } from '../../frame/routing/page-meta';
import { ProductPage } from './product-page';

/** The dialog of a product. Another product gets a page of its own, so that nothing stays of the one before. */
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
  /** It belongs to a restaurant's menu, which has no pictures. */
  readonly menuProduct = input(false);
  protected shown!: Product;

  constructor() {
    const destroyed = inject(DestroyRef);
    inject(Events).on('dialogProduct.change', product => product && this.change(product), destroyed);
    destroyed.onDestroy(() => this.meta.updateMetaByProduct());
  }

  ngOnInit(): void {
    this.show(this.product());
  }

  private show(product: Product): void {
    this.shown = product;
    this.meta.updateMetaByProduct(product);
  }

  private change(product: Product): void {
    this.show(product);
    // What was tapped is gone.
    this.element.closest<HTMLElement>('[role=dialog]')?.focus();
  }
}
