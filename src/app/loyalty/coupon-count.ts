import { Injectable, inject } from '@angular/core';
import { ShopperCoupons } from './shopper-coupons';
import { Session } from '../account/session';
import type { UserCoupon } from './types';
import { Api } from '../frame/api/api';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Navigation } from '../frame/navigation';

declare module '../frame/events' {
  interface AppEvents {
    numberOfCouponsRoot: number;
    numberOfCouponsChanged: number;
  }
}

/** Keeps count of the shopper's personal coupons, and reminds of one that asks for it. */
@Injectable({ providedIn: 'root' })
export class CouponCount {
  private readonly api = inject(Api);
  private readonly events = inject(Events);
  private readonly mDesign = inject(MDesign);
  private readonly navigation = inject(Navigation);
  private readonly session = inject(Session);
  private readonly shopperCoupons = inject(ShopperCoupons);

  constructor() {
    for (const event of ['login', 'logout'] as const) this.events.on(event, () => this.count());
    this.events.on('numberOfCouponsChanged', count => (this.navigation.numberOfCoupons = count));
    void this.count();
  }

  private async count(): Promise<void> {
    if (!this.session.getUserLoginData()) return void (this.navigation.numberOfCoupons = undefined);
    const answer = await this.api
      .request<{ coupons?: UserCoupon[] } | UserCoupon[]>(
        { url: '/v2/retailers/:rid/branches/:bid/users/:uid/coupons', params: { extended: true, countonly: true } },
        { fireAndForgot: true },
      )
      .catch(() => undefined);
    // The shopper may have logged out meanwhile.
    if (!answer || !this.session.getUserLoginData()) return;
    const coupons = Array.isArray(answer) ? answer : (answer.coupons ?? []);
    this.navigation.numberOfCoupons = coupons.length;
    this.shopperCoupons.userCouponsById = Object.fromEntries(coupons.map(coupon => [coupon.id, coupon]));
    this.shopperCoupons.couponsWithPoints = coupons.filter(each => each.pointrequirement).map(({ id }) => id);
    this.shopperCoupons.setGlobalCouponRedemptions(coupons);
    this.events.emit('numberOfCouponsRoot', coupons.length);
    const coupon = coupons.findLast(({ showReminder }) => showReminder);
    if (!coupon) return;
    const load = () => import('./coupon-reminder/coupon-reminder').then(m => m.CouponReminder);
    await this.mDesign.dialog({ load, inputs: { coupon }, focusOnOpen: false }).catch(() => undefined);
  }
}
