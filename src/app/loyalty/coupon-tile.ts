import { Component, inject, input } from '@angular/core';
import { CouponDetailsDialog } from '../catalog/specials/coupon-details-dialog';
import { Coupons } from './coupons';
import { SingleCouponContent } from './single-coupon-content/single-coupon-content';
import type { UserCoupon } from './types';

/** A coupon in a list. A tap opens its details. */
@Component({
  selector: 'coupon-tile',
  imports: [SingleCouponContent],
  template: `
    <button
      type="button"
      class="card"
      [class.used]="coupons.isInCartOrClipped(coupon())"
      (click)="details.show(coupon())"
    >
      <single-coupon-content [coupon]="coupon()" />
    </button>
  `,
  styles: `
    button {
      width: 100%;
      height: 100%;

      &.used {
        background: var(--theme-soft);
      }

      &:active {
        background: var(--fill);
      }
    }
  `,
})
export class CouponTile {
  protected readonly coupons = inject(Coupons);
  protected readonly details = inject(CouponDetailsDialog);
  readonly coupon = input.required<UserCoupon>();
}
