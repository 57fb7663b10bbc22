import { Component, inject, input } from '@angular/core';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { NamePipe } from '../../frame/filters/name';
import { TranslatePipe } from '../../frame/filters/translate';
import type { CartLine } from '../types';
import { QvLineRow } from './line-row';

/**
 * Lists products that are out of stock and coupons that have expired. Returns true if the shopper continues without
 * them.
 */
@Component({
  selector: 'qv-out-of-stock-dialog',
  imports: [NamePipe, QvDialog, QvLineRow, TranslatePipe],
  template: `
    <qv-dialog [heading]="'the items below will be removed from your cart' | translate">
      @if (countLines('isProductOutOfStock'); as count) {
        <p>
          {{
            ('{product_count} out of stock products will not be supplied' | translate: count).replace(
              '{product_count}',
              '' + count
            )
          }}
        </p>
      }
      @if (countLines('isCouponActive'); as count) {
        <p>
          {{
            ('{coupons_count} expired coupons cannot be redeemed' | translate: count).replace(
              '{coupons_count}',
              '' + count
            )
          }}
        </p>
      }
      @for (line of lines(); track line.id) {
        <qv-line-row [product]="line.product">
          <small class="hint">{{ line.product.brand?.names | name }}</small>
          @if (line.isProductOutOfStock || line.isNeedToShowOutOfStockLabel) {
            <small class="problem">{{ 'Out of stock' | translate }}</small>
          }
          @if (line.isCouponActive === false) {
            <small class="problem">{{ 'Expired' | translate }}</small>
          }
        </qv-line-row>
      }
      <button type="button" class="button" actions (click)="dialog.hide(true)">{{ 'Confirm' | translate }}</button>
      <button type="button" class="button second" actions (click)="dialog.cancel()">
        {{ 'back to cart' | translate }}
      </button>
    </qv-dialog>
  `,
  styles: 'small { display: block; }',
})
export class OutOfStockDialog {
  protected readonly dialog = inject(OpenDialog);
  readonly lines = input.required<CartLine[]>();

  /** Returns the number of products that are out of stock, or of coupons that have expired. */
  protected countLines(of: 'isProductOutOfStock' | 'isCouponActive'): number {
    return this.lines().filter(line => line[of] === (of === 'isProductOutOfStock')).length;
  }
}
