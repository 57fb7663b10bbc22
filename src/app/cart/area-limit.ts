import { Injectable, inject } from '@angular/core';
import { DeliveryMode } from '../areas/delivery-mode';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { isOwnCart } from '../orders/edit/edit-note';
import { CartLines } from './cart-lines';
import { isActiveProductLine, keyByLine } from './line';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import { serverLine } from './sync/server-line';
import type { CartLine, RequestLines, ServerCartLine } from './types';

const KEY = 'linesOverLimit';

/** What an area didn't take of the shopper's own cart. */
interface Cut {
  /** None for a guest's, which goes along into their login. */
  userId?: number | null;
  lines: Record<string, ServerCartLine>;
}

/**
 * Some areas take only so many products. The limit holds for what the shopper puts in there, and for the cart that they
 * bring along: what has to stay behind comes back once they choose an area that takes it, unless they order without.
 */
@Injectable({ providedIn: 'root' })
export class AreaLimit {
  private readonly delivery = inject(DeliveryMode);
  private readonly events = inject(Events);
  private readonly held = inject(CartLines);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  /** Lines that were put in since it was last seen to how many the area takes. */
  private readonly newest: CartLine[] = [];

  constructor() {
    this.events.on('cart.lines.add', ({ lines, isSecondTime }) => {
      // What the server's cart or a placed order brings was there before.
      if (isSecondTime === undefined) void this.heed(lines);
    });
    this.events.on('cart.lines.quantityChanged', ({ lines }) => this.heedWish(lines));
    this.events.on('cart.lines.remove.click', ({ line }) => this.forget(line.id));
    // Who orders without them has heard of that.
    for (const isOrdered of ['checkout', 'cart.ordered'] as const) this.events.on(isOrdered, () => this.forget());
    this.events.on('logout', () => {
      // What a guest has taken along into the login goes with it.
      if (!this.cut.userId) this.keep({});
    });
  }

  private async limit(): Promise<number> {
    return (await this.held.locals()).deliveryItemsLimit ?? Infinity;
  }

  /** Marks those of the lines removed that are too many. */
  async heed(lines: CartLine[]): Promise<void> {
    this.newest.push(...lines);
    const limit = await this.limit();
    const newest = this.newest.splice(0);
    this.takeOut(this.held.excess(limit, newest).filter(line => newest.some(each => keyByLine(each) === line.id)));
    this.heedWish(newest);
  }

  /** What the shopper has put in again here, or as much of it as they have chosen, is what they want. */
  private heedWish(lines: CartLine[]): void {
    for (const { id, quantity } of lines) if (quantity && this.cut.lines[id]) this.forget(id);
  }

  /** The shopper has chosen another area, for which the cart is checked; `extra` lines count as newest. */
  async follow(extra?: CartLine[]): Promise<void> {
    const limit = await this.limit();
    if (this.isOwnCart) this.bringBack(limit);
    const lines = this.held.excess(limit, extra);
    const cut = Object.fromEntries(lines.map(line => [line.id, serverLine(line)]));
    if (this.isOwnCart) this.keep({ ...cut, ...this.cut.lines });
    this.takeOut(lines);
    void this.sync.save();
  }

  /** The shopper doesn't want that line any more; without a key, none of the cart. */
  forget(key?: string): void {
    this.leave(Object.fromEntries(Object.entries(this.cut.lines).filter(([each]) => key && each !== key)));
  }

  /** No more of it is wanted. What becomes of an order in edit says nothing about that. */
  private leave(lines: Cut['lines']): void {
    if (this.isOwnCart) this.keep(lines);
  }

  private takeOut(lines: CartLine[]): void {
    if (!lines.length) return;
    this.held.mark(lines);
    this.server.changes.note(lines);
    void this.held.calculate();
    this.events.emit('cart.lines.deliveryItemsLimit', { lines });
  }

  /** As much as there is room for. Of what others have put in again there is no less than before. */
  private bringBack(limit: number): void {
    // Express delivery takes only some products.
    if (this.delivery.isExpress || !this.server.changes.isRead) return;
    const { byKey, all } = this.held;
    let room = limit - all.filter(isActiveProductLine).length;
    const lines = Object.entries(this.cut.lines);
    const back = lines.filter(([key]) => byKey[key]?.quantity || room-- > 0);
    this.keep(Object.fromEntries(lines.filter(each => !back.includes(each))));
    this.putIn(back);
  }

  private putIn(back: [string, ServerCartLine][]): void {
    const gone: RequestLines = {};
    const affectedLines = back.flatMap(([key, cut]) => {
      const { [key]: line } = this.held.byKey;
      if (!line) {
        gone[key] = cut;
        return [];
      }
      Object.assign(line, { quantity: Math.max(line.quantity, cut.quantity), comments: cut.comments });
      this.held.change(line);
      return line;
    });
    this.server.changes.add(gone);
    void this.sync.save({ affectedLines });
  }

  /** The cart isn't for an order in edit, nor for what is packed in the store. */
  private get isOwnCart(): boolean {
    return !this.server.editOrderId && isOwnCart(this.server.cartId);
  }

  private get userId(): number | null | undefined {
    return this.held.latest?.userId;
  }

  /** What is another shopper's stays theirs. */
  private get cut(): Cut {
    const cut = tryParseJson<Cut>(onDevice.getItem(KEY), { lines: {} });
    return [null, undefined, this.userId].includes(cut.userId) ? cut : { lines: {} };
  }

  private keep(lines: Cut['lines']): void {
    if (Object.keys(lines).length) onDevice.setItem(KEY, JSON.stringify({ userId: this.userId, lines }));
    else if (Object.keys(this.cut.lines).length) onDevice.removeItem(KEY);
  }
}
