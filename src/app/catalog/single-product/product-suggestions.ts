import { Component, DestroyRef, OnInit, inject, input } from '@angular/core';
import { Cart } from '../../cart/cart';
import { isSoldEitherWay } from '../../product/sale-unit';
import type { Product } from '../../product/product';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import { ProductList } from '../lists/product-list/product-list';

/** The dialog with replacements for a product that is out of stock. */
@Component({
  selector: 'qv-product-suggestions',
  imports: [ProductList, QvDialog, TranslatePipe],
  template: `
    <qv-dialog
      [heading]="('suggestions_dialog_header_1' | translate) + ' ' + ('suggestions_dialog_header_2' | translate)"
    >
      <p>{{ 'suggestions_dialog_header_3' | translate }}</p>
      <product-list
        class="missing"
        mode="landscape"
        [products]="products"
        [isFromRecommendationPopup]="true"
        source="Replacements Pop Up"
      />
      <h3>{{ 'suggestions_dialog_header_4' | translate }}</h3>
      <product-list [products]="product().offered!" source="Replacements Pop Up" />
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ 'Confirm' | translate }}</button>
      <button type="button" class="button second" actions (click)="dialog.hide()">{{ 'Back' | translate }}</button>
    </qv-dialog>
  `,
  styles: `
    p,
    h3 {
      margin-block-end: var(--s2);
    }

    /* The missing product gets only a low row, so that its replacements are visible at once. */
    .missing {
      --tile-height: 5.5rem;
      margin-block-end: var(--s4);
    }
  `,
})
export class ProductSuggestions implements OnInit {
  protected readonly dialog = inject(OpenDialog);
  private readonly cart = inject(Cart);
  private readonly destroyRef = inject(DestroyRef);
  protected products: Product[] = [];
  readonly product = input.required<Product>();

  ngOnInit(): void {
    const product = this.product();
    this.products = [product];
    // Marks the product as out of stock only while the dialog is open, because it may be available again later.
    product.showOutOfStock = true;
    this.destroyRef.onDestroy(() => (product.showOutOfStock = undefined));
    // Stores the current replacements, because the cart may load others while the dialog is open.
    product.offered = product._suggestions ?? [];
    const line = this.cart.getProductLine(product);
    for (const suggestion of this.cart.getProducts(product.offered)) {
      suggestion.oosProduct = product;
      // If the missing product is in the cart by weight or by the case, offers the replacement in the same way, if
      // possible.
      if (line?.soldBy && isSoldEitherWay(suggestion) && !suggestion.singleLine) suggestion.soldBy = line.soldBy;
      if (line?.isCase && suggestion.branch?.case?.price) suggestion.isCaseMode = true;
    }
  }
}
