import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Cart } from '../../cart/cart';
import {
  type OrderedCart,
  beginNextCart,
  beyond,
  notOrdered,
  quantitiesIn,
  quantitiesOf,
} from '../../cart/ordered-cart';
import { keyByLine } from '../../cart/line';
import { isPaying } from '../../cart/paying';
import { storedCartId } from '../../cart/sync/stored-cart';
import type { CartLine, NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isGone, isOutage, whatFailed } from '../../frame/api/outage';
import { tellFailure } from '../../frame/api/tell-failure';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { wait } from '../../frame/wait';
import { Orders } from '../orders';
import type { Order } from '../types';
import { changeNote, editNote, isUnfinished, noteEdit, noteEnd, replaceNote } from './edit-note';
import { isOrderEditable } from './edit-policy';
import { OrderEdit } from './order-edit';
import { OwnCart } from './own-cart';

/**
 * How an edit ends:
 * - `saved`: the cart has become the order;
 * - `givenUp`: the order stays as it was placed; fails, and the edit goes on, when the back end can't be told;
 * - `closed`: the same for what was tried in a dialog that doesn't wait: the edit ends even if the back end can't be told;
 * - `tooLate`: so it does when the order can't be changed any more, and what was put in beyond it is for the next one;
 * - `elsewhere`: another device or tab has ended it, as the cart says.
 */
export type Ending = 'saved' | 'givenUp' | 'closed' | 'tooLate' | 'elsewhere';

const SILENT = { hideError: true };
/** So long the shopper waits until what they have agreed to lose is gone. */
const DROPS_WITHIN = 5000;

/** Another tab may have ended the edit, and its cart with it. */
const unlessGone = (failure: unknown): void => {
  if (!isGone(failure)) throw failure;
};

/**
 * Edits a placed order in a cart of its own, while the shopper's own waits. `docs/cart-sync.md` has the states of an edit.
 * Any device knows by the cart alone what is in it, whatever happened since it was last open, and takes out nothing else:
 *
 *     the cart edits       and holds       so it is
 *     the noted order      products        the order as it is being changed, here or elsewhere
 *     the noted order      none            just beginning or ending, or broke off there: the order's products go in,
 *                                          unless the shopper has taken them out on this device
 *     another order        anything        another device's edit
 *     nothing              anything        the shopper's own: it joins the cart from before, if there still is one
 *
 * Only what this device was just sending for the order may have reached the cart after the edit ended: that goes again.
 */
@Injectable({ providedIn: 'root' })
export class CartSwap {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly destination = inject(Destination);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly own = inject(OwnCart);
  private readonly user = inject(User);

  /** What that cart last held while it edited the order. */
  private held: OrderedCart['quantities'] = {};
  /** The keys of lines that were changed here, and reached the cart only after the edit had ended on another device. */
  private late: Record<string, boolean> = {};
  /** The cart for what is packed in the store, and what was noted when it took the place of the shopper's own. */
  private store = editNote().isInStore ? { cartId: storedCartId(), note: editNote() } : undefined;
  /** The swap under way. The next one waits for it. */
  private turn?: Promise<unknown>;

  constructor() {
    this.events.on('cart.update.complete', sent => {
      if (!this.edit.order) return;
      if (!this.cart.editOrderId) Object.assign(this.late, sent);
      else if (!this.turn) this.held = quantitiesIn(this.cart);
    });
  }

  get isChanging(): boolean {
    return !!this.turn;
  }

  /** What the shopper has `given` for that leaves their own cart. */
  begin(orderId: number, given: CartLine[] = []): Promise<Order> {
    return this.inTurn(async () => {
      const order = await this.reopen(orderId);
      const dropped = given.length ? quietly(this.own.drop(given)) : undefined;
      // In another branch the app starts anew, which would cut that short.
      if (order.branchId !== this.chosen.branch?.id) await Promise.race([dropped, wait(DROPS_WITHIN)]);
      return order;
    });
  }

  /** The cart edits that order, whichever device began it. */
  take(order: Order): void {
    noteEdit(order, this.cart.serverCartId);
    // After a reload it may have been updated elsewhere, which the cart knows nothing of.
    order.cartId = editNote().madeFrom;
    this.edit.owesOwnCart = false;
    this.held = quantitiesOf(order);
    this.late = {};
    this.edit.order = order;
    this.cart.beginEdit(order.id);
  }

  end(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    if (how === 'saved') return this.save();
    // Another device has changed or cancelled the order, and with it what is left of the credit.
    if (how !== 'givenUp' && this.user.isCreditCustomer) void this.user.refresh();
    return this.inTurn(async () => {
      if (how !== 'elsewhere' && this.cart.editOrderId) return this.giveUp(how, apiOptions);
      if (this.edit.order) this.takeBack();
      else if (!this.edit.isOwnCartDue) return;
      this.forget();
      await this.own.bringBack();
    });
  }

  /** Ends the edit of that order, if it is the one that is on. */
  async endOf(orderId: number, how: Ending): Promise<void> {
    if (orderId === this.edit.orderId) await this.end(how);
  }

  /** The shop's cart becomes one for what is packed in the store, as long as that is wanted. */
  async enterStore(isWanted = () => true): Promise<void> {
    const { cart, edit } = this;
    if (edit.orderId) await this.end('givenUp', SILENT);
    await this.inTurn(async () => {
      const { store } = this;
      if (store?.cartId && store.cartId === cart.serverCartId) {
        // Another tab has gone back to the shopper's own cart and place meanwhile, which this one has yet to do.
        if (!isUnfinished()) replaceNote(store.note);
        edit.owesOwnCart = true;
        return;
      }
      if (!isWanted()) return;
      // What was put in last has to get there first.
      if (!cart.isInStep) await cart.init();
      this.own.setAside({ isInStore: true });
      edit.owesOwnCart = true;
      await cart.createCart();
      this.store = { cartId: cart.serverCartId, note: editNote() };
    });
  }

  /** What changes the cart for the order waits for what does so already. */
  inTurn<T>(step: () => Promise<T>): Promise<T> {
    const result = this.turn ? this.turn.then(step) : step();
    const over = () => {
      if (this.turn === turn) this.turn = undefined;
    };
    const turn: Promise<void> = result.then(over, over);
    this.turn = turn;
    return result;
  }

  private async reopen(orderId: number): Promise<Order> {
    const { cart, edit } = this;
    this.own.setAside({ orderId, isOnItsWay: true });
    try {
      await cart.createCart().catch((failure?: Partial<RequestError>) => {
        void this.design.alert(whatFailed(failure?.statusCode));
        throw failure;
      });
      await this.request('reopen', orderId);
      const order = await this.orders.getOrderDetails(orderId);
      // The order's products follow only now.
      changeNote({ early: { ...editNote().early, ...quantitiesIn(cart) } });
      this.take(order);
    } catch (failure) {
      const mayBeOn =
        !!cart.serverCartId && (await this.request('cancelEdit', orderId, SILENT).then(() => false, isOutage));
      if (mayBeOn) {
        // The cart knows.
        edit.owesOwnCart = true;
        quietly(cart.init());
      } else {
        this.forget();
        await this.own.bringBack();
      }
      throw failure;
    }
    this.events.emit('orderEdit', edit.order!);
    return edit.order!;
  }

  /** With what was `sent`: the shopper may have put in more since, or begun another cart. */
  async save(sent = this.edit.sent): Promise<void> {
    const { cart, edit, orders, user } = this;
    // Nobody has to wait for the cart from before.
    void this.inTurn(async () => {
      if (sent ? sent.cartId === cart.serverCartId : edit.order) beginNextCart(cart, sent?.quantities);
      this.forget();
    })
      .then(() => this.leaving())
      .then(() => this.inTurn(() => this.own.bringBack()));
    // What the screens know of the last order is out of date.
    orders.lastOrder = null;
    if (user.isCreditCustomer) await user.refresh();
  }

  /** Where the app has to start anew for the shopper's own branch, they first read what has become of the order. */
  private async leaving(): Promise<void> {
    const { branchId = this.chosen.branch?.id } = editNote().ownPlace ?? {};
    if (branchId === this.chosen.branch?.id) return;
    do await this.destination.arrival();
    while (isPaying(this.destination));
  }

  private async giveUp(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    const { cart, events } = this;
    const { order } = this.edit;
    const orderId = cart.editOrderId!;
    const isTooLate = how === 'tooLate' || (!!order && !isOrderEditable(order));
    const endsAnyway = isTooLate || how === 'closed';
    // All else in the cart is for the next order, as is what the shopper puts in from now on.
    const ordered = isTooLate && order ? quantitiesOf(order) : beyond(quantitiesIn(cart), editNote().early ?? {});
    let taken: NewLine[] = [];
    let isFree = true;
    try {
      // Without a network all stays as it is.
      if (!endsAnyway) await cart.init().catch(unlessGone);
      // Should it break off from here on, the order's products go in again.
      changeNote({ isEndedHere: true, isOnItsWay: true });
      const left = notOrdered(cart, ordered);
      taken = notOrdered(cart, beyond(quantitiesIn(cart), ordered));
      void cart.clear();
      this.add(left);
      await (endsAnyway ? quietly(cart.init()) : cart.init());
      await this.request('cancelEdit', orderId, SILENT);
    } catch (failure) {
      if (isGone(failure)) beginNextCart(cart, {});
      else if (endsAnyway) isFree = false;
      // Without an answer the back end may have heard it.
      else if (!isOutage(failure) || !(await this.hasHeard())) {
        changeNote({ isEndedHere: false, isOnItsWay: false });
        this.add(taken);
        tellFailure(events, failure, apiOptions);
        throw failure;
      }
    }
    this.forget();
    await this.own.bringBack(isFree);
  }

  /** The cart says that it edits no order any more. */
  private hasHeard(): Promise<boolean> {
    const { cart } = this;
    return cart.init().then(
      () => !cart.editOrderId,
      () => false,
    );
  }

  /** What was meant for the order has reached the cart for the next one. More than the order had stays. */
  private takeBack(): void {
    const { cart, held, late } = this;
    const isLate = (key: string) => late[key] && held[key];
    const lines = cart.getLines().filter(({ id }) => isLate(id));
    if (!lines.length) return;
    const more = notOrdered(cart, held).filter(line => isLate(keyByLine(line)));
    void cart.removeLines(lines, true);
    this.add(more);
  }

  private add(lines: NewLine[]): void {
    if (lines.length) this.cart.addLines(lines, { cartLinesAddAlreadyFired: true }).catch(console.error);
  }

  private forget(): void {
    noteEnd();
    // Without a cart from before, the shopper goes on with that one, and it is their own.
    this.store = undefined;
    this.edit.owesOwnCart = false;
    this.edit.order = null;
    this.edit.sent = undefined;
    this.cart.endEdit();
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
