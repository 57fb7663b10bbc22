import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import type { UserCoupon } from './types';

/** What is known of the shopper's personal coupons wherever products show. */
@Injectable({ providedIn: 'root' })
export class ShopperCoupons {
  userCouponsById?: Record<number, UserCoupon>;
  /** The ids of those that cost points. */
  couponsWithPoints?: number[];
  /** How often each may still be used, by coupon id. */
  couponRedemptions?: Record<number, number>;

  constructor() {
    inject(Events).on('session.ended', () => {
      this.userCouponsById = this.couponsWithPoints = this.couponRedemptions = undefined;
    });
  }

  /** For the cart; no coupons leave it as it was. */
  setGlobalCouponRedemptions(coupons: UserCoupon[]): void {
    if (!coupons.length) return;
    const several = coupons.filter(({ special, remainingredemptions = 0 }) => special && remainingredemptions > 1);
    this.couponRedemptions = Object.fromEntries(several.map(each => [each.id, each.remainingredemptions!]));
  }
}
