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
import { changeNote, editNote, isReturnFromEditPending, noteEdit, noteEditEnd, replaceNote } from './edit-note';
import { isOrderEditable } from './edit-policy';
import { OrderEdit } from './order-edit';
import { OwnCart } from './own-cart';

/**
 * How an edit ends:
 * - `saved`: The changed order has been sent.
 * - `givenUp`: The shopper has cancelled the edit, so the order stays as it was placed. If the back end can't be
 *   notified, the edit goes on.
 * - `replaced`: Like `givenUp`, but another edit begins next. The app stays in the branch of the order until then,
 *   because a reload would keep the next edit from beginning.
 * - `closed`: The shopper has closed the dialog for editing the order, which also cancels the edit. It ends even if the
 *   back end can't be notified.
 * - `tooLate`: The order can't be changed any more, or another device has changed it. Products that the shopper has
 *   added to it stay in the cart for the next order. If the order can't be changed any more, `givenUp` and `closed`
 *   count as `tooLate`, too.
 * - `elsewhere`: Another device or tab has ended the edit.
 */
export type Ending = 'saved' | 'givenUp' | 'replaced' | 'closed' | 'tooLate' | 'elsewhere';

const SILENT = { hideError: true };
/**
 * When an edit begins, how long to wait at most, in milliseconds, until lines are removed from the shopper's own cart.
 */
const DROPS_WITHIN = 5000;

/**
 * Ignores that the cart doesn't exist any more, because another tab may have ended the edit and deleted the cart.
 * Throws any other failure again.
 */
const throwUnlessGone = (failure: unknown): void => {
  if (!isNotFound(failure)) throw failure;
};

/**
 * Gives an order that is being edited a cart of its own, and brings back the shopper's own cart when the edit ends.
 * Does the same for the products that a shopper chooses in a branch (Pick & Go).
 *
 * `docs/cart-sync.md` lists the states of an edit, and what happens if another device begins or ends one.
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

  /** The quantities in the cart when it was last synchronised during the edit. At first, those in the order. */
  private held: OrderedCart['quantities'] = {};
  /** Keys of lines that were changed here, but reached the back end only after another device had ended the edit. */
  private late: Record<string, boolean> = {};
  /**
   * The cart for what the shopper chooses in a branch (Pick & Go). `note` is a copy of the stored `editNote`, which
   * contains the id of the shopper's own cart.
   */
  private store = editNote().isInStore ? { cartId: storedCartId(), note: editNote() } : undefined;
  /** Set while steps that change the cart are running or waiting. Settles after the last one. */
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
   * Begins the edit. Also removes the lines `given` from the shopper's own cart. The shopper has agreed to that in a
   * dialog.
   */
  beginOrderEdit(orderId: number, given: CartLine[] = []): Promise<Order> {
    return this.runAfterOthers(async () => {
      const order = await this.reopenInNewCart(orderId);
      const dropped = given.length ? quietly(this.own.removeSeenLines(given)) : undefined;
      // If the order is from another branch, the app is about to reload, which would cancel the removal of these lines.
      // So waits for the removal first.
      if (order.branchId !== this.chosen.branch?.id) await Promise.race([dropped, wait(DROPS_WITHIN)]);
      return order;
    });
  }

  /** Sets the order that is being edited in the cart, whichever device has begun the edit. */
  setEditedOrder(order: Order): void {
    noteEdit(order, this.cart.serverCartId);
    // `cartId` changes whenever the order is updated. Keeps the value from the beginning of the edit, so that the
    // checkout notices if another device has updated the order since.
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

  /** See `OrderEdit.switchToPickAndGoCart`. */
  async switchToPickAndGoCart(isWanted = () => true): Promise<void> {
    const { cart, edit } = this;
    if (edit.orderId) await this.endOrderEdit('givenUp', SILENT);
    await this.runAfterOthers(async () => {
      const { store } = this;
      if (store?.cartId && store.cartId === cart.serverCartId) {
        // The app already uses the Pick & Go cart. To switch back later, it needs the id of the shopper's own cart in
        // `editNote`. Another tab may have removed that id, so stores it again.
        if (!isReturnFromEditPending()) replaceNote(store.note);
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
      // The order's products have yet to be added to the new cart. What it contains now was added by the shopper
      // meanwhile, and doesn't belong to the order.
      changeNote({ early: { ...editNote().early, ...cartQuantities(cart) } });
      this.setEditedOrder(order);
    } catch (failure) {
      const mayBeOn =
        !!cart.serverCartId && (await this.sendEditRequest('cancelEdit', orderId, SILENT).then(() => false, isOutage));
      if (mayBeOn) {
        // The edit couldn't be cancelled, so the back end may still be editing the order. Reads the cart to find out.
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
   * Ends the edit after the changed order has been sent. What the shopper has added to the cart since then is for the
   * next order.
   */
  async finishSavedEdit(sent = this.edit.sent): Promise<void> {
    const { cart, edit, orders, user } = this;
    // The caller doesn't have to wait until the shopper's own cart is back.
    void this.runAfterOthers(async () => {
      if (sent ? sent.cartId === cart.serverCartId : edit.order) beginNextCart(cart, sent?.quantities);
      this.clearEditState();
    })
      .then(() => this.waitUntilConfirmationLeft())
      .then(() => this.runAfterOthers(() => this.own.restorePlaceAndCart()));
    // The cached last order is out of date.
    orders.lastOrder = null;
    if (user.isCreditCustomer) await user.refresh();
  }

  /**
   * If the app has to reload for the shopper's own branch, waits until the shopper has left the screen where they read
   * what has become of the order: the cart or, if they had to pay, the payment screens. If they edit an order again
   * there, also waits for the end of that edit.
   */
  private async waitUntilConfirmationLeft(): Promise<void> {
    const { destination, edit, own } = this;
    if (!own.isInOtherBranch) return;
    edit.isInBranchOfOrder = true;
    let wasPaying: boolean;
    do {
      wasPaying = isPaying(destination);
      // Also resolves when a dialog closes on the cart's screen.
      await destination.nextArrival();
    } while (edit.orderId || isPaying(destination) || (!wasPaying && destination.isAtOrGoingTo('app.cart')));
    edit.isInBranchOfOrder = false;
  }

  private async cancelOrderEdit(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    const { cart, events } = this;
    const { order } = this.edit;
    const orderId = cart.editOrderId!;
    const isTooLate = how === 'tooLate' || (!!order && !isOrderEditable(order));
    const endsAnyway = isTooLate || how === 'closed';
    // The quantities that are removed from the cart when the edit ends. All else in the cart is for the next order, and
    // so is what the shopper adds from now on.
    const ordered =
      isTooLate && order ? orderQuantities(order) : quantitiesBeyond(cartQuantities(cart), editNote().early ?? {});
    let taken: NewLine[] = [];
    let isFree = true;
    try {
      // If there is no network, this fails before anything is changed.
      if (!endsAnyway) await cart.init().catch(throwUnlessGone);
      // Removes the order's products from the cart before the back end ends the edit. If the app is closed in between,
      // the order is still being edited, so the next start continues the edit. `isOnItsWay` tells it to add the
      // products again.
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
    // If the next edit doesn't begin after all, the app still has to return to the shopper's own branch.
    this.edit.owesOwnCart = how === 'replaced';
    await this.own.restorePlaceAndCart(isFree, how === 'replaced');
  }

  /** Reads the back end's cart, and returns whether the edit has ended. Returns false if the cart can't be read. */
  private rereadWhetherEnded(): Promise<boolean> {
    const { cart } = this;
    return cart.init().then(
      () => !cart.editOrderId,
      () => false,
    );
  }

  /**
   * Another device may end the edit while this device is sending a change to a product of the order. The change then
   * puts the product back into the cart. Removes it there, except for the quantity that the change has added.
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
    // If the shopper's own cart no longer exists, they keep the Pick & Go cart instead. Forgets its id, so that the
    // next purchase with Pick & Go gets a new cart.
    this.store = undefined;
    this.edit.owesOwnCart = false;
    this.edit.order = null;
    this.edit.sent = undefined;
    this.cart.endEdit();
  }

  /**
   * Ends an edit that another device has begun in the back end's cart. The products that this device shows stay in the
   * cart.
   */
  async endOtherDevicesEdit(orderId: number): Promise<void> {
    const { cart, edit, orders } = this;
    const ignoreRefusal = (failure: unknown) => {
      if (isOutage(failure)) throw failure;
    };
    // First stores that the lines on this device will replace those in the back end's cart, because the page may be
    // closed during the requests.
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
