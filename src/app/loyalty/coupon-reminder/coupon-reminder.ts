import { Component, inject, input } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe } from '../../frame/filters/translate';
import type { UserCoupon } from '../types';
import { QvIcon } from '../../frame/icons/icon';

/** A dialog that reminds the shopper of a coupon. */
@Component({
  selector: 'coupon-reminder',
  imports: [AnchorUISref, QvDialog, QvIcon, TranslatePipe, UISref],
  template: `
    <qv-dialog>
      <div class="empty">
        <qv-icon name="qv-icons-coupon-reminder" />
        @if (coupon().reminderTitle; as title) {
          <h2>{{ title }}</h2>
        }
        @if (coupon().reminderDescription; as description) {
          <p>{{ description }}</p>
        }
        @if (isInCart) {
          <p class="notice success">{{ 'The coupon is in your cart' | translate }}</p>
        }
      </div>
      @if (!isInCart) {
        <a class="button" actions uiSref="app.myCoupons" (click)="dialog.hide()">
          {{ 'View all coupons' | translate }}
        </a>
      }
    </qv-dialog>
  `,
})
export class CouponReminder {
  private readonly cart = inject(Cart);
  protected readonly dialog = inject(OpenDialog);
  readonly coupon = input.required<UserCoupon>();

  protected get isInCart(): boolean {
    return Object.values(this.cart.lines).some(line => line.product?.id === this.coupon().id);
  }
}
