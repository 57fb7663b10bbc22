import { Injectable, inject } from '@angular/core';
import { TransitionService } from '@uirouter/angular';
import { CART_LINE_TYPES } from '../../cart/enums';
import { Cart } from '../../cart/cart';
import type { CartLine } from '../../cart/types';
import type { PlacedOrder } from '../../checkout/submission/types';
import { Config } from '../../frame/config/config';
import { ANALYTICS_CURRENCY } from '../../frame/enums';
import { Events } from '../../frame/events';
import { name } from '../../frame/filters/name';
import { declareHook } from '../../frame/hook';
import { withoutSecrets } from '../../frame/routing/without-secrets';
import type { OrderLine } from '../../orders/types';
import { isUnitsWeighable } from '../../product/sale-unit';
import type { Product } from '../../product/product';

declare module '../../frame/events' {
  interface AppEvents {
    'qvAnalytics.event': { category?: string; action?: string; label?: string };
  }
}

declare global {
  /**
   * The function of an analytics tag that the page may contain. The tag sends its reports through trackers, which the
   * page itself has to create.
   */
  var ga: ((command: string, ...details: unknown[]) => void) | undefined;
}

export interface PageTagLocals {
  /**
   * If this is set, the default tracker of the page's analytics tag gets all reports, too, and not only the tracker
   * that has a name.
   */
  googleAnalyticsId?: string;
  currencySymbol?: string;
  userId?: number | string | null;
}

export const GET_PAGE_TAG_LOCALS = declareHook<() => PageTagLocals>('getLocals of qvAnalyticsProvider');

const BATCH = 20;
const LONGEST = 150;

/**
 * Reports screens, changes of the cart, orders and script errors to the page's analytics tag (`ga`). The app doesn't
 * use this service. To use it, provide `GET_PAGE_TAG_LOCALS` with `provideHook`, and call `init`.
 */
@Injectable({ providedIn: 'root' })
export class QvAnalytics {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly getLocals = inject(GET_PAGE_TAG_LOCALS);
  private readonly transitions = inject(TransitionService);
  private tracker = 'frontend';
  private hasDefault = false;

  init(companyName?: string): void {
    if (!globalThis.ga) return;
    // eslint-disable-next-line no-console
    console.info('Google analytics service has been successfully initialized');
    if (companyName) this.tracker = companyName;
    const { googleAnalyticsId, currencySymbol = '' } = this.getLocals();
    this.hasDefault = !!googleAnalyticsId;
    this.sendToTrackers('require', 'ec');
    this.sendToTrackers('require', 'displayfeatures');
    this.sendToTrackers('set', '&cu', ANALYTICS_CURRENCY[currencySymbol] ?? 'USD');
    this.sendUserId();

    const { events } = this;
    let before = '';
    this.transitions.onSuccess({}, () => {
      const page = withoutSecrets(location.pathname + location.search);
      if (page !== before) this.sendToTrackers('send', 'pageview', page);
      before = page;
    });
    events.on('login', () => this.sendUserId());
    events.on('checkout', order => this.reportOrder(order));
    events.on('qvAnalytics.event', ({ category, action, label }) => {
      if (!category || !action) {
        throw new Error('qvAnalytics.event emitted but there is no category or action on the event');
      }
      this.sendToTrackers('send', 'event', category, action, label);
    });
    // Changes before the first synchronisation aren't reported, because they may only restore products that were
    // already in the cart.
    void events.next('cart.update.complete').then(() => {
      events.on('cart.lines.add', ({ lines }) => this.reportChange(lines, 'add', 'Add To Cart'));
      events.on('cart.lines.remove', ({ lines }) => this.reportChange(lines, 'remove', 'Remove From Cart'));
    });
    addEventListener('error', ({ filename, lineno, colno, message }) => {
      const exDescription = `${filename}:${lineno}:${colno} ${message}`.slice(0, LONGEST);
      this.sendToTrackers('send', 'exception', { exDescription, exFatal: true });
    });
  }

  private sendToTrackers(command: string, ...details: unknown[]): void {
    if (this.hasDefault) globalThis.ga!(command, ...details);
    globalThis.ga!(`${this.tracker}.${command}`, ...details);
  }

  private sendUserId(): void {
    const { userId } = this.getLocals();
    if (!userId) return;
    this.sendToTrackers('set', '&uid', userId);
    this.sendToTrackers('set', 'dimension1', userId);
  }

  private reportChange(lines: CartLine[], action: string, label: string): void {
    for (const line of lines) this.sendToTrackers('ec:addProduct', cartLineFields(line));
    this.sendToTrackers('ec:setAction', action);
    this.sendToTrackers('send', 'event', 'UX', 'Click', label);
  }

  private reportOrder({ id, lines }: PlacedOrder & { lines?: OrderLine[] }): void {
    const { total } = this.cart;
    const products = lines ? lines.map(orderLineFields) : this.cart.getLines().map(cartLineFields);
    const { tax, shipping } = lines
      ? taxAndShipping(lines)
      : { tax: total.tax + total.deliveryCost.tax, shipping: total.deliveryCost.finalPriceWithTax };
    const isFinal = this.config.retailer?.settings.preventUpdatingAnalyticsAfterCollection;
    const report = (details: object, label: string) => {
      this.sendToTrackers('ec:setAction', isFinal ? 'purchase' : 'checkout', details);
      this.sendToTrackers('send', 'event', 'Checkout', ...(isFinal ? ['Purchase', label] : ['checkout']));
    };
    for (let start = 0; start < products.length; start += BATCH) {
      for (const product of products.slice(start, start + BATCH)) this.sendToTrackers('ec:addProduct', product);
      report({ id }, 'items batch');
    }
    report({ id, tax, shipping }, 'transaction details');
  }
}

const productFields = (product?: Product) => ({
  id: product?.id,
  name: name(product?.names, 'long'),
  category: name(product?.family?.categories?.[0]?.names) || null,
  brand: name(product?.brand?.names),
});

function cartLineFields({ product, quantity, soldBy, finalPriceWithTax }: CartLine) {
  const units = quantity * (isUnitsWeighable(product) && soldBy !== 'Weight' ? product.weight! : 1);
  const price = finalPriceWithTax / units || product.branch?.regularPrice || 0;
  return { ...productFields(product), price, quantity: Math.ceil(units) };
}

function orderLineFields({ product, quantity = 0, totalPrice, regularPrice }: OrderLine) {
  return { ...productFields(product), price: totalPrice ? totalPrice / quantity : regularPrice, quantity };
}

function taxAndShipping(lines: OrderLine[]): { tax: number; shipping: number } {
  const sums = { tax: 0, shipping: 0 };
  for (const { type, quantity = 0, totalPrice, regularPrice = 0, taxAmount = 0 } of lines) {
    const amount = totalPrice || regularPrice * quantity;
    sums.tax += amount - amount / (1 + taxAmount);
    if (type === CART_LINE_TYPES.DELIVERY) sums.shipping += amount;
  }
  return sums;
}
