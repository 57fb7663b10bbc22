import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { Api } from '../frame/api/api';
import { isOutage, outageText } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { inTab } from '../frame/kept';
import type { Product } from '../product/product';
import { Cart } from './cart';
import { CART_LINE_TYPES } from './enums';
import { CartSync } from './sync/cart-sync';

/** The result for a coupon code that the shopper has entered. */
export type CouponAnswer = 'added' | 'refused';

/** Whether the code is for a single shopper, such as AB-12345678 or AB_12345678. */
export function isPersonalCode(code: string): boolean {
  const [first, second] = code.split(code.includes('-') ? '-' : '_');
  return !!first && second?.length === 8;
}

/** Finds the coupon for a code that the shopper has entered, and adds it to the cart. */
@Injectable({ providedIn: 'root' })
export class CouponCode {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly globals = inject(UIRouterGlobals);
  private readonly loginDialog = inject(LoginDialog);
  private readonly session = inject(Session);
  private readonly sync = inject(CartSync);
  private readonly urlDialogs = inject(QvDialogUrlManager);

  /**
   * Adds the coupon with this code, or shows an alert if there is none. Returns undefined if an outage or a missing
   * login has prevented the check, because the code may still be valid.
   */
  async addByCode(code: string, source: string): Promise<CouponAnswer | undefined> {
    const { cart, design, sync } = this;
    const { timesEmptied } = sync;
    try {
      if (isPersonalCode(code) && !(await this.ensureLogin(code))) return undefined;
      const product = await this.findAndAssignCoupon(code);
      if (timesEmptied !== sync.timesEmptied) return 'refused';
      const { isCouponPriceZero } = this.config.retailer!;
      const line = { product, type: CART_LINE_TYPES.COUPON, isCouponPriceZero: String(isCouponPriceZero) };
      if (cart.checkHeavyLimitBeforeAddLine(line)) return 'refused';
      await cart.addLine(line, null, { source });
      return 'added';
    } catch (failure) {
      // A TypeError usually means that a part of the app's code couldn't be loaded.
      const isUnknown = isOutage(failure) || failure instanceof TypeError || !navigator.onLine;
      await design.alert(isUnknown ? outageText() : 'Invalid coupon code');
      return isUnknown ? undefined : 'refused';
    } finally {
      if (!this.session.isReloading) inTab.removeItem('awaitedCoupon');
    }
  }

  /**
   * Asks a guest to log in, because a personal coupon belongs to a shopper. Returns whether they are logged in now. If
   * the login reloads the app, `addAwaitedCoupon` adds the coupon after the reload.
   */
  private async ensureLogin(code: string): Promise<boolean> {
    if (this.session.getUserLoginData()) return true;
    await this.urlDialogs.backClose();
    inTab.setItem('awaitedCoupon', code);
    await this.loginDialog.goToLoginDialog({ retStateParams: JSON.stringify(this.globals.params) });
    // If the retailer has its own login page, the line above doesn't wait until that is closed.
    await this.loginDialog.leadingOn;
    return !!this.session.getUserLoginData();
  }

  /**
   * Returns the coupon with this code. If the code is personal, assigns the coupon to the shopper's account. Rejects if
   * there is no coupon for this shopper.
   */
  private async findAndAssignCoupon(code: string): Promise<Product> {
    // The back end only accepts the exact capitalization, but phones capitalize words by themselves.
    for (const each of new Set([code, code.toUpperCase(), code.toLowerCase()])) {
      const coupon = isPersonalCode(each) ? await this.assignToShopper(each) : await this.searchGeneralCoupon(each);
      if (coupon) return coupon;
    }
    throw new Error('Invalid coupon code');
  }

  private async assignToShopper(uniqueCode: string): Promise<Product | undefined> {
    const url = '/v2/retailers/:rid/branches/:bid/users/:uid/coupons/connectCouponToUser';
    const request = { method: 'PATCH', url, data: { uniqueCode } };
    // If the back end refuses the code, returns undefined. `findAndAssignCoupon` then tries the code in another
    // capitalization.
    const coupons = await this.api.request<Product[]>(request, { hideError: true }).catch(failure => {
      if (isOutage(failure)) throw failure;
    });
    return Array.isArray(coupons) ? coupons[0] : undefined;
  }

  private async searchGeneralCoupon(code: string): Promise<Product | undefined> {
    const filters = { must: { term: { isCoupon: true, 'localBarcode.raw': code } } };
    const { products } = await this.api.request<{ products: Product[] }>(
      { url: '/v2/retailers/:rid/branches/:bid/products', params: { from: 0, size: 1, filters } },
      { fireAndForgot: true },
    );
    const [coupon] = products;
    const isValid =
      coupon?.isCoupon &&
      coupon.branch?.isActive &&
      coupon.branch.specials?.length &&
      [coupon.localBarcode, coupon.barcode].includes(code) &&
      !coupon.isGeneralCouponBlocked;
    return isValid ? coupon : undefined;
  }
}
