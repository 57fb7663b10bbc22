import { NgTemplateOutlet } from '@angular/common';
import { Component, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { QvLineRow } from '../../cart/dialogs/line-row';
import type { CartLine } from '../../cart/types';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { PRODUCT_FILTERS } from '../../product/filters';
import { QvPrice } from '../../product/price/price';
import { DeliveryMode } from '../delivery-mode';
import { DELIVERY_MODE_TOGGLE } from '../enums';
import { expressName, limitMessage, mostExpressProducts } from '../product-limit';

/**
 * Lists the products in the cart that express delivery doesn't accept, at least not in this quantity. Returns whether
 * the shopper agrees to remove them or to reduce the quantity.
 */
@Component({
  selector: 'qv-invalid-cart-items-removal-popup',
  imports: [FILTERS, NgTemplateOutlet, PRODUCT_FILTERS, QvDialog, QvLineRow, QvPrice],
  template: `
    <qv-dialog [close]="null">
      @if (shouldShowExceedLimitWarning()) {
        <p>{{ message }}</p>
        <hr />
      }
      @if (invalidLines().length) {
        <h3>{{ 'switching_to_express_delivery_message' | translate }}</h3>
        @for (line of invalidLines(); track line.id) {
          <qv-line-row [product]="line.product">
            <b class="price" [class.sale]="line.totalGifts || line.totalClubsGifts">
              {{ line.finalPriceForView | currency }}
            </b>
            <ng-container [ngTemplateOutlet]="price" [ngTemplateOutletContext]="{ $implicit: line }" />
          </qv-line-row>
        }
      }
      @if (overQuantityLines().length) {
        <h3>{{ overQuantityMessage }}</h3>
        @for (line of overQuantityLines(); track line.id) {
          <qv-line-row [product]="line.product">
            <ng-container [ngTemplateOutlet]="price" [ngTemplateOutletContext]="{ $implicit: line }" />
            {{ newQuantityText(line) }}
          </qv-line-row>
        }
      }
      <button type="button" class="button" actions (click)="removeLinesAndSwitchToExpressDelivery()">
        {{ confirmText | translate }}
      </button>
      <button type="button" class="button second" actions (click)="stayWithScheduledDelivery()">
        {{ 'back_to_scheduled_delivery' | translate }}
      </button>
    </qv-dialog>

    <ng-template #price let-line>
      <qv-price
        [product]="line.product"
        [price]="line.product | regularPrice: line.isCase"
        [salePrice]="line.product | salePrice: line.isCase"
        [showMeasure]="!!line.product.isWeighable && !line.isCase"
        showDisclaimerOnCartPages
        [showUnits]="!line.isCase && !line.product.isWeighable"
      />
    </ng-template>
  `,
  styles: 'h3:not(:first-child) { margin-block-start: var(--s3); }',
})
export class InvalidCartItemsRemoval {
  private readonly delivery = inject(DeliveryMode);
  private readonly dialog = inject(OpenDialog);
  private readonly state = inject(StateService);
  private readonly totalCart = inject(Cart).total.lines;
  readonly invalidLines = input<CartLine[]>([]);
  readonly overQuantityLines = input<CartLine[]>([]);
  readonly isShowLimitWarningMessage = input(false);

  protected readonly message = limitMessage(this.totalCart);
  protected readonly overQuantityMessage = translate('over_quantity_message').replace(
    '{delivery_method_name}',
    expressName,
  );

  protected shouldShowExceedLimitWarning(): boolean {
    return this.isShowLimitWarningMessage() && this.totalCart > mostExpressProducts();
  }

  protected get confirmText(): string {
    if (!this.overQuantityLines().length) return 'remove_items_and_switch_to_express_delivery';
    return this.shouldShowExceedLimitWarning()
      ? 'remove_items_and_adjust_your_cart'
      : 'confirm_and_switch_to_express_delivery';
  }

  protected newQuantityText({ overQuantityInfo, quantity }: CartLine): string {
    return translate('adjusted_quantity_{x}_instead_of_{y}')
      .replace('{x}', String(overQuantityInfo?.maxQuantity))
      .replace('{y}', String(quantity));
  }

  /**
   * Closes the dialog. The code that has opened it then changes the cart. If the dialog has also warned that the cart
   * has too many products, opens the cart screen.
   */
  protected removeLinesAndSwitchToExpressDelivery(): void {
    const isOverLimit = this.shouldShowExceedLimitWarning();
    this.dialog.hide({ isConfirmed: true });
    if (isOverLimit) void this.state.go('app.cart');
  }

  protected stayWithScheduledDelivery(): void {
    if (this.delivery.isExpress) this.delivery.setModeAndArea(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
    this.dialog.hide({ isConfirmed: false });
  }
}
