import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { IrrelevantSalesDialog, Unavailable } from '../../cart/dialogs/irrelevant-sales/irrelevant-sales';
import {
  IrrelevantSales,
  checkIsCalculateCheckoutTime,
  deliveryDate,
  endedGifts,
  estimateTotalThen,
} from '../../cart/irrelevant-sales';
import { isIrrelevantSale } from '../../cart/line';
import { cartQuantities } from '../../cart/ordered-cart';
import { waitUntilSaved } from '../../cart/sync/settled';
import type { CartLine, Gift } from '../../cart/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { roundCurrency } from '../../frame/filters/currency';
import type { UserCoupon } from '../../loyalty/types';
import { isSellOnDate } from '../../cart/stock';
import { ExpressFit } from '../times/express-fit';
import type { TimesDetails } from '../types';

/**
 * Checks the cart for the chosen delivery time: requests the prices for that time from the back end, and tells the
 * shopper if products will be missing, and usually also if only the price will change.
 */
@Injectable()
export class TimeCheck {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly fit = inject(ExpressFit);
  private readonly sales = inject(IrrelevantSales);
  /**
   * Counts the checks and the calls of `cancelCheckAndReprice`, so that a check knows whether it is still the latest.
   */
  private choices = 0;
  /** The quantities in the cart at the end of the last check, as JSON text. */
  private checked?: string;

  /** Whether the quantities in the cart have changed since the last check, perhaps on another device. */
  get isOutdated(): boolean {
    return this.checked !== undefined && this.checked !== this.quantitiesText;
  }

  /** Returns false if the shopper needs or wants another time. Rejects if the back end can't price the cart. */
  async check(times: TimesDetails): Promise<boolean> {
    const isRight = await this.fitCartToTimes(times);
    this.checked = this.quantitiesText;
    return isRight;
  }

  private get quantitiesText(): string {
    return JSON.stringify(cartQuantities(this.cart));
  }

  private async fitCartToTimes(times: TimesDetails): Promise<boolean> {
    const { cart, design } = this;
    const choice = ++this.choices;
    // The shopper may have added products since they chose an express slot, so that the cart doesn't fit it any more.
    const misfit = this.fit.findProblem(times.deliveryTime);
    if (misfit) {
      await design.alert(misfit);
      return false;
    }
    const day = new Date(times.deliveryDay?.date ?? Date.now());
    const isPricedForThen = await this.priceCartFor(times);
    if (!isPricedForThen && !this.unsoldLines(day).length) return true;

    const findMissing = () => this.findMissing(day, isPricedForThen);
    const missing = await findMissing();
    if (choice !== this.choices || !this.needsDialog(missing)) return true;
    if (!(await this.askToContinue(missing, findMissing))) return false;
    if (isPricedForThen) cart.setTimeTravel({ override: true });
    const removed = this.unsoldLines(day);
    if (removed.length) await this.waitForSave(cart.removeLines(removed));
    else if (isPricedForThen) await this.waitForSave(cart.save());
    return true;
  }

  /**
   * Requests the prices that the cart will have at the end of the slot, and returns true. If the slot has no end, or
   * the retailer's promotions don't depend on the delivery time, uses today's prices and returns false.
   */
  private async priceCartFor({ deliveryDay, deliveryTime }: TimesDetails): Promise<boolean> {
    const date = deliveryDay?.date;
    if (!date || !deliveryTime?.to || checkIsCalculateCheckoutTime()) {
      await this.priceForToday();
      return false;
    }
    const { type, typeId = type, daysRange, to } = deliveryTime;
    this.cart.setTimeTravel({ date: deliveryDate({ typeId, daysRange, newFrom: date, newTo: to })!, override: false });
    await this.waitForSave(this.cart.save());
    return true;
  }

  /** Returns the lines with products that aren't sold on that day. */
  private unsoldLines(day: Date): CartLine[] {
    return this.cart.getLines().filter(line => !isSellOnDate(line, day, day.getUTCDay()));
  }

  /** Returns what won't be available on that day, and the total of the cart without the missing products. */
  private async findMissing(day: Date, isPricedForThen: boolean): Promise<Unavailable> {
    const { cart } = this;
    const lines = this.unsoldLines(day);
    const changed = isPricedForThen ? cart.getLines().filter(line => isIrrelevantSale(line)) : [];
    const { specials, gifts } = endedGifts(changed, day);
    const known = (await this.sales.requestCoupons(gifts, true).catch(() => [])) as (UserCoupon | Gift)[];
    // Leaves out gifts for which the back end knows no coupon, because there is nothing to show.
    const coupons = known.filter(each => 'id' in each);
    const potentialCartTotal = isPricedForThen
      ? estimateTotalThen(cart, lines)
      : lines.reduce((sum, line) => sum - line.finalPriceForView, cart.total.finalPriceForView);
    return { lines, specials, coupons, potentialCartTotal };
  }

  private needsDialog({ lines, specials, coupons, potentialCartTotal }: Unavailable): boolean {
    const isNamed = !!(lines.length || specials!.length || coupons!.length);
    const isChanged = roundCurrency(potentialCartTotal) !== roundCurrency(this.cart.total.finalPriceForView);
    const isNewDesign = this.config.retailer!.settings.isNewPromotionDesignEnabled;
    return (lines.length > 0 || isChanged) && (isNamed || !isNewDesign);
  }

  /**
   * Switches the cart back from the prices at the delivery time to today's prices. If a check is in progress, it won't
   * open its dialog any more.
   */
  cancelCheckAndReprice(): Promise<void> {
    this.choices++;
    return this.priceForToday();
  }

  private async priceForToday(): Promise<void> {
    if (!this.cart.timeTravel) return;
    this.cart.setTimeTravel(null);
    await this.waitForSave(this.cart.save());
  }

  private waitForSave(saving: Promise<unknown>): Promise<void> {
    return waitUntilSaved(this.cart, this.events, saving);
  }

  /**
   * Shows what won't be available at the chosen time, and asks the shopper whether to continue. If the cart changes
   * while the dialog is open, updates the dialog.
   */
  private async askToContinue(unavailable: Unavailable, findMissing: () => Promise<Unavailable>): Promise<boolean> {
    const load = () =>
      import('../../cart/dialogs/irrelevant-sales/irrelevant-sales').then(m => m.IrrelevantSalesDialog);
    const inputs = { unavailable, displayChoosenDateButton: true };
    const refresh = async () => Object.assign(unavailable, await findMissing());
    const offs = (['cart.lines.remove', 'cart.update.complete'] as const).map(event =>
      this.events.on(event, () => void refresh()),
    );
    const options = { load, inputs, clickOutsideToClose: false };
    const answer = await this.design.dialog<IrrelevantSalesDialog, false | undefined>(options).catch(() => false);
    for (const off of offs) off();
    return answer !== false;
  }
}
