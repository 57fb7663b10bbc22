import { Injectable, Injector, inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Session } from '../../account/session';
import { Cart } from '../../cart/cart';
import { cartQuantities } from '../../cart/ordered-cart';
import { isPaying } from '../../cart/paying';
import type { ApiOptions } from '../../frame/api/types';
import { Events } from '../../frame/events';
import { inTab } from '../../frame/kept';
import { loadWithRetries, loadOrAlert } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { refreshWhenOld } from '../../frame/when-back';
import type { Attempt } from '../../payments/pending-orders';
import type { NewTimeSlot, Order } from '../types';
import type { CartSwap, Ending } from './cart-swap';
import { changeNote, editNote, isEditNoted, isReturnFromEditPending, migrateOldNote } from './edit-note';
import type { EditEntry } from './edit-entry';

/**
 * Knows which placed order is being edited, and begins and ends edits. An order is edited in a cart of its own, which
 * replaces the shopper's own cart during the edit. Most of the work is done by `EditEntry` and `CartSwap`, which are
 * loaded only when they are needed.
 *
 * Another device may begin or end an edit, too. This device notices that in the responses to its cart requests.
 * `docs/cart-sync.md` lists what it does then.
 */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /**
   * The order being edited, without the changes that the shopper makes in the cart. Null if there is none, or until it
   * is loaded.
   */
  order: Order | null = null;
  /** The last successful attempt to change a placed order. Undefined again once an edit has ended. */
  sent?: Attempt;
  /** Set while an edit is beginning: from the shopper's tap until the cart has opened with the order. */
  private entering?: Promise<void>;
  /** Set while `catchUpOnce` is resuming or ending an edit on this device. */
  private following?: Promise<void>;
  /**
   * Id of an order whose edit the shopper has closed right after the start of the app, before the cart was read.
   * `endOnceCartIsRead` then ends this edit.
   */
  leftId?: number;
  /** Resolves when `endOnceCartIsRead` has ended the edit that the shopper had closed. */
  private leaving?: Promise<unknown>;
  /**
   * Whether this tab has to switch back to the shopper's own cart, for example because an edit was interrupted by a
   * reload, or because the tab uses the cart for Pick & Go. `editNote()` doesn't tell this, because all tabs share it,
   * and another tab may still be editing an order.
   */
  owesOwnCart: boolean;
  /**
   * Whether the app is still in the branch of an order that was just updated, although that isn't the shopper's own
   * branch. It stays there while they read the confirmation.
   */
  isInBranchOfOrder = false;
  /** Whether the cart has been synchronised with the back end since the start or the last login. */
  private isSynchronised = false;

  constructor() {
    migrateOldNote();
    // If the login has expired during an edit, forgets which cart the shopper had before the edit. The back end offers
    // that cart again at the next login.
    if (editNote().orderId && !this.isLoggedIn) changeNote({ ownCartId: undefined });
    this.owesOwnCart = isReturnFromEditPending();
    // Another tab may already have switched back to the shopper's own cart, after an edit or Pick & Go. Then this tab
    // doesn't have to.
    addEventListener('storage', () => (this.owesOwnCart &&= isReturnFromEditPending()));
    this.events.on('cart.update.complete', () => (this.isSynchronised = true));
    // The cart is read again after a login, and may turn out to hold an order that is being edited.
    this.events.on('login', () => (this.isSynchronised = false));
    this.events.on('logout', () => {
      this.order = null;
      changeNote({ ownCartId: undefined });
      // During an edit, the device is set to the order's branch and area. After the logout, it has to return to the
      // shopper's own.
      this.owesOwnCart = isReturnFromEditPending();
    });
    refreshWhenOld(async () => this.order && (await this.refreshOrEndEdit(this.order)));
  }

  /** Whether an order is being edited, or is about to be because the shopper has tapped “Edit order”. */
  get isOn(): boolean {
    return !!(this.entering || this.orderId);
  }

  /** Id of the order being edited. After a reload, the cart knows it before the order is loaded. */
  get orderId(): number | undefined {
    return this.order?.id ?? this.cart.editOrderId ?? undefined;
  }

  /**
   * Whether the order being edited isn't loaded yet. Also true after a reload during an edit, until the cart has been
   * read and says whether the edit is still on.
   */
  get isOrderAwaited(): boolean {
    return !this.order && (!!this.cart.editOrderId || (!this.isSynchronised && isEditNoted()));
  }

  /** Whether the order being edited is being loaded. The shopper can't order anything until that is done. */
  get isOrderLoading(): boolean {
    return this.isOrderAwaited && !!this.following;
  }

  /**
   * Whether this order is being edited. Checks the cart, too: if another device ends the edit, `cart.editOrderId`
   * changes before `order` does.
   */
  isEditing({ id }: Order): boolean {
    return id === this.order?.id && id === this.cart.editOrderId;
  }

  /** The new slot that the shopper has chosen for the order being edited, if any. */
  get slot(): NewTimeSlot | null {
    return (this.order && editNote().slot) ?? null;
  }

  /** Asks the shopper whether to edit a placed order, and puts it into the cart. Rejects if the shopper declines. */
  askAndBeginEdit(order: Order): Promise<void> {
    return this.beginWithEditEntry(entry => entry.askAndBeginEdit(order));
  }

  /**
   * Begins to edit an order without asking, and opens the cart. If the app reloads for the order's branch, the cart
   * opens with the parameters `paramsAnew`.
   */
  beginEdit(orderId: number, paramsAnew?: RawParams): Promise<void> {
    return this.beginWithEditEntry(entry => entry.beginEdit(orderId, paramsAnew));
  }

  /**
   * Switches to a separate cart for Pick & Go, for shoppers in a branch. If an order is being edited, gives up that
   * edit first. `isWanted` is called right before the switch, and can prevent it by returning false.
   */
  async switchToPickAndGoCart(isWanted?: () => boolean): Promise<void> {
    await (await this.loadCartSwap()).switchToPickAndGoCart(isWanted);
  }

  private async refreshOrEndEdit(order: Order): Promise<void> {
    await (await this.loadEditEntry()).refreshOrEndEdit(order);
  }

  /**
   * Call this if the shopper closes an edit right after the start of the app, before the cart has been read. Ends the
   * edit as soon as that has happened, unless the shopper has begun to edit an order meanwhile.
   *
   * The edit ends as `tooLate`, although the order could still be changed: with `closed`, the cart would lose products
   * that the shopper adds in the meantime.
   */
  async endOnceCartIsRead(orderId: number): Promise<void> {
    this.leftId = orderId;
    await this.waitForOrder();
    const end = async () => (await this.loadCartSwap()).endEditOf(orderId, 'tooLate');
    if (this.leftId) await (this.leaving = quietly(end()));
    this.leftId = undefined;
  }

  private beginWithEditEntry(work: (entry: EditEntry) => Promise<void>): Promise<void> {
    this.leftId = undefined;
    const entry = async () => {
      // This device may still be resuming or ending an earlier edit. Waits until that is done.
      await Promise.all([quietly(this.following), this.leaving]);
      return loadOrAlert(this.injector, () => this.loadEditEntry());
    };
    return (this.entering ??= entry()
      .then(work)
      .finally(() => (this.entering = undefined)));
  }

  /** Ends the edit, and brings back the shopper's own cart. */
  async endEdit(how: Ending, apiOptions?: ApiOptions): Promise<void> {
    await (await this.loadCartSwap()).endOrderEdit(how, apiOptions);
  }

  /**
   * Whenever the cart has been synchronised, checks whether an edit has begun or ended on another device, or was
   * interrupted by a reload. If so, resumes or ends it here.
   */
  followCartUpdates(): void {
    this.events.on('cart.update.complete', () => void quietly(this.catchUpOnce()));
  }

  /**
   * Called when the back end's cart turns out to edit an order, because of another device or tab, or after a reload.
   * Returns whether this device joins that edit. Asks the shopper if necessary, and ends the edit if they decline.
   *
   * `taken` has the keys of lines that the back end has just removed from the cart because they are no longer sold.
   * Those of the order are put back, because a placed order keeps such products.
   */
  async joinOrEndEdit(orderId: number, cartId: number, taken: string[] = []): Promise<boolean> {
    if (taken.length) await (await this.loadEditEntry()).restoreUnsoldLines(orderId, cartId, taken);
    const { cartId: knownCartId = cartId, early, orderId: knownId } = editNote();
    // If the edit may have begun on this device, the shopper isn't asked whether to join it. Perhaps they are beginning
    // it right now, or began it before the app started or before they logged in.
    const isOurs = !!this.entering || !this.isSynchronised;
    const isOfOtherTab = !isOurs && orderId === knownId && cartId === knownCartId;
    const isMeant = isOurs || isOfOtherTab;
    if (this.isLoggedIn && (!isMeant || this.cart.isKeptSeparate))
      return (await this.loadEditEntry()).joinOrEndEdit(orderId);
    // This tab's lines were added before it knew of the edit in the other tab, so they don't belong to the order.
    if (isOfOtherTab) changeNote({ early: { ...early, ...cartQuantities(this.cart) } });
    return true;
  }

  /**
   * Makes sure that this device uses the right cart and branch, for example the shopper's own after an edit. Returns
   * whether that has changed the cart. If so, the caller should ignore the shopper's tap, because it was meant for the
   * cart as it was before.
   */
  async catchUpWithCart(): Promise<boolean> {
    this.owesOwnCart ||= this.isInBranchOfOrder && !!editNote().ownPlace;
    this.isInBranchOfOrder = false;
    const { isBehindCart } = this;
    // While the shopper's own cart is being brought back, `isBehindCart` is already false, but `following` is set.
    if (!isBehindCart && !this.following) return false;
    const wasOn = isBehindCart && !!this.orderId;
    const { serverCartId } = this.cart;
    await quietly(this.following);
    await this.catchUpOnce();
    return wasOn || this.isBehindCart || serverCartId !== this.cart.serverCartId;
  }

  /**
   * Returns the order being edited, or null if there is none. If the app has just started, waits until the cart has
   * been read, because only the cart tells whether an order is being edited.
   */
  async waitForOrder(): Promise<Order | null> {
    if (!this.order && !this.isSynchronised) await this.events.next('cart.update.complete');
    await quietly(this.catchUpOnce());
    return this.order;
  }

  private async catchUpOnce(): Promise<void> {
    if (this.isBehindCart)
      await (this.following ??= this.catchUpUntilCurrent().finally(() => (this.following = undefined)));
  }

  private async catchUpUntilCurrent(): Promise<void> {
    // If the edit that is beginning fails, the cart may have outdated data about it, so read the cart again.
    await this.entering?.catch(() => this.cart.init());
    while (this.isBehindCart) await (await this.loadEditEntry()).resumeOrEndEdit();
  }

  /** Whether the app uses another cart instead of the shopper's own, because of an edit or of Pick & Go. */
  get isOwnCartAside(): boolean {
    return !!editNote().ownCartId;
  }

  /**
   * Whether it is time to switch back to the shopper's own cart, because the edit is over or the shopper has left Pick
   * & Go.
   */
  get isOwnCartDue(): boolean {
    return this.owesOwnCart && !this.orderId && !this.isOrderingPickAndGo && this.cart.isSynced;
  }

  /**
   * Whether the shopper has scanned a shopping cart in a branch for Pick & Go, and is on the Pick & Go screen or a
   * payment screen. On all other screens, they get their own cart back.
   */
  private get isOrderingPickAndGo(): boolean {
    const destination = this.injector.get(Destination);
    const isFor = isPaying(destination) || destination.isAtOrGoingTo('app.pickAngGo');
    return !!inTab.getItem('zentaroScannedCart') && !!editNote().isInStore && isFor;
  }

  private get isBehindCart(): boolean {
    const isOther = (this.cart.editOrderId ?? undefined) !== this.order?.id;
    // If the login has expired during an edit, the shopper is a guest now, and can't continue the edit. `isOwnCartDue`
    // then makes this device leave the edit. Otherwise, what the guest adds to the cart would be lost at the next
    // login.
    return (isOther && this.isLoggedIn) || this.isOwnCartDue;
  }

  private get isLoggedIn(): boolean {
    return !!this.injector.get(Session).getUserLoginData();
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  private async loadCartSwap(): Promise<CartSwap> {
    const { CartSwap } = await loadOrAlert(this.injector, () => import('./cart-swap'));
    return this.injector.get(CartSwap);
  }

  private async loadEditEntry(): Promise<EditEntry> {
    const { EditEntry } = await loadWithRetries(() => import('./edit-entry'));
    return this.injector.get(EditEntry);
  }
}
