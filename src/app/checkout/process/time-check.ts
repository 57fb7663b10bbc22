import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import type { IrrelevantSalesDialog, Unavailable } from '../../cart/dialogs/irrelevant-sales/irrelevant-sales';
import { IrrelevantSales, checkIsCalculateCheckoutTime, deliveryDate, endedGifts } from '../../cart/irrelevant-sales';
import { isIrrelevantSale } from '../../cart/line';
import type { Gift } from '../../cart/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import type { UserCoupon } from '../../loyalty/types';
import { isSellOnDate } from '../../cart/stock';
import type { TimesDetails } from '../types';

/** Prices the cart for the time at which it is to come, and shows what won't hold then. */
@Injectable({ providedIn: 'root' })
export class TimeCheck {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly sales = inject(IrrelevantSales);

  /** Answers false when the shopper would rather have another time. */
  async check({ deliveryDay, deliveryTime }: TimesDetails): Promise<boolean> {
    const { cart } = this;
    const date = deliveryDay?.date;
    const day = new Date(date ?? Date.now());
    const unsold = () => cart.getLines().filter(line => !isSellOnDate(line, day, day.getUTCDay()));
    // Nothing depends on the time, or the promotions are granted when the order is charged.
    const isFixed = !date || !deliveryTime?.to || checkIsCalculateCheckoutTime();
    if (isFixed) await this.end();
    if (isFixed && !unsold().length) return true;
    if (!isFixed) {
      const { type, typeId = type, daysRange, to } = deliveryTime;
      cart.setTimeTravel({ date: deliveryDate({ typeId, daysRange, newFrom: date, newTo: to })!, override: false });
      await cart.save();
    }

    const find = async (): Promise<Unavailable> => {
      const lines = unsold();
      const { specials, gifts } = endedGifts(
        isFixed ? [] : cart.getLines().filter(line => isIrrelevantSale(line)),
        day,
      );
      const total = isFixed ? 'finalPriceForView' : 'finalPriceForViewPotential';
      const known = (await this.sales.coupons(gifts, true).catch(() => [])) as (UserCoupon | Gift)[];
      // Of what isn't a coupon there is nothing to show.
      const coupons = known.filter(each => 'id' in each);
      const potentialCartTotal = lines.reduce((sum, line) => sum - line[total], cart.total[total]);
      return { lines, specials, coupons, potentialCartTotal };
    };
    const unavailable = await find();
    const { finalPriceForView, finalPriceForViewPotential } = cart.total;
    const { lines, specials, coupons } = unavailable;
    const isNamed = !!(lines.length || specials!.length || coupons!.length);
    const isDearer = !isFixed && finalPriceForView !== finalPriceForViewPotential;
    const isNewDesign = this.config.retailer!.settings.isNewPromotionDesignEnabled;
    if (!(lines.length || isDearer) || (isNewDesign && !isNamed)) return true;

    const off = this.events.on('cart.lines.remove', () => void find().then(now => Object.assign(unavailable, now)));
    const isWanted = await this.ask(unavailable);
    off();
    if (!isWanted) return false;
    if (!isFixed) cart.setTimeTravel({ override: true });
    const removed = unsold();
    await (removed.length ? cart.removeLines(removed) : isFixed || cart.save());
    return true;
  }

  /** The cart is priced for today again. */
  async end(): Promise<void> {
    if (!this.cart.timeTravel) return;
    this.cart.setTimeTravel(null);
    await this.cart.save();
  }

  private ask(unavailable: Unavailable): Promise<boolean> {
    const load = () =>
      import('../../cart/dialogs/irrelevant-sales/irrelevant-sales').then(m => m.IrrelevantSalesDialog);
    const inputs = { unavailable, displayChoosenDateButton: true };
    return this.design
      .dialog<IrrelevantSalesDialog, false | undefined>({ load, inputs, clickOutsideToClose: false })
      .then(
        answer => answer !== false,
        () => false,
      );
  }
}
