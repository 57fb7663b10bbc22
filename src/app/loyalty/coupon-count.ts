import { Injectable, inject } from '@angular/core';
import { ShopperCoupons } from './shopper-coupons';
import { Session } from '../account/session';
import type { UserCoupon } from './types';
import { Api } from '../frame/api/api';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { Navigation } from '../frame/navigation';
import { quietly } from '../frame/quietly';

declare module '../frame/events' {
  interface AppEvents {
    /** How many coupons the shopper has. No code listens to this event so far. */
    numberOfCouponsRoot: number;
    numberOfCouponsChanged: number;
  }
}

/** Counts the shopper's personal coupons at the start and after a login. If one of them has a reminder, shows it. */
@Injectable({ providedIn: 'root' })
export class CouponCount {
  private readonly api = inject(Api);
  private readonly events = inject(Events);
  private readonly mDesign = inject(MDesign);
  private readonly navigation = inject(Navigation);
  private readonly session = inject(Session);
  private readonly shopperCoupons = inject(ShopperCoupons);

  constructor() {
    this.events.on('login', () => this.loadCouponsAndRemind());
    this.events.on('session.ended', () => (this.navigation.numberOfCoupons = undefined));
    this.events.on('numberOfCouponsChanged', count => (this.navigation.numberOfCoupons = count));
    void this.loadCouponsAndRemind();
  }

  private async loadCouponsAndRemind(): Promise<void> {
    const login = this.session.getUserLoginData();
    if (!login) return;
    const answer = await quietly(
      this.api.request<{ coupons?: UserCoupon[] } | UserCoupon[]>(
        { url: '/v2/retailers/:rid/branches/:bid/users/:uid/coupons', params: { extended: true, countonly: true } },
        { fireAndForgot: true },
      ),
    );
    // Drops the response if the shopper has logged out or another one has logged in.
    if (!answer || this.session.getUserLoginData()?.uid !== login.uid) return;
    const coupons = Array.isArray(answer) ? answer : (answer.coupons ?? []);
    this.navigation.numberOfCoupons = coupons.length;
    this.shopperCoupons.userCouponsById = Object.fromEntries(coupons.map(coupon => [coupon.id, coupon]));
    this.shopperCoupons.couponsWithPoints = coupons.filter(each => each.pointrequirement).map(({ id }) => id);
    this.shopperCoupons.setGlobalCouponRedemptions(coupons);
    this.events.emit('numberOfCouponsRoot', coupons.length);
    const coupon = coupons.findLast(({ showReminder }) => showReminder);
    if (!coupon) return;
    const load = () => import('./coupon-reminder/coupon-reminder').then(m => m.CouponReminder);
    await quietly(this.mDesign.dialog({ load, inputs: { coupon }, focusOnOpen: false }));
  }
}
