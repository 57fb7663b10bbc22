import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { DeliveryMode } from '../areas/delivery-mode';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { isOwnCart } from '../orders/edit/edit-note';
import { productName } from '../product/filters';
import { CartLines } from './cart-lines';
import { isActiveProductLine, keyByLine } from './line';
import { isPaying } from './paying';
import { CartExchange } from './sync/cart-exchange';
import { CartSync } from './sync/cart-sync';
import { additionsBeyond, serverLine } from './sync/server-line';
import type { CartLine, RequestLines, ServerCartLine } from './types';

const KEY = 'linesOverLimit';
/** By then other tabs have heard what left the cart. */
const HEARD_AFTER = 10_000;

/** What an area didn't take of the shopper's own cart. */
interface Cut {
  /** None for a guest's, which goes along into their login. */
  userId?: number | null;
  /** Where it was last seen to what can come back: not again there, or it would take each place that becomes free. */
  cartId?: number;
  areaId?: number;
  cutAt?: number;
  lines: Record<string, ServerCartLine>;
}

/**
 * Some areas take only so many products. The limit holds for what the shopper puts in there, and for the cart that they
 * bring along: what has to stay behind comes back in an area that takes it, be it into the next cart.
 */
@Injectable({ providedIn: 'root' })
export class AreaLimit {
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly events = inject(Events);
  private readonly held = inject(CartLines);
  private readonly server = inject(CartExchange);
  private readonly sync = inject(CartSync);
  /** The cart has become an order. Settles when the shopper has heard of that. */
  private ordered?: Promise<unknown>;
  /** Lines that were put in since it was last seen to how many the area takes. */
  private readonly newest: CartLine[] = [];

  constructor() {
    this.events.on('cart.lines.add', ({ lines, isSecondTime }) => {
      // What the server's cart or a placed order brings was there before.
      if (isSecondTime === undefined) void this.heed(lines);
    });
    this.events.on('cart.lines.quantityChanged', ({ lines }) => this.heedWish(lines));
    this.events.on('cart.lines.remove.click', ({ line }) => this.forget(line.id));
    // Another device had ordered it before it was cut here.
    this.events.on('cart.ordered', ({ cartId, quantities }) => {
      if (cartId === this.cut.cartId) this.ordered = Promise.resolve();
      this.leave(additionsBeyond(quantities, this.cut.lines));
    });
    this.events.on('order.telling', told => (this.ordered = told));
    this.events.on('logout', () => {
      // What a guest has taken along into the login goes with it.
      if (!this.cut.userId) this.keep({}, {});
    });
    this.events.on('cart.update.complete', () => {
      // What is being ordered stays as it is, though its time may be in another area.
      const isBeingOrdered = isPaying(this.destination) && this.cut.cartId === this.server.cartId;
      if (!isBeingOrdered) void quietly(this.bringBack());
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

  /** The shopper has gone to another area; `extra` lines count as newest. */
  async follow(extra?: CartLine[]): Promise<void> {
    await this.bringBack();
    const lines = this.held.excess(await this.limit(), extra);
    if (!lines.length) return;
    const cut = Object.fromEntries(lines.map(line => [line.id, serverLine(line)]));
    if (this.isOwnCart) this.keep({ ...this.here, cutAt: Date.now() }, { ...cut, ...this.cut.lines });
    this.takeOut(lines);
  }

  /** The shopper doesn't want that line any more; without a key, none of the cart. */
  forget(key?: string): void {
    this.leave(Object.fromEntries(Object.entries(this.cut.lines).filter(([each]) => key && each !== key)));
  }

  /** No more of it is wanted. What becomes of an order in edit says nothing about that. */
  private leave(lines: Cut['lines']): void {
    if (this.isOwnCart) this.keep(this.cut, lines);
  }

  private takeOut(lines: CartLine[]): void {
    if (!lines.length) return;
    this.held.mark(lines);
    this.server.changes.note(lines);
    void this.held.calculate();
    this.events.emit('cart.lines.deliveryItemsLimit', { lines });
  }

  /** As much as there is room for. Of what others have put in again there is no less than before. */
  private async bringBack(): Promise<void> {
    const { chosen, held, server } = this;
    const { branchAreaId: areaId } = chosen;
    if (!onDevice.getItem(KEY)) return;
    const limit = await this.limit();
    const { cut } = this;
    // Express delivery takes only some products.
    const isElsewhere = !areaId || areaId !== chosen.branchAreaId || chosen.isVisiting || this.delivery.isExpress;
    if (isElsewhere || !this.isOwnCart || !server.changes.isRead) return;
    const lines = Object.entries(cut.lines);
    const isHere = ([key]: [string, unknown]) => !!held.byKey[key]?.quantity;
    const isSeenTo = cut.cartId === server.cartId && cut.areaId === areaId;
    // Another tab may have cut just now what is still here.
    const isUnheard = Date.now() < (cut.cutAt ?? 0) + HEARD_AFTER && lines.some(isHere);
    const isToWait = isSeenTo || isUnheard;
    let room = limit - held.all.filter(isActiveProductLine).length;
    const back = isToWait ? [] : lines.filter(each => isHere(each) || room-- > 0);
    const left = lines.filter(each => !back.includes(each));
    this.keep({ ...cut, ...(isToWait ? { userId: this.here.userId } : this.here) }, Object.fromEntries(left));
    if (!back.length) return;
    const saved = this.putIn(back);
    if (cut.cartId !== server.cartId && this.ordered) void this.tell(back, Promise.all([this.ordered, saved]));
  }

  /** Whoever finds them in the next cart would wonder whether they were ordered. */
  private async tell(back: [string, unknown][], isTime: Promise<unknown>): Promise<void> {
    this.ordered = undefined;
    await quietly(isTime);
    const load = () => import('./dialogs/lines-alert').then(m => m.LinesAlert);
    const heading = 'We are not able to add the following products to your current order';
    const lines = back.flatMap(([key]) => this.held.byKey[key] ?? []).map(({ product }) => productName(product));
    if (lines.length) quietly(this.design.dialog({ load, inputs: { heading, lines } }));
  }

  private putIn(back: [string, ServerCartLine][]): Promise<unknown> {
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
    return this.sync.save({ affectedLines });
  }

  /** The cart isn't for an order in edit, nor for what is packed in the store. */
  private get isOwnCart(): boolean {
    return !this.server.editOrderId && isOwnCart(this.server.cartId);
  }

  private get here(): Omit<Cut, 'lines'> {
    const { chosen, held, server } = this;
    return { userId: held.latest?.userId, cartId: server.cartId, areaId: chosen.branchAreaId };
  }

  /** What is another shopper's stays theirs. */
  private get cut(): Cut {
    const { cartId, userId } = this.here;
    const cut = tryParseJson<Cut>(onDevice.getItem(KEY), { lines: {} });
    // An older version said only of which cart it is.
    const isOurs = cut.userId === undefined ? cut.cartId === cartId : [null, userId].includes(cut.userId);
    return isOurs ? cut : { lines: {} };
  }

  private keep(at: Omit<Cut, 'lines'>, lines: Cut['lines']): void {
    if (Object.keys(lines).length) onDevice.setItem(KEY, JSON.stringify({ ...at, lines }));
    else if (Object.keys(this.cut.lines).length) onDevice.removeItem(KEY);
  }
}
