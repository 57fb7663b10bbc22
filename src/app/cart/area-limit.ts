import { Injectable, inject } from '@angular/core';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { CartLines } from './cart-lines';
import { isActiveProductLine, keyByLine } from './line';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import { serverLine } from './sync/server-line';
import type { CartLine, RequestLines, ServerCartLine } from './types';

const KEY = 'linesOverLimit';

/** What an area didn't take of a cart. */
interface Cut {
  cartId?: number;
  lines: Record<string, ServerCartLine>;
}

/**
 * Some areas take only so many products. The limit holds for what the shopper puts in there, and for the cart that they
 * bring along: what has to stay behind comes back in an area that takes it.
 */
@Injectable({ providedIn: 'root' })
export class AreaLimit {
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
    this.events.on('cart.lines.remove.click', ({ line }) => this.forget(line.id));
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
  }

  /** The shopper has gone to another area. */
  async follow(): Promise<void> {
    const limit = await this.limit();
    this.bringBack(limit);
    const lines = this.held.excess(limit);
    if (!lines.length) return;
    const cut = Object.fromEntries(lines.map(line => [line.id, serverLine(line)]));
    this.keep({ ...cut, ...this.cut() });
    this.takeOut(lines);
  }

  /** Without a key the cart was emptied. */
  forget(key?: string): void {
    const lines = key ? this.cut() : {};
    if (key) delete lines[key];
    this.keep(lines);
  }

  private takeOut(lines: CartLine[]): void {
    if (!lines.length) return;
    this.held.mark(lines);
    this.server.changes.note(lines);
    void this.held.calculate();
    this.events.emit('cart.lines.deliveryItemsLimit', { lines });
  }

  private bringBack(limit: number): void {
    const room = limit - this.held.all.filter(isActiveProductLine).length;
    const cut = Object.entries(this.cut()).filter(([key]) => !this.held.byKey[key]?.quantity);
    const back = cut.slice(0, Math.max(room, 0));
    if (!back.length) return;
    this.keep(Object.fromEntries(cut.slice(back.length)));
    const gone: RequestLines = {};
    const affectedLines = back.flatMap(([key, cut]) => {
      const { [key]: line } = this.held.byKey;
      if (!line) {
        gone[key] = cut;
        return [];
      }
      Object.assign(line, { quantity: cut.quantity, comments: cut.comments });
      this.held.change(line);
      return line;
    });
    this.server.changes.add(gone);
    void this.sync.save({ affectedLines });
  }

  private cut(): Cut['lines'] {
    const { cartId, lines } = tryParseJson<Cut>(onDevice.getItem(KEY), { lines: {} });
    return cartId === this.server.cartId ? lines : {};
  }

  private keep(lines: Cut['lines']): void {
    if (Object.keys(lines).length) onDevice.setItem(KEY, JSON.stringify({ cartId: this.server.cartId, lines }));
    else onDevice.removeItem(KEY);
  }
}
