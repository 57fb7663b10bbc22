import { Injectable, Injector, inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Cart } from '../../cart/cart';
import type { ApiOptions } from '../../frame/api/types';
import { Events } from '../../frame/events';
import { insist, insistAloud } from '../../frame/later';
import type { NewTimeSlot, Order } from '../types';
import type { EditedCart, Ending } from './edited-cart';
import { isUnfinished, keepEdit, keptEdit, takeOldEdit } from './kept-edit';
import type { OrderEditing } from './order-editing';

/**
 * A placed order that the server's cart holds, so that the shopper can change it there. `offer` and `open` begin that;
 * a reload or another device may have done so, too, which the cart says and this follows. `end` is the one way out.
 *
 * What the shopper is asked and shown for it is up to `OrderEditing`, what happens to the carts to `EditedCart`. Both are
 * fetched when they are needed.
 */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The order as it was placed, once the cart edits it and it is read. */
  order: Order | null = null;
  /** The shopper wants to edit an order. */
  private entering?: Promise<void>;
  /** What the cart says of an edit is being found out. */
  private following?: Promise<void>;
  /** The page before this one was closed while an edit was on, began or ended; or nobody heard whether it has ended. */
  mayHaveBrokenOff: boolean;
  /** The cart has been in step with the server since the start. */
  private isSynchronised = false;

  constructor() {
    takeOldEdit();
    this.mayHaveBrokenOff = isUnfinished();
    // Another tab may see to it.
    addEventListener('storage', () => (this.mayHaveBrokenOff &&= isUnfinished()));
    this.events.on('cart.update.complete', () => (this.isSynchronised = true));
    // Whose cart is read only now may have been editing an order before.
    this.events.on('login', () => (this.isSynchronised = false));
    this.events.on('logout', () => {
      this.order = null;
      keepEdit({ ownCartId: undefined });
    });
  }

  /** From the moment at which the shopper wants to edit an order. */
  get isOn(): boolean {
    return !!(this.entering || this.orderId);
  }

  /** After a reload the cart knows of the edit before the order is read. */
  get orderId(): number | undefined {
    return this.order?.id ?? this.cart.editOrderId ?? undefined;
  }

  /** The order is in edit, as far as the cart knows, too: that hears first of an end elsewhere. */
  holds({ id }: Order): boolean {
    return id === this.order?.id && id === this.cart.editOrderId;
  }

  /** The slot to which the order is to move. */
  get slot(): NewTimeSlot | null {
    return (this.order && keptEdit().slot) ?? null;
  }

  set slot(slot: NewTimeSlot | null) {
    keepEdit({ slot });
  }

  /** In whichever tab: no other device is to blame when the edit is over. So it is once the order is being sent. */
  set isEndedHere(isEndedHere: boolean) {
    keepEdit({ isEndedHere });
  }

  /** Asks whether to edit a placed order, and puts it into the cart. Rejects when the shopper decides against it. */
  offer(order: Order): Promise<void> {
    return this.enter(editing => editing.ask(order));
  }

  /** The same without asking. Should the app start anew in the order's branch, the cart opens with those parameters. */
  open(orderId: number, paramsAnew?: RawParams): Promise<void> {
    return this.enter(editing => editing.enable(orderId, paramsAnew));
  }

  private enter(work: (editing: OrderEditing) => Promise<void>): Promise<void> {
    const editing = async () => {
      // The cart may edit an order already, which is being read.
      await this.following?.catch(() => undefined);
      return insistAloud(this.injector, () => this.editing());
    };
    return (this.entering ??= editing()
      .then(work)
      .finally(() => (this.entering = undefined)));
  }

  /** The shopper goes on with the cart from before. */
  async end(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    await (await this.carts()).end(how, apiOptions);
  }

  /** Follows what the cart says of an edit: that it was on before a reload, or has ended elsewhere. */
  watch(): void {
    this.events.on('cart.update.complete', () => void this.follow().catch(() => undefined));
  }

  /** The server's cart has become the edit of an order: answers whether the shopper goes along with that here. */
  async mayJoin(orderId: number): Promise<boolean> {
    const { isOnItsWay, orderId: knownId } = keptEdit();
    // Whoever is about to edit an order here takes the cart for that, and after a start goes on with what was in edit before.
    const isMeant = this.entering || !this.isSynchronised || (isOnItsWay && orderId === knownId);
    if (!this.isLoggedIn || (isMeant && !this.cart.isApart)) return true;
    return (await this.editing()).mayJoin(orderId);
  }

  /**
   * What the cart says of an edit may not be known here yet, as while its order is being read, or not any more. Answers
   * whether it had to be found out: what the shopper wanted before that was meant for another cart. Fails when that can't
   * be done.
   */
  async catchUp(): Promise<boolean> {
    if (!this.isBehind) return false;
    await this.following?.catch(() => undefined);
    await this.follow();
    return true;
  }

  /** The order that the cart edits. After a start it is known only once the cart has been read. */
  async find(): Promise<Order | null> {
    if (!this.order && !this.isSynchronised) await this.events.next('cart.update.complete');
    await this.follow().catch(() => undefined);
    return this.order;
  }

  private async follow(): Promise<void> {
    if (this.isBehind) await (this.following ??= this.followCart().finally(() => (this.following = undefined)));
  }

  private async followCart(): Promise<void> {
    // What the cart said may be over by then.
    await this.entering?.catch(() => this.cart.init());
    while (this.isBehind) await (await this.editing()).follow();
  }

  /** The cart isn't that of the order, though nobody has seen to the one from before. */
  get hasBrokenOff(): boolean {
    return this.mayHaveBrokenOff && !this.orderId && this.cart.isInStep;
  }

  private get isBehind(): boolean {
    const isOther = (this.cart.editOrderId ?? undefined) !== this.order?.id;
    // Also when the login ended meanwhile: what a guest puts in after that stays.
    return (isOther && this.isLoggedIn) || this.hasBrokenOff;
  }

  private get isLoggedIn(): boolean {
    return !!this.injector.get(Session).getUserLoginData();
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  private async carts(): Promise<EditedCart> {
    const { EditedCart } = await insist(() => import('./edited-cart'));
    return this.injector.get(EditedCart);
  }

  private async editing(): Promise<OrderEditing> {
    const { OrderEditing } = await insist(() => import('./order-editing'));
    return this.injector.get(OrderEditing);
  }
}
