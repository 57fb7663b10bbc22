import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { type OrderedCart, dropOrdered, notOrdered, quantitiesIn, quantitiesOf } from '../../cart/ordered-cart';
import type { NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isOutage, whatFailed } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import type { Attempt } from '../../payments/pending-orders';
import { Orders } from '../orders';
import type { Order } from '../types';
import { type EditNote, changeNote, editNote, replaceNote } from './edit-note';
import { OrderEdit } from './order-edit';

/**
 * How an edit ends:
 * - `saved`: the cart has become the order;
 * - `givenUp`: the order stays as it was placed; fails, and the edit goes on, when the back end can't be told;
 * - `tooLate`: the order can't be changed any more, and the edit ends even if the back end can't be told;
 * - `elsewhere`: another device or tab has ended it, as the cart says.
 */
export type Ending = 'saved' | 'givenUp' | 'tooLate' | 'elsewhere';

const SILENT = { hideError: true };

/**
 * Swaps the shopper's cart for a placed order, and back when the edit ends. None of the order's products may be left in
 * the cart then, or they would be ordered a second time.
 */
@Injectable({ providedIn: 'root' })
export class CartSwap {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly user = inject(User);

  /** The server's cart that the order is in. */
  private cartId?: number;
  /** What that cart last held while it edited the order. */
  private held?: OrderedCart['quantities'];
  /** The keys of lines that were changed here, and reached the cart only after the edit had ended on another device. */
  private late: Record<string, boolean> = {};
  /** The swap under way. The next one waits for it. */
  private turn?: Promise<unknown>;

  constructor() {
    this.events.on('cart.update.complete', sent => {
      if (!this.edit.order) return;
      if (this.cart.editOrderId) this.held = quantitiesIn(this.cart);
      else Object.assign(this.late, sent);
    });
  }

  get isChanging(): boolean {
    return !!this.turn;
  }

  /** The cart that is here is still the one for the order. */
  isIn(order: Order): boolean {
    return order === this.edit.order && this.cartId === this.cart.serverCartId;
  }

  /** With `keepsCart` the shopper's own cart stays with the server, and comes back in the end. */
  begin(orderId: number, keepsCart: boolean): Promise<Order> {
    return this.inTurn(() => this.reopen(orderId, keepsCart));
  }

  /** The cart edits that order, whichever device began it. */
  take(order: Order): void {
    const { orderId = order.id, isEndedHere: _, ...kept } = editNote();
    this.note({ ...(orderId === order.id && kept), orderId: order.id });
    this.cartId = this.cart.serverCartId;
    this.held = undefined;
    this.late = {};
    this.edit.order = order;
    this.cart.beginEdit(order.id);
  }

  end(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    if (how === 'saved') return this.save();
    // Another device has changed or cancelled the order, and with it what is left of the credit.
    if (how !== 'givenUp' && this.user.isCreditCustomer) void this.user.refresh();
    return this.inTurn(() => (how === 'elsewhere' ? this.followEnd() : this.giveUp(how, apiOptions)));
  }

  /** The order can't be changed any more: ends its edit, if there is one. */
  async endOf(orderId: number): Promise<void> {
    if (orderId === this.edit.orderId) await this.end('tooLate');
  }

  private inTurn<T>(step: () => Promise<T>): Promise<T> {
    const result = this.turn ? this.turn.then(step) : step();
    const over = () => {
      if (this.turn === turn) this.turn = undefined;
    };
    const turn: Promise<void> = result.then(over, over);
    this.turn = turn;
    return result;
  }

  private async reopen(orderId: number, keepsCart: boolean): Promise<Order> {
    const { cart } = this;
    const ownCartId = keepsCart ? cart.serverCartId : undefined;
    if (ownCartId) quietly(cart.clear(true));
    this.note({ orderId, ownCartId, isOnItsWay: true });
    try {
      await cart.createCart().catch((failure?: Partial<RequestError>) => {
        void this.design.alert(whatFailed(failure?.statusCode));
        throw failure;
      });
      await this.request('reopen', orderId);
      this.take(await this.orders.getOrderDetails(orderId));
    } catch (failure) {
      const isThere =
        !!cart.serverCartId && (await this.request('cancelEdit', orderId, SILENT).then(() => false, isOutage));
      // The edit may be on, as the back end didn't say otherwise: the cart knows, and gets the order's lines then.
      if (isThere && !ownCartId) void cart.init();
      else await this.goOn();
      throw failure;
    }
    this.events.emit('orderEdit', this.edit.order!);
    return this.edit.order!;
  }

  /** With `late` that was found out only afterwards: the shopper may have put in more, or begun another cart. */
  async save(late?: Attempt): Promise<void> {
    const { cart, edit, orders, user } = this;
    // Nobody has to wait for the cart from before.
    void this.inTurn(async () => {
      const isHere = late ? late.cartId === cart.serverCartId : !!edit.order;
      const next = late ? notOrdered(cart, isHere ? late.quantities : {}) : [];
      if (isHere || editNote().ownCartId) await this.goOn(true, next);
    });
    // What the screens know of the last order is out of date.
    orders.lastOrder = null;
    if (user.isCreditCustomer) await user.refresh();
  }

  private async giveUp(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    const { cart, edit } = this;
    const { hasBrokenOff, orderId } = edit;
    if (hasBrokenOff) return this.goOn();
    // Another device has ended it: what is in the cart by now is for the next order.
    if (edit.order && !cart.editOrderId) return this.followEnd();
    if (!orderId || !cart.serverCartId) return;
    const { ownCartId } = editNote();
    // Another device may edit the order in the very cart that was to come back.
    const isElsewhere = ownCartId !== cart.serverCartId;
    const held = quantitiesIn(cart);
    const ordered = edit.order ? quantitiesOf(edit.order) : held;
    changeNote({
      // The order's products may only just be on their way into the cart.
      givenUp: Object.keys(ordered).some(key => held[key]) ? held : ordered,
      isEndedHere: true,
      ownCartId: isElsewhere ? ownCartId : undefined,
    });
    let isCartGone = false;
    try {
      await this.request('cancelEdit', orderId, how === 'tooLate' ? SILENT : apiOptions);
    } catch (failure) {
      // Another tab may have given it up, and the cart with it.
      const isMissing = (failure as RequestError).statusCode === 404;
      // The back end may have heard it all the same, and offer the edit's cart as one more of the shopper's: then that
      // has to be empty.
      const isLeftOver = isOutage(failure) && !!ownCartId && isElsewhere;
      isCartGone = isMissing || (how === 'tooLate' && !isLeftOver);
      if (!isMissing && how !== 'tooLate') {
        if (isOutage(failure)) edit.mayHaveBrokenOff = true;
        else changeNote({ givenUp: undefined, isEndedHere: false });
        throw failure;
      }
    }
    await this.goOn(isCartGone);
  }

  private async followEnd(): Promise<void> {
    const { cart, edit } = this;
    const { givenUp, isEndedHere, isOnItsWay, ownCartId } = editNote();
    if (givenUp && !edit.order && !isOnItsWay && !ownCartId) {
      this.forget();
      // That was before a reload: other devices may have gone on since with the cart that they share.
      return dropOrdered(cart, givenUp);
    }
    // It was ended here, but the answer was lost.
    if (givenUp || edit.hasBrokenOff) return this.goOn();
    if (!edit.order) return;
    const isHere = this.isIn(edit.order);
    const quantities = isHere ? quantitiesOf(edit.order) : {};
    // The other device may have put more into this cart since, which the shopper takes along.
    if (ownCartId && ownCartId !== cart.serverCartId)
      return this.goOn(false, isHere && isEndedHere ? [] : notOrdered(cart, quantities));
    this.forget();
    // The device that ended the edit has emptied the cart, unless it lost the connection.
    if (!isEndedHere) dropOrdered(cart, quantities, this.held, this.late);
  }

  /** The shopper goes on with the cart from before, and with what is for the `next` order. */
  private async goOn(isCartGone = false, next: NewLine[] = []): Promise<void> {
    const { cart, edit } = this;
    const { order } = edit;
    const { isOnItsWay, ownCartId } = editNote();
    this.forget(ownCartId);
    // Until the order's lines get there, what is in the cart is the shopper's own.
    const isOwn = ownCartId ? ownCartId === cart.serverCartId : isOnItsWay;
    if (!isOwn) quietly(cart.clear(isCartGone));
    if (ownCartId) {
      await quietly(cart.replaceCart(ownCartId));
      changeNote({ ownCartId: undefined });
    } else {
      // At once, as other devices would take the order's products for the shopper's own.
      const emptied = cart.init();
      // Another device may have put in lines of the order just before that.
      const dropRest = () => edit.isOn || dropOrdered(cart, order ? quantitiesOf(order) : quantitiesIn(cart));
      quietly(emptied.then(() => isOwn || isCartGone || dropRest()));
    }
    if (next.length) await cart.addLines(next).catch(console.error);
  }

  private forget(ownCartId?: number): void {
    this.note({ orderId: editNote().orderId, isEndedHere: true, ownCartId });
    this.edit.order = null;
    this.cart.endEdit();
  }

  private note(kept: EditNote): void {
    replaceNote(kept);
    this.edit.mayHaveBrokenOff = false;
  }

  /** Ends the edit that another device has begun in this cart, which stays as it is here. */
  async prevent(orderId: number): Promise<void> {
    const { cart, edit, orders } = this;
    const unlessOutage = (failure: unknown) => {
      if (isOutage(failure)) throw failure;
    };
    // Noted before the back end is asked, as the page may be closed meanwhile.
    cart.stayApart();
    if (edit.order) void this.end('elsewhere');
    const order = await orders.getOrderDetails(orderId, SILENT).catch(unlessOutage);
    if (order) cart.stayApart(quantitiesOf(order));
    await this.request('cancelEdit', orderId, SILENT).catch(unlessOutage);
  }

  private async request(step: 'reopen' | 'cancelEdit', orderId: number, apiOptions?: ApiOptions): Promise<void> {
    const url = `/retailers/:rid/users/:uid/orders/${orderId}/${step}/${this.cart.serverCartId}`;
    await this.api.request({ method: 'PATCH', url }, apiOptions);
  }
}
