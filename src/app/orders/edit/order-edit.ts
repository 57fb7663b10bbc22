import { Injectable, Injector, inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Cart } from '../../cart/cart';
import { quantitiesIn } from '../../cart/ordered-cart';
import { isPaying } from '../../cart/paying';
import type { ApiOptions } from '../../frame/api/types';
import { Events } from '../../frame/events';
import { inTab } from '../../frame/kept';
import { insist, insistAloud } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { whenOld } from '../../frame/when-back';
import type { Attempt } from '../../payments/pending-orders';
import type { NewTimeSlot, Order } from '../types';
import type { CartSwap, Ending } from './cart-swap';
import { changeNote, editNote, isNoted, isUnfinished, takeOldNote } from './edit-note';
import type { EditEntry } from './edit-entry';

/**
 * A placed order is edited in the server's cart. This knows which order that is; `offer` and `open` begin an edit, `end`
 * ends it. `EditEntry` asks the shopper and leads to the cart, `CartSwap` puts the order in the place of the shopper's own
 * cart and brings that back. Both are fetched when they are needed.
 *
 * Another device may begin or end an edit in the same cart, of which the cart's answers tell: `mayJoin` is asked before such
 * an answer is taken, `follow` does what comes of it. `docs/cart-sync.md` says what that is, and what is promised.
 */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The order as it was placed, once the cart edits it and it is read. */
  order: Order | null = null;
  /** With what it was changed, until its edit has ended. */
  sent?: Attempt;
  /** An edit is beginning, from the shopper's tap until the order is in the cart. */
  private entering?: Promise<void>;
  /** What the cart says of an edit is being found out. */
  private following?: Promise<void>;
  /** The order whose edit the shopper has left right after a start, when the cart had yet to say that it is on. */
  leftId?: number;
  /** That edit is ending. */
  private leaving?: Promise<unknown>;
  /**
   * It is for this tab to bring the shopper's own cart back: the last page was closed halfway, or they are in the store. In
   * other tabs an edit may be on meanwhile, so what the device remembers doesn't say it.
   */
  owesOwnCart: boolean;
  /** The cart has been in step with the server since the start. */
  private isSynchronised = false;

  constructor() {
    takeOldNote();
    // Their login has expired: the back end offers that cart to who logs in again.
    if (editNote().orderId && !this.isLoggedIn) changeNote({ ownCartId: undefined });
    this.owesOwnCart = isUnfinished();
    // Another tab may see to it.
    addEventListener('storage', () => (this.owesOwnCart &&= isUnfinished()));
    this.events.on('cart.update.complete', () => (this.isSynchronised = true));
    // The cart is read anew after a login, and may turn out to be in the middle of an edit.
    this.events.on('login', () => (this.isSynchronised = false));
    this.events.on('logout', () => {
      this.order = null;
      changeNote({ ownCartId: undefined });
      // The device is still in the order's area.
      this.owesOwnCart = isUnfinished();
    });
    whenOld(async () => this.order && (await this.lookAgain(this.order)));
  }

  /** From the moment at which the shopper wants to edit an order. */
  get isOn(): boolean {
    return !!(this.entering || this.orderId);
  }

  /** After a reload the cart knows of the edit before the order is read. */
  get orderId(): number | undefined {
    return this.order?.id ?? this.cart.editOrderId ?? undefined;
  }

  /** The cart edits an order that has yet to be read, or did so before a reload and hasn't said yet whether it still does. */
  get isComing(): boolean {
    return !this.order && (!!this.cart.editOrderId || (!this.isSynchronised && isNoted()));
  }

  /** Nothing can be ordered meanwhile. */
  get isBeingRead(): boolean {
    return this.isComing && !!this.following;
  }

  /** Whether the order is in edit. The cart has to agree: it hears first when another device ends the edit. */
  holds({ id }: Order): boolean {
    return id === this.order?.id && id === this.cart.editOrderId;
  }

  /** The slot to which the order is to move. */
  get slot(): NewTimeSlot | null {
    return (this.order && editNote().slot) ?? null;
  }

  /** Asks whether to edit a placed order, and puts it into the cart. Rejects when the shopper decides against it. */
  offer(order: Order): Promise<void> {
    return this.enter(entry => entry.ask(order));
  }

  /** The same without asking. Should the app start anew in the order's branch, the cart opens with those parameters. */
  open(orderId: number, paramsAnew?: RawParams): Promise<void> {
    return this.enter(entry => entry.enable(orderId, paramsAnew));
  }

  /** What is packed in the store gets a cart of its own, as long as that is wanted. */
  async enterStore(isWanted?: () => boolean): Promise<void> {
    await (await this.carts()).enterStore(isWanted);
  }

  private async lookAgain(order: Order): Promise<void> {
    await (await this.entry()).lookAgain(order);
  }

  /** Ends an edit once the cart has told of it, unless the shopper wants it again by then. */
  async leave(orderId: number, end: () => Promise<void>): Promise<void> {
    this.leftId = orderId;
    await this.find();
    if (this.leftId) await (this.leaving = quietly(end()));
    this.leftId = undefined;
  }

  private enter(work: (entry: EditEntry) => Promise<void>): Promise<void> {
    this.leftId = undefined;
    const entry = async () => {
      // The cart may edit an order already, which is being read. What begins to be read from now on waits for this.
      await Promise.all([quietly(this.following), this.leaving]);
      return insistAloud(this.injector, () => this.entry());
    };
    return (this.entering ??= entry()
      .then(work)
      .finally(() => (this.entering = undefined)));
  }

  /** The shopper goes on with the cart from before. */
  async end(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    await (await this.carts()).end(how, apiOptions);
  }

  /** Follows what the cart says of an edit: that it was on before a reload, or has ended elsewhere. */
  watch(): void {
    this.events.on('cart.update.complete', () => void quietly(this.follow()));
  }

  /** Another device edits an order in the server's cart: answers whether this one joins. */
  async mayJoin(orderId: number, cartId: number, taken: string[] = []): Promise<boolean> {
    if (taken.length) await (await this.entry()).putBack(orderId, cartId, taken);
    const { cartId: knownCartId = cartId, early, orderId: knownId } = editNote();
    // There is nothing to ask when the shopper is about to edit an order here, or did so before a reload.
    const isOurs = !!this.entering || !this.isSynchronised;
    const isOfOtherTab = !isOurs && orderId === knownId && cartId === knownCartId;
    const isMeant = isOurs || isOfOtherTab;
    if (this.isLoggedIn && (!isMeant || this.cart.isApart)) return (await this.entry()).mayJoin(orderId);
    // What was put in here before isn't for the order.
    if (isOfOtherTab) changeNote({ early: { ...early, ...quantitiesIn(this.cart) } });
    return true;
  }

  /**
   * Sees to an edit that has begun or ended, as the cart says. Answers whether there was one: what the shopper wanted
   * before was meant for another cart then. Fails when that can't be done.
   */
  async catchUp(): Promise<boolean> {
    if (!this.isBehind) return false;
    await quietly(this.following);
    await this.follow();
    return true;
  }

  /** The order that the cart edits. After a start it is known only once the cart has been read. */
  async find(): Promise<Order | null> {
    if (!this.order && !this.isSynchronised) await this.events.next('cart.update.complete');
    await quietly(this.follow());
    return this.order;
  }

  private async follow(): Promise<void> {
    if (this.isBehind) await (this.following ??= this.followCart().finally(() => (this.following = undefined)));
  }

  private async followCart(): Promise<void> {
    // What the cart said may be over by then.
    await this.entering?.catch(() => this.cart.init());
    while (this.isBehind) await (await this.entry()).follow();
  }

  /** The shop's cart is for something else, or was so until now. */
  get isOwnCartAside(): boolean {
    return !!editNote().ownCartId;
  }

  /** The edit has ended, or the shopper has left the store, and their own cart has yet to come back. */
  get isOwnCartDue(): boolean {
    return this.owesOwnCart && !this.orderId && !this.isInStore && this.cart.isInStep;
  }

  /** The shopper orders what is packed in the store. Whoever turns to something else has their own cart for that. */
  private get isInStore(): boolean {
    const destination = this.injector.get(Destination);
    const isFor = isPaying(destination) || destination.isFor('app.pickAngGo');
    return !!inTab.getItem('zentaroScannedCart') && !!editNote().isInStore && isFor;
  }

  private get isBehind(): boolean {
    const isOther = (this.cart.editOrderId ?? undefined) !== this.order?.id;
    // Also when the login ended meanwhile: what a guest puts in after that stays.
    return (isOther && this.isLoggedIn) || this.isOwnCartDue;
  }

  private get isLoggedIn(): boolean {
    return !!this.injector.get(Session).getUserLoginData();
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  private async carts(): Promise<CartSwap> {
    const { CartSwap } = await insistAloud(this.injector, () => import('./cart-swap'));
    return this.injector.get(CartSwap);
  }

  private async entry(): Promise<EditEntry> {
    const { EditEntry } = await insist(() => import('./edit-entry'));
    return this.injector.get(EditEntry);
  }
}
