import { Component, inject, input } from '@angular/core';
import { Config } from '../../frame/config/config';
import { TranslatePipe } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { specialEndDate } from '../../product/special-texts';
import { Coupons } from '../coupons';
import type { UserCoupon } from '../types';

/** Returns the last day on which both the coupon and its special are valid. */
export const couponEnd = ({ couponEndDate, special }: Pick<UserCoupon, 'couponEndDate' | 'special'>): string => {
  const ends = [couponEndDate, special?.endDate].flatMap(end => end ?? []);
  return specialEndDate({ endDate: ends.sort((a, b) => Date.parse(a) - Date.parse(b))[0] });
};

/** The content of a coupon's tile. The component around it handles the taps. */
@Component({
  selector: 'single-coupon-content',
  imports: [QvIcon, TranslatePipe],
  template: `
    @let each = coupon();
    <qv-icon name="qv-icons-coupon-indication" />
    <span class="text">
      <b class="clamp">{{ each.couponName || each.localName }}</b>
      @if (each.description) {
        <span class="clamp">{{ each.description }}</span>
      }
      @if (end(each); as date) {
        <small class="hint">{{ 'Valid' | translate }} {{ date }}</small>
      }
    </span>
    @if (coupons.isInCartOrClipped(each)) {
      <small class="used">
        <qv-icon name="qv-icons-v" />
        {{ 'Clipped' | translate }}
      </small>
    } @else if (each.pointrequirement) {
      <b class="points">
        {{ each.pointrequirement }}
        @if (config.retailer?.settings?.loyaltyPointsIcon; as icon) {
          <img width="20" height="20" [src]="icon" [alt]="'Points' | translate" />
        } @else {
          <qv-icon name="qv-icons-coupon-coin" />
          <span class="unseen">{{ 'Points' | translate }}</span>
        }
      </b>
    }
  `,
  styleUrl: './single-coupon-content.scss',
})
export class SingleCouponContent {
  protected readonly config = inject(Config);
  protected readonly coupons = inject(Coupons);
  readonly coupon = input.required<UserCoupon>();
  protected readonly end = couponEnd;
}
