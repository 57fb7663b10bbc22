import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import type { UserCoupon } from './types';

/** Data about the shopper's personal coupons that the cart and the details of a coupon need. */
@Injectable({ providedIn: 'root' })
export class ShopperCoupons {
  userCouponsById?: Record<number, UserCoupon>;
  /** The ids of the coupons that cost points. */
  couponsWithPoints?: number[];
  /** How often a coupon can still be used, by its id. Contains only coupons that can be used several times. */
  couponRedemptions?: Record<number, number>;

  constructor() {
    inject(Events).on('session.ended', () => {
      this.userCouponsById = this.couponsWithPoints = this.couponRedemptions = undefined;
    });
  }

  /** Updates `couponRedemptions`, which the cart sends to the back end. Changes nothing if there are no coupons. */
  setGlobalCouponRedemptions(coupons: UserCoupon[]): void {
    if (!coupons.length) return;
    const several = coupons.filter(({ special, remainingredemptions = 0 }) => special && remainingredemptions > 1);
    this.couponRedemptions = Object.fromEntries(several.map(each => [each.id, each.remainingredemptions!]));
  }
}
