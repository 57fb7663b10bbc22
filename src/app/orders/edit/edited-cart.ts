import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { dropOrdered, notOrdered, quantitiesIn, quantitiesOf } from '../../cart/ordered-cart';
import type { NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isOutage, whatFailed } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import type { Attempt } from '../../payments/pending-orders';
import { Orders } from '../orders';
import type { Order } from '../types';
import { type KeptEdit, keepEdit, keptEdit, replaceEdit } from './kept-edit';
import { OrderEdit } from './order-edit';

/**
 * How an edit ends:
 * - `saved`: the cart has become the order;
 * - `givenUp`: the shopper thinks better of it; it stays on when the back end can't be told, which fails then;
 * - `tooLate`: the order can't be changed any more, whether the back end can be told or not;
 * - `elsewhere`: the cart says so, which another device or tab shares.
 */
export type Ending = 'saved' | 'givenUp' | 'tooLate' | 'elsewhere';

const SILENT = { hideError: true };

/**
 * Has the back end put a placed order into the server's cart and take it out, and sees to it that the shopper then goes on
 * with what was there before: no cart here holds what the order has, or that would be ordered a second time.
 */
@Injectable({ providedIn: 'root' })
export class EditedCart {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly user = inject(User);

  /** The server's cart that the order is in. */
  private cartId?: number;
  /** An edit begins or ends, or the cart from before is coming back: one after the other. */
  private turn?: Promise<unknown>;

  get isChanging(): boolean {
    return !!this.turn;
  }

  /** The cart that is here is still the one for the order. */
  isIn(order: Order): boolean {
    return order === this.edit.order && this.cartId === this.cart.serverCartId;
  }

  /** The shopper's own cart stays with the server if asked to, and comes back in the end. */
  begin(orderId: number, keepsCart: boolean): Promise<Order> {
    return this.inTurn(() => this.reopen(orderId, keepsCart));
  }

  /** The cart edits it, whoever has begun with that. */
  take(order: Order): void {
    const { orderId = order.id, isEndedHere: _, ...kept } = keptEdit();
    this.note({ ...(orderId === order.id && kept), orderId: order.id });
    this.cartId = this.cart.serverCartId;
    this.edit.order = order;
    this.cart.beginEdit(order.id);
  }

  end(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    if (how === 'saved') return this.save();
    return this.inTurn(() => (how === 'elsewhere' ? this.followEnd() : this.giveUp(how, apiOptions)));
  }

  /** The same for an order that may not be in edit, and can't be changed any more. */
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
    if (ownCartId) cart.clear(true).catch(() => undefined);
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
      // As long as nobody can say, the cart may be the order's edit, which still lacks the order's lines.
      if (isThere && !ownCartId) void cart.init();
      else await this.goOn();
      throw failure;
    }
    this.events.emit('orderEdit', this.edit.order!);
    return this.edit.order!;
  }

  /** When that is found out `late`, more may be in the cart by now, or another have been begun. */
  async save(late?: Attempt): Promise<void> {
    const { cart, edit, orders, user } = this;
    // Nobody has to wait for the cart from before.
    void this.inTurn(async () => {
      const isHere = late ? late.cartId === cart.serverCartId : !!edit.order;
      const next = late ? notOrdered(cart, isHere ? late.quantities : {}) : [];
      if (isHere || keptEdit().ownCartId) await this.goOn(true, next);
    });
    // The one that the screens remember is out of date.
    orders.lastOrder = null;
    if (user.isCreditCustomer) await user.getUserSettings(true).catch(() => undefined);
  }

  private async giveUp(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    const { cart, edit } = this;
    const { hasBrokenOff, orderId } = edit;
    if (hasBrokenOff) return this.goOn();
    if (!orderId || !cart.serverCartId) return;
    const { ownCartId } = keptEdit();
    // Another device may have put the order into the very cart that was to come back.
    const isElsewhere = ownCartId !== cart.serverCartId;
    const held = quantitiesIn(cart);
    const ordered = edit.order ? quantitiesOf(edit.order) : held;
    keepEdit({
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
      // The back end keeps what it still takes for an edit. Should it have heard, it offers that beside the own cart.
      const isLeftOver = isOutage(failure) && !!ownCartId && isElsewhere;
      isCartGone = isMissing || (how === 'tooLate' && !isLeftOver);
      if (!isMissing && how !== 'tooLate') {
        if (isOutage(failure)) edit.mayHaveBrokenOff = true;
        else keepEdit({ givenUp: undefined, isEndedHere: false });
        throw failure;
      }
    }
    await this.goOn(isCartGone);
  }

  private async followEnd(): Promise<void> {
    const { cart, edit } = this;
    const { givenUp, isEndedHere, isOnItsWay, ownCartId } = keptEdit();
    if (givenUp && !edit.order && !isOnItsWay && !ownCartId) {
      this.forget();
      // That was before a reload: other devices may have gone on since with the cart that they share.
      return dropOrdered(cart, givenUp);
    }
    // It was ended here, as is heard only now.
    if (givenUp || edit.hasBrokenOff) return this.goOn();
    if (!edit.order) return;
    const isHere = this.isIn(edit.order);
    const quantities = isHere ? quantitiesOf(edit.order) : {};
    // Whoever ended it may have gone on with the cart that both share, or begun to edit the order anew in it.
    if (ownCartId && ownCartId !== cart.serverCartId)
      return this.goOn(false, isHere && isEndedHere ? [] : notOrdered(cart, quantities));
    this.forget();
    // They have emptied it, unless the connection was lost.
    if (!isEndedHere) dropOrdered(cart, quantities);
  }

  /** The shopper goes on with the cart from before, and with what is for the `next` order. */
  private async goOn(isCartGone = false, next: NewLine[] = []): Promise<void> {
    const { cart, edit } = this;
    const { order } = edit;
    const { isOnItsWay, ownCartId } = keptEdit();
    this.forget(ownCartId);
    // What is in the cart is the shopper's, too, as long as the order hasn't got there.
    const isOwn = ownCartId ? ownCartId === cart.serverCartId : isOnItsWay;
    if (!isOwn) cart.clear(isCartGone).catch(() => undefined);
    if (ownCartId) {
      await cart.replaceCart(ownCartId).catch(() => undefined);
      keepEdit({ ownCartId: undefined });
    } else {
      // At once: other devices may take what the order had for another cart of the shopper's.
      const emptied = cart.init();
      // One of them may only then have put in more of the order.
      const dropRest = () => edit.isOn || dropOrdered(cart, order ? quantitiesOf(order) : quantitiesIn(cart));
      emptied.then(() => isOwn || isCartGone || dropRest()).catch(() => undefined);
    }
    if (next.length) await cart.addLines(next).catch(console.error);
  }

  private forget(ownCartId?: number): void {
    this.note({ orderId: keptEdit().orderId, isEndedHere: true, ownCartId });
    this.edit.order = null;
    this.cart.endEdit();
  }

  private note(kept: KeptEdit): void {
    replaceEdit(kept);
    this.edit.mayHaveBrokenOff = false;
  }

  /** Another device edits that order in a cart which stays the shopper's own here. */
  async prevent(orderId: number): Promise<void> {
    const { cart, edit, orders } = this;
    const unlessOutage = (failure: unknown) => {
      if (isOutage(failure)) throw failure;
    };
    // Known here first: the page may go before the back end has answered.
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
