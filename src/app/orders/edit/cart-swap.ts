import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Cart } from '../../cart/cart';
import {
  type OrderedCart,
  beginNextCart,
  quantitiesBeyond,
  linesBeyond,
  cartQuantities,
  orderQuantities,
} from '../../cart/ordered-cart';
import { keyByLine } from '../../cart/line';
import { isPaying } from '../../cart/paying';
import { storedCartId } from '../../cart/sync/stored-cart';
import type { CartLine, NewLine } from '../../cart/types';
import { Api } from '../../frame/api/api';
import { isNotFound, isOutage, outageText } from '../../frame/api/outage';
import { alertFailure } from '../../frame/api/tell-failure';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { wait } from '../../frame/wait';
import { Orders } from '../orders';
import type { Order } from '../types';
import { changeNote, editNote, isReturnPending, noteEdit, noteEditEnd, replaceNote } from './edit-note';
import { isOrderEditable } from './edit-policy';
import { OrderEdit } from './order-edit';
import { OwnCart } from './own-cart';

/**
 * How an edit ends:
 * - `saved`: the change has been sent, and the order is updated;
 * - `givenUp`: the order stays as it was placed. If the back end can't be notified, this fails, and the edit goes on;
 * - `closed`: the shopper has closed the dialog of the edit. Like `givenUp`, but always ends the edit;
 * - `tooLate`: the order can't be changed any more. Ends like `closed`, but products beyond the order stay in the cart;
 * - `elsewhere`: another device or tab has ended the edit.
 */
export type Ending = 'saved' | 'givenUp' | 'closed' | 'tooLate' | 'elsewhere';

const SILENT = { hideError: true };
/**
 * How long the app waits at most, in milliseconds, for the removal of the lines that the shopper has agreed to lose.
 */
const DROPS_WITHIN = 5000;

/**
 * Throws the failure again, unless the cart doesn't exist any more. Another tab may have ended the edit and deleted it.
 */
const throwUnlessGone = (failure: unknown): void => {
  if (!isNotFound(failure)) throw failure;
};

/**
 * Edits a placed order in a cart of its own, while the shopper's own cart is set aside. `docs/cart-sync.md` lists the
 * states of an edit. Each device compares the server's cart with its own note of the edit (`editNote`):
 *
 *     the cart edits       and contains    which means
 *     the noted order      products        The order is being changed, on this device or another one.
 *     the noted order      nothing         The edit is beginning or ending, or was interrupted meanwhile. This device
 *                                          adds the order's products, unless the shopper has removed them here.
 *     another order        anything        Another device is editing an order.
 *     no order             anything        The products are for the next order. They are added to the shopper's own
 *                                          cart, if that still exists.
 *
 * When another device ends the edit, this device leaves the products in the cart alone. It only removes those that it
 * was just sending for the order, because they may have reached the cart after the end of the edit.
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

  /** The quantities that the cart had when it was last synchronised during the edit. */
  private held: OrderedCart['quantities'] = {};
  /** Keys of lines that were changed here, but reached the server only after another device had ended the edit. */
  private late: Record<string, boolean> = {};
  /**
   * The Pick & Go cart, for what the shopper packs in the store, and the note that was stored when it replaced their
   * own cart.
   */
  private store = editNote().isInStore ? { cartId: storedCartId(), note: editNote() } : undefined;
  /** The swap in progress. The next one waits for it. */
  private turn?: Promise<unknown>;

  constructor() {
    this.events.on('cart.update.complete', sent => {
      if (!this.edit.order) return;
      if (!this.cart.editOrderId) Object.assign(this.late, sent);
      else if (!this.turn) this.held = cartQuantities(this.cart);
    });
  }

  get isSwapping(): boolean {
    return !!this.turn;
  }

  /**
   * Begins the edit, and removes the lines `given` from the shopper's own cart, because the shopper has agreed to lose
   * them.
   */
  beginOrderEdit(orderId: number, given: CartLine[] = []): Promise<Order> {
    return this.runAfterOthers(async () => {
      const order = await this.reopenInNewCart(orderId);
      const dropped = given.length ? quietly(this.own.removeSeenLines(given)) : undefined;
      // If the order is from another branch, the app is about to reload, which would cancel the removal.
      if (order.branchId !== this.chosen.branch?.id) await Promise.race([dropped, wait(DROPS_WITHIN)]);
      return order;
    });
  }

  /** Notes that the cart edits this order, whichever device has begun the edit. */
  setEditedOrder(order: Order): void {
    noteEdit(order, this.cart.serverCartId);
    // Another device may have updated the order since the edit began. The old cart id lets the checkout notice that.
    order.cartId = editNote().madeFrom;
    this.edit.owesOwnCart = false;
    this.held = orderQuantities(order);
    this.late = {};
    this.edit.order = order;
    this.cart.beginEdit(order.id);
  }

  endOrderEdit(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    if (how === 'saved') return this.finishSavedEdit();
    // The order may have been changed or cancelled elsewhere, which also changes how much credit the shopper has left.
    if (how !== 'givenUp' && this.user.isCreditCustomer) void this.user.refresh();
    return this.runAfterOthers(async () => {
      if (how !== 'elsewhere' && this.cart.editOrderId) return this.cancelOrderEdit(how, apiOptions);
      if (this.edit.order) this.removeLateLines();
      else if (!this.edit.isOwnCartDue) return;
      this.clearEditState();
      await this.own.restorePlaceAndCart();
    });
  }

  /** Ends the edit if this is the order being edited. */
  async endEditOf(orderId: number, how: Ending): Promise<void> {
    if (orderId === this.edit.orderId) await this.endOrderEdit(how);
  }

  /**
   * Switches to a separate Pick & Go cart, for what the shopper packs in the store. If an order is being edited, gives
   * up that edit first. `isWanted` is called right before the switch, and can prevent it by returning false.
   */
  async switchToPickAndGoCart(isWanted = () => true): Promise<void> {
    const { cart, edit } = this;
    if (edit.orderId) await this.endOrderEdit('givenUp', SILENT);
    await this.runAfterOthers(async () => {
      const { store } = this;
      if (store?.cartId && store.cartId === cart.serverCartId) {
        // The app already uses the Pick & Go cart. If another tab has returned to the shopper's own cart and deleted
        // the note, stores the note again, because this tab has to return there, too.
        if (!isReturnPending()) replaceNote(store.note);
        edit.owesOwnCart = true;
        return;
      }
      if (!isWanted()) return;
      // Sends the latest changes to the shopper's own cart before this device leaves it.
      if (!cart.isSynced) await cart.init();
      this.own.setAside({ isInStore: true });
      edit.owesOwnCart = true;
      await cart.createCart();
      this.store = { cartId: cart.serverCartId, note: editNote() };
    });
  }

  /** Runs `step`, which changes the cart, as soon as all earlier steps are done. */
  runAfterOthers<T>(step: () => Promise<T>): Promise<T> {
    const result = this.turn ? this.turn.then(step) : step();
    const clearTurn = () => {
      if (this.turn === turn) this.turn = undefined;
    };
    const turn: Promise<void> = result.then(clearTurn, clearTurn);
    this.turn = turn;
    return result;
  }

  private async reopenInNewCart(orderId: number): Promise<Order> {
    const { cart, edit } = this;
    this.own.setAside({ orderId, isOnItsWay: true });
    try {
      await cart.createCart().catch((failure?: Partial<RequestError>) => {
        void this.design.alert(outageText(failure?.statusCode));
        throw failure;
      });
      await this.sendEditRequest('reopen', orderId);
      const order = await this.orders.getOrderDetails(orderId);
      // The order's products aren't in the cart yet, so all that it holds now doesn't belong to the order.
      changeNote({ early: { ...editNote().early, ...cartQuantities(cart) } });
      this.setEditedOrder(order);
    } catch (failure) {
      const mayBeOn =
        !!cart.serverCartId && (await this.sendEditRequest('cancelEdit', orderId, SILENT).then(() => false, isOutage));
      if (mayBeOn) {
        // The back end may have begun the edit all the same. The response to this request tells whether it has.
        edit.owesOwnCart = true;
        quietly(cart.init());
      } else {
        this.clearEditState();
        await this.own.restorePlaceAndCart();
      }
      throw failure;
    }
    this.events.emit('orderEdit', edit.order!);
    return edit.order!;
  }

  /**
   * Ends the edit after the order has been changed to what was `sent`. What the shopper has added since then is for the
   * next order.
   */
  async finishSavedEdit(sent = this.edit.sent): Promise<void> {
    const { cart, edit, orders, user } = this;
    // The caller doesn't have to wait until the shopper's own cart is back.
    void this.runAfterOthers(async () => {
      if (sent ? sent.cartId === cart.serverCartId : edit.order) beginNextCart(cart, sent?.quantities);
      this.clearEditState();
    })
      .then(() => this.waitUntilResultRead())
      .then(() => this.runAfterOthers(() => this.own.restorePlaceAndCart()));
    // The cached last order is out of date.
    orders.lastOrder = null;
    if (user.isCreditCustomer) await user.refresh();
  }

  /**
   * If the app has to reload for the shopper's own branch, waits until the shopper has left the payment screens, where
   * they read what has become of the order.
   */
  private async waitUntilResultRead(): Promise<void> {
    const { branchId = this.chosen.branch?.id } = editNote().ownPlace ?? {};
    if (branchId === this.chosen.branch?.id) return;
    do await this.destination.nextArrival();
    while (isPaying(this.destination));
  }

  private async cancelOrderEdit(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    const { cart, events } = this;
    const { order } = this.edit;
    const orderId = cart.editOrderId!;
    const isTooLate = how === 'tooLate' || (!!order && !isOrderEditable(order));
    const endsAnyway = isTooLate || how === 'closed';
    // The quantities that belong to the order. All else in the cart is for the next order, and so is what the shopper
    // adds from now on.
    const ordered =
      isTooLate && order ? orderQuantities(order) : quantitiesBeyond(cartQuantities(cart), editNote().early ?? {});
    let taken: NewLine[] = [];
    let isFree = true;
    try {
      // If there is no network, this fails before anything is changed.
      if (!endsAnyway) await cart.init().catch(throwUnlessGone);
      // If the app is closed from here on, the order's products are added again after the next start.
      changeNote({ isEndedHere: true, isOnItsWay: true });
      const left = linesBeyond(cart, ordered);
      taken = linesBeyond(cart, quantitiesBeyond(cartQuantities(cart), ordered));
      void cart.clear();
      this.addIfAny(left);
      await (endsAnyway ? quietly(cart.init()) : cart.init());
      await this.sendEditRequest('cancelEdit', orderId, SILENT);
    } catch (failure) {
      if (isNotFound(failure)) beginNextCart(cart, {});
      else if (endsAnyway) isFree = false;
      // If there was no response, the back end may still have ended the edit.
      else if (!isOutage(failure) || !(await this.rereadWhetherEnded())) {
        changeNote({ isEndedHere: false, isOnItsWay: false });
        this.addIfAny(taken);
        alertFailure(events, failure, apiOptions);
        throw failure;
      }
    }
    this.clearEditState();
    await this.own.restorePlaceAndCart(isFree);
  }

  /** Reads the cart, and returns whether it has stopped editing the order. */
  private rereadWhetherEnded(): Promise<boolean> {
    const { cart } = this;
    return cart.init().then(
      () => !cart.editOrderId,
      () => false,
    );
  }

  /**
   * Removes products that were meant for the order, but reached the server only after the edit had ended. If the cart
   * now has more of them than during the edit, the difference stays.
   */
  private removeLateLines(): void {
    const { cart, held, late } = this;
    const isLate = (key: string) => late[key] && held[key];
    const lines = cart.getLines().filter(({ id }) => isLate(id));
    if (!lines.length) return;
    const more = linesBeyond(cart, held).filter(line => isLate(keyByLine(line)));
    void cart.removeLines(lines, true);
    this.addIfAny(more);
  }

  private addIfAny(lines: NewLine[]): void {
    if (lines.length) this.cart.addLines(lines, { cartLinesAddAlreadyFired: true }).catch(console.error);
  }

  private clearEditState(): void {
    noteEditEnd();
    // If the shopper has no other cart, the Pick & Go cart becomes their own. So the next Pick & Go mustn't use it
    // again.
    this.store = undefined;
    this.edit.owesOwnCart = false;
    this.edit.order = null;
    this.edit.sent = undefined;
    this.cart.endEdit();
  }

  /** Ends an edit that another device has begun in this cart. On this device, the cart stays as it is. */
  async endOtherDevicesEdit(orderId: number): Promise<void> {
    const { cart, edit, orders } = this;
    const ignoreRefusal = (failure: unknown) => {
      if (isOutage(failure)) throw failure;
    };
    // Stores the decision before the request is sent, because the page may be closed meanwhile.
    cart.keepSeparate();
    if (edit.order) void this.endOrderEdit('elsewhere');
    const order = await orders.getOrderDetails(orderId, SILENT).catch(ignoreRefusal);
    if (order) cart.keepSeparate(orderQuantities(order));
    await this.sendEditRequest('cancelEdit', orderId, SILENT).catch(ignoreRefusal);
  }

  private async sendEditRequest(
    step: 'reopen' | 'cancelEdit',
    orderId: number,
    apiOptions?: ApiOptions,
  ): Promise<void> {
    const url = `/retailers/:rid/users/:uid/orders/${orderId}/${step}/${this.cart.serverCartId}`;
    await this.api.request({ method: 'PATCH', url }, apiOptions);
  }
}
