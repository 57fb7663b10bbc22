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
import { toServerLine } from './sync/server-line';
import type { CartLine, RequestLines, ServerCartLine } from './types';

const KEY = 'linesOverLimit';

/**
 * The product lines that were removed from the shopper's own cart, because a newly chosen area accepts fewer. They are
 * stored on the device, and restored in a later area that accepts them.
 */
interface Cut {
  /** Not set if a guest's lines were removed. Those are restored even if the guest has logged in since. */
  userId?: number | null;
  lines: Record<string, ServerCartLine>;
}

/**
 * Some areas accept only a limited number of product lines. If the cart has too many, marks the excess ones as removed.
 * If it has too many because the shopper has chosen another area, also stores the removed lines, to restore them in a
 * later area (see `Cut`).
 */
@Injectable({ providedIn: 'root' })
export class AreaLimit {
  private readonly delivery = inject(DeliveryMode);
  private readonly events = inject(Events);
  private readonly held = inject(CartLines);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  /** Lines that were added since the limit was last checked. */
  private readonly newest: CartLine[] = [];

  constructor() {
    this.events.on('cart.lines.add', ({ lines, isNew }) => {
      if (isNew) void this.removeExcess(lines);
    });
    this.events.on('cart.lines.quantityChanged', ({ lines }) => this.forgetAddedAgain(lines));
    this.events.on('cart.lines.remove.click', ({ line }) => this.forgetRemoved(line.id));
    // Once the shopper has ordered without the stored lines, these aren't restored any more.
    for (const isOrdered of ['checkout', 'cart.ordered'] as const)
      this.events.on(isOrdered, () => this.forgetRemoved());
    this.events.on('logout', () => {
      // Deletes the stored lines if they are from the time when this shopper was still a guest. Otherwise, they would
      // be restored for the next shopper on this device.
      if (!this.storedCut.userId) this.storeCut({});
    });
  }

  private async getLimit(): Promise<number> {
    // The choice of an area and the checkout take 0 for "no limit", too.
    return (await this.held.loadLocals()).deliveryItemsLimit || Infinity;
  }

  /** Call this when lines are added. Marks those of them as removed that exceed the area's limit. */
  async removeExcess(lines: CartLine[]): Promise<void> {
    this.newest.push(...lines);
    const limit = await this.getLimit();
    const newest = this.newest.splice(0);
    this.markRemoved(
      this.held.linesOverLimit(limit, newest).filter(line => newest.some(each => keyByLine(each) === line.id)),
    );
    this.forgetAddedAgain(newest);
  }

  /**
   * Deletes those lines from `storedCut` that the shopper has added again, so that a later area doesn't restore their
   * old quantities.
   */
  private forgetAddedAgain(lines: CartLine[]): void {
    for (const { id, quantity } of lines) if (quantity && this.storedCut.lines[id]) this.forgetRemoved(id);
  }

  /**
   * Call this when the shopper has chosen another area. Restores lines that an earlier area didn't accept, if there is
   * room for them. If the cart has more product lines than the new area accepts, marks the excess ones as removed.
   * Takes those in `extra` first.
   */
  async applyToNewArea(extra?: CartLine[]): Promise<void> {
    const limit = await this.getLimit();
    if (this.isOwnCart) this.restoreRemoved(limit);
    const lines = this.held.linesOverLimit(limit, extra);
    const cut = Object.fromEntries(lines.map(line => [line.id, toServerLine(line)]));
    if (this.isOwnCart) this.storeCut({ ...cut, ...this.storedCut.lines });
    this.markRemoved(lines);
    void this.sync.save();
  }

  /**
   * Deletes the stored line with this key, so that it isn't restored. Without a key, deletes all stored lines. Does
   * nothing while another cart is in use, because the stored lines are from the shopper's own cart.
   */
  forgetRemoved(key?: string): void {
    if (!this.isOwnCart) return;
    this.storeCut(Object.fromEntries(Object.entries(this.storedCut.lines).filter(([each]) => key && each !== key)));
  }

  private markRemoved(lines: CartLine[]): void {
    if (!lines.length) return;
    this.held.markRemoved(lines);
    this.server.changes.markChanged(lines);
    void this.held.recalculateTotals();
    this.events.emit('cart.lines.deliveryItemsLimit', { lines });
  }

  /**
   * Restores as many stored lines as the area accepts. If another device has added one of these products again, the
   * larger quantity counts.
   */
  private restoreRemoved(limit: number): void {
    // Express delivery accepts only some products, so nothing is restored there.
    if (this.delivery.isExpress || !this.server.changes.isRead) return;
    const { byKey, all } = this.held;
    let room = limit - all.filter(isActiveProductLine).length;
    const lines = Object.entries(this.storedCut.lines);
    const back = lines.filter(([key]) => byKey[key]?.quantity || room-- > 0);
    this.storeCut(Object.fromEntries(lines.filter(each => !back.includes(each))));
    this.restoreCutLines(back);
  }

  private restoreCutLines(back: [string, ServerCartLine][]): void {
    const gone: RequestLines = {};
    const affectedLines = back.flatMap(([key, cut]) => {
      const { [key]: line } = this.held.byKey;
      if (!line) {
        gone[key] = cut;
        return [];
      }
      Object.assign(line, { quantity: Math.max(line.quantity, cut.quantity), comments: cut.comments });
      this.held.applyQuantity(line);
      return line;
    });
    this.server.changes.addQuantities(gone);
    void this.sync.save({ affectedLines });
  }

  /**
   * Whether this is the shopper's own cart, and not one for an order being edited or for Pick & Go (shopping in a
   * branch).
   */
  private get isOwnCart(): boolean {
    return !this.server.editOrderId && isOwnCart(this.server.cartId);
  }

  private get userId(): number | null | undefined {
    return this.held.latest?.userId;
  }

  /**
   * The lines that an earlier area didn't accept, as they are stored on the device. Empty if they belong to another
   * shopper.
   */
  private get storedCut(): Cut {
    const cut = tryParseJson<Cut>(onDevice.getItem(KEY), { lines: {} });
    return [null, undefined, this.userId].includes(cut.userId) ? cut : { lines: {} };
  }

  private storeCut(lines: Cut['lines']): void {
    if (Object.keys(lines).length) onDevice.setItem(KEY, JSON.stringify({ userId: this.userId, lines }));
    else if (Object.keys(this.storedCut.lines).length) onDevice.removeItem(KEY);
  }
}
