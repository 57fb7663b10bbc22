import { Injectable, inject } from '@angular/core';
import { DELIVERY_TIMES_TYPES, DeliveryTimesType } from '../areas/enums';
import type { Special } from '../product/special';
import { isSellOnDate, markStock } from './stock';
import { Api } from '../frame/api/api';
import { Events } from '../frame/events';
import { display } from '../frame/filters/display';
import { Cart } from './cart';
import { CHARGE_SPECIALS_CALCULATION_TIME, CartLineType } from './enums';
import { isFee, isIrrelevantSale } from './line';
import { waitUntilSaved } from './sync/settled';
import type { CartLine, Gift } from './types';

/** When an order is to be delivered. */
export interface DeliveryTime {
  typeId?: DeliveryTimesType;
  newFrom?: string | Date | null;
  newTo?: string | Date | null;
  daysRange?: number | null;
}

/** What won't be available or valid any more at a delivery time. */
export interface IrrelevantSalesResult {
  lineTypes: Partial<Record<CartLineType, true>>;
  expiredInfo: {
    outOfStock: CartLine[];
    sellDates: CartLine[];
    /** Specials that won't be valid any more. */
    special: (Special | CartLine)[];
    /**
     * Coupons that won't be valid any more. If the back end doesn't return them, the discounts that they have granted
     * (`Gift`) are listed instead.
     */
    coupon: unknown[];
  };
  irrelevantSalesLines: CartLine[];
  skipDialogSpecial: boolean;
  outOfStockLines: CartLine[];
}

const DAY = 24 * 60 * 60 * 1000;

/** Whether the time of the checkout decides which promotions are valid, and not the time of the delivery. */
export function checkIsCalculateCheckoutTime(): boolean {
  const { CHECKOUT_POS, CHECKOUT_QV } = CHARGE_SPECIALS_CALCULATION_TIME;
  const time = display.retailer?.settings?.specialsCalculationTime;
  return time === CHECKOUT_POS || time === CHECKOUT_QV;
}

/**
 * Returns the latest time of the delivery. Like the times of slots, it is a local time, written as UTC. If a slot ends at
 * midnight, returns the minute before, because the specials of the day on which it begins count.
 */
export function deliveryDate({ typeId, daysRange, newFrom, newTo }: DeliveryTime): Date | undefined {
  if (typeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS) {
    return new Date(Date.now() + (daysRange ?? 0) * DAY - new Date().getTimezoneOffset() * 60_000);
  }
  if (!newFrom || !newTo) return undefined;
  return new Date(startOfUtcDay(newFrom).getTime() + (new Date(newTo).getTime() % DAY || DAY - 60_000));
}

const startOfUtcDay = (date: string | Date): Date => new Date(Math.floor(new Date(date).getTime() / DAY) * DAY);

@Injectable({ providedIn: 'root' })
export class IrrelevantSales {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);

  /**
   * Returns what won't be available or valid any more at the delivery time, or null if there is nothing to tell the
   * shopper. May change the date for which the back end prices the cart, and doesn't change it back.
   */
  async repriceAndFindUnavailable(
    time: DeliveryTime,
    order: { id?: number; timePlaced?: string },
  ): Promise<IrrelevantSalesResult | null> {
    const { cart } = this;
    const atCheckout = checkIsCalculateCheckoutTime();
    const { giftsForView, clubsGiftsForView } = cart.total;
    const skip = atCheckout || !(cart.timeTravel || giftsForView || clubsGiftsForView);
    const end = deliveryDate(time);
    const date = skip ? order.timePlaced : end;
    if (date) {
      cart.setTimeTravel({ date, override: false });
      await waitUntilSaved(cart, this.events, cart.save());
    }

    const day = startOfUtcDay(time.newFrom ?? end ?? new Date());
    const isSold = (line: CartLine) => isSellOnDate(line, day, day.getUTCDay());
    const all = cart.getLines();
    const lines = all.filter(line => isIrrelevantSale(line, skip) || !isSold(line));
    markStock(all);
    const outOfStock = all.filter(line => line.isProductOutOfStock || line.isCouponActive === false);
    const sellDates = lines.filter(line => !isSold(line));
    const ended = endedGifts(lines, day);
    const dearer = atCheckout ? lines.filter(line => isIrrelevantSale(line, true)) : [];

    const [special, coupon] = await Promise.all([
      atCheckout ? this.requestOrderSpecials([...dearer, ...ended.specials], order.id) : ended.specials,
      this.requestCoupons(ended.gifts),
    ]);
    const isNewDesign = display.retailer?.settings?.isNewPromotionDesignEnabled;
    const isPointless = isNewDesign && !coupon.length && !special.length && !sellDates.length;
    if (!outOfStock.length && (!lines.length || isPointless)) return null;
    return {
      lineTypes: Object.fromEntries(lines.map(({ type }) => [type, true])),
      expiredInfo: { outOfStock, sellDates, special, coupon },
      irrelevantSalesLines: lines,
      skipDialogSpecial: skip,
      outOfStockLines: outOfStock,
    };
  }

  /** Requests the specials that a placed order has on these products. Returns none if there is no placed order. */
  private async requestOrderSpecials(items: (CartLine | Special)[], orderId?: number): Promise<Special[]> {
    if (!items.length || !orderId) return [];
    const ids = items.flatMap(item => ('product' in item ? item.product.id : []));
    const url = `/v2/retailers/:rid/branches/:bid/orders/${orderId}/specials`;
    const answer = await this.api.request<{ special: Special }[] | null>({
      url,
      params: { productIds: ids.join(',') },
    });
    return (answer || []).map(({ special }) => special);
  }

  /**
   * Returns the shopper's coupons that granted these gifts, or the gifts themselves if the back end returns nothing.
   */
  async requestCoupons(gifts: Gift[], countonly = false): Promise<unknown[]> {
    if (!gifts.length) return [];
    const ids = gifts.map(({ promotion }) => promotion.id).join(',');
    const url = `/v2/retailers/:rid/branches/:bid/users/:uid/coupons/${ids}`;
    return (await this.api.request<unknown[] | null>({ url, params: { extended: true, countonly } })) || gifts;
  }
}

/**
 * Estimates what the cart will cost on the date in `Cart.timeTravel`, without the lines in `missing`. Starts from
 * today's total, because the one for that date (`finalPriceForViewPotential`) lacks surcharges and employee savings.
 */
export function estimateTotalThen({ total, getLines }: Pick<Cart, 'total' | 'getLines'>, missing: CartLine[]): number {
  const lines = getLines().filter(line => !isFee(line) && !line.isProductOutOfStock);
  return lines.reduce(
    (sum, line) => sum - line.finalPriceForView + (missing.includes(line) ? 0 : priceThen(line)),
    total.finalPriceForView,
  );
}

function priceThen({ priced, ...line }: CartLine): number {
  const { finalPriceWithoutTax: now } = priced;
  return now ? (line.finalPriceForView / now) * line.finalPriceWithoutTaxPotential : line.finalPriceForViewPotential;
}

/**
 * Returns the promotions of these lines that will have ended by `day`, without duplicates. Those that aren't specials
 * of the line's product are returned as `gifts`.
 */
export function endedGifts(lines: CartLine[], day: Date): { specials: Special[]; gifts: Gift[] } {
  const specials: Special[] = [];
  const gifts: Gift[] = [];
  const seen = new Set<number | undefined>();
  for (const { product, gifts: granted } of lines) {
    const known = product.branch?.specials;
    if (!known) continue;
    for (const gift of granted) {
      const { id, endDate } = gift.promotion;
      if (!endDate || new Date(endDate) > day || seen.has(id)) continue;
      seen.add(id);
      const special = known.find(each => each.id === id);
      if (special) specials.push({ ...special, frontendImageUrl: product.image?.url });
      else gifts.push(gift);
    }
  }
  return { specials, gifts };
}
