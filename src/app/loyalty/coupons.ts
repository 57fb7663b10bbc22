import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import type { CouponsAnswer, UserCoupon } from './types';

/** Loads the shopper's personal coupons. */
@Injectable({ providedIn: 'root' })
export class Coupons {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);

  /** Returns all coupons, or only those that match the search or filters in `params`. */
  get(params: { searchFilter?: string; filters?: object } = {}, options?: ApiOptions): Promise<CouponsAnswer> {
    const url = '/v2/retailers/:rid/branches/:bid/users/:uid/coupons';
    return this.api.request({ url, params: { extended: true, countonly: false, ...params } }, options);
  }

  /** Whether the coupon is in the cart, or was clipped before. */
  isInCartOrClipped({ special, isclipped }: Pick<UserCoupon, 'isclipped'> & { special?: { id: number } }): boolean {
    return !!isclipped || !!(special && this.cart.specialReminders.onCoupons?.[special.id]);
  }
}
