import { Injectable, Injector, inject } from '@angular/core';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { dropOrdered, notOrdered, quantitiesOf } from '../../cart/ordered-cart';
import type { NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isOutage, whatFailed } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { insist, insistAloud } from '../../frame/later';
import { wait } from '../../frame/wait';
import type { Attempt } from '../../payments/pending-orders';
import { Orders } from '../orders';
import type { NewTimeSlot, Order } from '../types';
import { type KeptEdit, keepEdit, keptEdit, takeOldEdit } from './kept-edit';
import type { OrderEditing } from './order-editing';

/**
 * How an edit ends:
 * - `saved`: the cart has become the order;
 * - `givenUp`: the shopper thinks better of it; it stays on when the back end can't be told, which fails then;
 * - `tooLate`: the order can't be changed any more, whether the back end can be told or not;
 * - `elsewhere`: the cart says so, which another device or tab shares.
 */
type Ending = 'saved' | 'givenUp' | 'tooLate' | 'elsewhere';

/**
 * The edit of a placed order, which the server's cart holds meanwhile. `begin` is the way in and `end` the way out, after
 * which no cart here holds what the order has: that would be ordered a second time.
 */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly api = inject(Api);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The order as it was placed, once the cart edits it and it is read. */
  order: Order | null = null;
  /** The shopper wants to edit an order. */
  private entering?: Promise<void>;
  /** The order is on its way into the cart. */
  private beginning?: Promise<Order>;
  /** What the cart says of an edit is being found out. */
  private following?: Promise<unknown>;
  /** The server's cart that the order is in. */
  private cartId?: number;
  /** The page before this one was closed while an edit was on, began or ended; or nobody heard whether it has ended. */
  private mayHaveBrokenOff: boolean;
  /** One after the other. */
  private ending = Promise.resolve();
  /** The shopper's cart from before is coming back. */
  private returning?: Promise<void>;
  /** The cart has been in step with the server since the start. */
  private isSynchronised = false;

  constructor() {
    takeOldEdit();
    const { isGivenUp, isOnItsWay, ownCartId } = keptEdit();
    this.mayHaveBrokenOff = !!(isGivenUp || isOnItsWay || ownCartId);
    this.events.on('cart.update.complete', () => {
      this.isSynchronised = true;
      if (!this.entering && this.hasBrokenOff) void this.goOn();
    });
    // Whose cart is read only now may have been editing an order before.
    this.events.on('login', () => (this.isSynchronised = false));
    this.events.on('logout', () => {
      this.order = null;
      this.keep({ ownCartId: undefined });
    });
  }

  /** From the moment at which the shopper wants to edit an order. */
  get isOn(): boolean {
    return !!(this.entering || this.orderId);
  }

  /** That is so, and the cart isn't that of the order. */
  private get hasBrokenOff(): boolean {
    return this.mayHaveBrokenOff && !this.orderId && this.cart.isInStep;
  }

  /** After a reload the cart knows of the edit before the order is read. */
  private get orderId(): number | undefined {
    return this.order?.id ?? this.cart.editOrderId ?? undefined;
  }

  /** The order's lines are yet to go into the cart. */
  get isOnItsWay(): boolean {
    return !!keptEdit().isOnItsWay;
  }

  set isOnItsWay(isOnItsWay: boolean) {
    this.keep({ isOnItsWay });
  }

  /** The slot to which the order is to move. */
  get slot(): NewTimeSlot | null {
    return (this.order && keptEdit().slot) ?? null;
  }

  set slot(slot: NewTimeSlot | null) {
    this.keep({ slot });
  }

  /** In whichever tab: no other device is to blame when the edit is over. So it is once the order is being sent. */
  get isEndedHere(): boolean {
    return !!keptEdit().isEndedHere;
  }

  set isEndedHere(isEndedHere: boolean) {
    this.keep({ isEndedHere });
  }

  /** Asks whether to edit a placed order, and puts it into the cart. Rejects when the shopper decides against it. */
  offer(order: Order): Promise<void> {
    return this.enter(editing => editing.ask(order));
  }

  /** The same without asking. */
  open(orderId: number): Promise<void> {
    return this.enter(editing => editing.enable(orderId));
  }

  private enter(work: (editing: OrderEditing) => Promise<void>): Promise<void> {
    const editing = async () => {
      // The cart may edit an order already, which is being read.
      await this.following;
      return insistAloud(this.injector, () => this.editing());
    };
    return (this.entering ??= editing()
      .then(work)
      .finally(() => (this.entering = undefined)));
  }

  /** The one way in. The shopper's own cart stays with the server if asked to, and comes back in the end. */
  begin(orderId: number, keepsCart: boolean): Promise<Order> {
    return (this.beginning = this.reopen(orderId, keepsCart).finally(() => (this.beginning = undefined)));
  }

  private async reopen(orderId: number, keepsCart: boolean): Promise<Order> {
    const { cart } = this;
    // An edit that broke off may not have brought it back yet.
    const ownCartId = keptEdit().ownCartId || (keepsCart ? cart.serverCartId : undefined);
    if (ownCartId && ownCartId === cart.serverCartId) cart.clear(true).catch(() => undefined);
    this.remember({ orderId, ownCartId, isOnItsWay: true });
    let mayBeThere = false;
    try {
      await cart.createCart().catch((failure?: Partial<RequestError>) => {
        void this.design.alert(whatFailed(failure?.statusCode));
        throw failure;
      });
      await this.request('reopen', orderId).catch(failure => {
        mayBeThere = isOutage(failure);
        throw failure;
      });
      mayBeThere = true;
      this.take(await this.orders.getOrderDetails(orderId));
    } catch (failure) {
      const isThere = mayBeThere && (await this.request('cancelEdit', orderId, SILENT).then(() => false, isOutage));
      // As long as nobody can say, the cart may be the order's edit, which still lacks the order's lines.
      if (isThere && !ownCartId) void cart.init();
      else void this.goOn();
      throw failure;
    }
    this.events.emit('orderEdit', this.order!);
    return this.order!;
  }

  /** The cart edits it, whoever has begun with that. */
  take(order: Order): void {
    const { orderId = order.id, isEndedHere: _, ...kept } = keptEdit();
    this.remember({ ...(orderId === order.id && kept), orderId: order.id });
    this.cartId = this.cart.serverCartId;
    this.order = order;
    this.cart.beginEdit(order.id);
  }

  /** The one way out. The shopper goes on with the cart from before, and with what is for the `next` order. */
  end(how: Ending, options: { next?: NewLine[] } & ApiOptions = {}): Promise<void> {
    const leave = () => this.leave(how, options);
    return (this.ending = this.ending.then(leave, leave));
  }

  private async leave(how: Ending, { next, ...apiOptions }: { next?: NewLine[] } & ApiOptions): Promise<void> {
    const { cart, order, user } = this;
    if (how === 'saved') {
      void this.goOn(true, next);
      // The one that the screens remember is out of date.
      this.orders.lastOrder = null;
      if (user.isCreditCustomer) await user.getUserSettings(true).catch(() => undefined);
    } else if (how === 'elsewhere') {
      // It was ended here, as is heard only now.
      if (keptEdit().isGivenUp) return this.goOn();
      if (!order) return;
      const { ownCartId } = keptEdit();
      const isShared = !this.isEndedHere && this.isIn(order);
      const quantities = quantitiesOf(order);
      // Whoever ended it may have gone on with the cart that both share, or begun to edit the order anew in it.
      if (isShared && ownCartId && ownCartId !== cart.serverCartId)
        return this.goOn(false, notOrdered(cart, quantities));
      this.forget();
      // They have emptied it, unless the connection was lost.
      if (isShared) dropOrdered(cart, quantities);
    } else {
      await this.beginning?.catch(() => undefined);
      await (this.hasBrokenOff ? this.goOn() : this.returning);
      const { orderId } = this;
      if (!orderId || !cart.serverCartId) return;
      const isTold = await this.detach(orderId, how === 'tooLate' ? SILENT : apiOptions).catch(failure => {
        // Another tab may have given it up, and the cart with it.
        if (how === 'givenUp' && failure.statusCode !== 404) throw failure;
      });
      // The back end keeps what it still takes for an edit.
      await this.goOn(!isTold);
    }
  }

  /** The same for an order that may not be in edit. */
  async endOf(orderId: number): Promise<void> {
    if (orderId === this.orderId) await this.end('tooLate');
  }

  /** It was saved, as was found out later: more may be in the cart by now, or another have been begun. */
  async endLate({ cartId, quantities }: Attempt): Promise<void> {
    const { cart } = this;
    const isHere = cartId === cart.serverCartId;
    if (isHere || keptEdit().ownCartId) await this.end('saved', { next: notOrdered(cart, isHere ? quantities : {}) });
  }

  private async detach(orderId: number, apiOptions: ApiOptions): Promise<true> {
    const { ownCartId } = keptEdit();
    // Another device may have put the order into the very cart that was to come back.
    const isElsewhere = ownCartId !== this.cart.serverCartId;
    this.keep({ isEndedHere: true, isGivenUp: true, ownCartId: isElsewhere ? ownCartId : undefined });
    await this.request('cancelEdit', orderId, apiOptions).catch(failure => {
      if (isOutage(failure)) this.mayHaveBrokenOff = true;
      else this.keep({ isEndedHere: false, isGivenUp: false });
      throw failure;
    });
    return true;
  }

  private goOn(isCartGone = false, next: NewLine[] = []): Promise<void> {
    return (this.returning ??= this.bringBack(isCartGone, next).finally(() => (this.returning = undefined)));
  }

  private async bringBack(isCartGone: boolean, next: NewLine[]): Promise<void> {
    const { cart } = this;
    const { isOnItsWay, ownCartId } = keptEdit();
    this.forget();
    // What is in the cart is the shopper's, too, as long as the order hasn't got there.
    const isOwn = ownCartId ? ownCartId === cart.serverCartId : isOnItsWay;
    if (!isOwn) cart.clear(isCartGone).catch(() => undefined);
    // At once: other devices may take what the order had for another cart of the shopper's.
    if (!ownCartId) cart.init().catch(() => undefined);
    else {
      this.keep({ ownCartId });
      await cart.replaceCart(ownCartId).catch(() => undefined);
      this.keep({ ownCartId: undefined });
    }
    if (next.length) await cart.addLines(next).catch(console.error);
  }

  private forget(): void {
    this.remember({ orderId: keptEdit().orderId, isEndedHere: true });
    this.order = null;
    this.cart.endEdit();
  }

  /** Follows what the cart says of an edit: that it was on before a reload, or has ended elsewhere. */
  watch(): void {
    const follow = () => void this.follow().catch(() => undefined);
    this.events.on('cart.editOrderId.change', follow);
    // What couldn't be followed then is tried again.
    this.events.on('cart.update.complete', () => {
      if (this.isBehind && this.cart.isInStep && !this.following) follow();
    });
  }

  /** The server's cart has become the edit of an order: answers whether the shopper goes along with that here. */
  async mayJoin(orderId: number): Promise<boolean> {
    // Whoever is about to edit an order here takes the cart for that, or has just given it up.
    const isKnown = this.entering || this.returning || (this.isOnItsWay && orderId === keptEdit().orderId);
    if (isKnown || !this.isSynchronised || !this.isLoggedIn) return true;
    // Whoever has no cart has only come across that of another device.
    return !!this.cart.serverCartId && (await this.editing()).askToJoin(orderId);
  }

  /** Another device edits that order in a cart which stays the shopper's own here. */
  async prevent(orderId: number): Promise<void> {
    if (this.order) void this.end('elsewhere');
    for (;;) {
      const failure = await this.request('cancelEdit', orderId, SILENT).then(
        () => undefined,
        (error: Partial<RequestError>) => error,
      );
      if (!isOutage(failure)) return;
      if (Number(failure!.statusCode) > 0) throw failure;
      // It may have come through unheard: the cart would say no more that the order's lines aren't the shopper's own.
      await wait(5000);
    }
  }

  /**
   * What the cart says of an edit may not be known here yet, as while its order is being read, or not any more. Answers
   * whether it had to be found out: what the shopper wanted before that was meant for another cart. Fails when that can't
   * be done.
   */
  async catchUp(): Promise<boolean> {
    if (!this.isBehind) return false;
    await this.following;
    if (this.isBehind) await this.follow();
    return true;
  }

  /** The order that the cart edits. After a start it is known only once the cart has been read. */
  async find(): Promise<Order | null> {
    if (!this.order && !this.isSynchronised) await this.events.next('cart.update.complete');
    await this.following;
    return this.order;
  }

  private follow(): Promise<void> {
    const followed = this.followCart();
    const following = followed
      .catch(() => undefined)
      .finally(() => {
        if (this.following === following) this.following = undefined;
      });
    this.following = following;
    return followed;
  }

  private async followCart(): Promise<void> {
    // What the cart said may be over by then.
    await this.entering?.catch(() => this.cart.init());
    await this.returning;
    if (!this.isBehind) return;
    const editing = await this.editing();
    if (this.cart.editOrderId) await editing.resume(this.cart.editOrderId);
    else await editing.followEnd(this.order!);
  }

  /** The cart that is here is still the one for the order. */
  isIn(order: Order): boolean {
    return order === this.order && this.cartId === this.cart.serverCartId;
  }

  /** The order is in edit, as far as the cart knows, too: that hears first of an end elsewhere. */
  holds({ id }: Order): boolean {
    return id === this.order?.id && id === this.cart.editOrderId;
  }

  private get isBehind(): boolean {
    return (this.cart.editOrderId ?? undefined) !== this.order?.id && this.isLoggedIn;
  }

  private get isLoggedIn(): boolean {
    return !!this.injector.get(Session).getUserLoginData();
  }

  private async request(step: 'reopen' | 'cancelEdit', orderId: number, apiOptions?: ApiOptions): Promise<void> {
    const url = `/retailers/:rid/users/:uid/orders/${orderId}/${step}/${this.cart.serverCartId}`;
    await this.api.request({ method: 'PATCH', url }, apiOptions);
  }

  private keep(change: KeptEdit): void {
    keepEdit({ ...keptEdit(), ...change });
  }

  private remember(kept: KeptEdit): void {
    keepEdit(kept);
    this.mayHaveBrokenOff = false;
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  private get orders(): Orders {
    return this.injector.get(Orders);
  }

  private get user(): User {
    return this.injector.get(User);
  }

  private async editing(): Promise<OrderEditing> {
    const { OrderEditing } = await insist(() => import('./order-editing'));
    return this.injector.get(OrderEditing);
  }
}

const SILENT = { hideError: true };
