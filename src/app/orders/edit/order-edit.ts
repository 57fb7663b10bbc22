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
import { changeNote, editNote, isEditNoted, isReturnPending, migrateOldNote } from './edit-note';
import type { EditEntry } from './edit-entry';

/**
 * Knows which placed order is being edited. During the edit, the order's lines are in the server's cart.
 * `askAndBeginEdit` and `beginEdit` begin an edit, `endEdit` ends it. `EditEntry` asks the shopper and opens the cart.
 * `CartSwap` gives the order a cart of its own, and brings back the shopper's own cart after the edit. Both classes are
 * loaded when they are first needed.
 *
 * Another device may begin or end an edit in the same cart. This device notices that in the responses to its cart
 * requests. `joinOrEndEdit` decides whether this device joins such an edit, and `catchUpOnce` updates this device.
 * `docs/cart-sync.md` lists the cases.
 */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The order being edited, as it was placed. Null if there is none, or as long as it is being loaded. */
  order: Order | null = null;
  /** The attempt by which the changed order was sent successfully. Undefined again once the edit has ended. */
  sent?: Attempt;
  /** Set while an edit is beginning: from the shopper's tap until the order is in the cart. */
  private entering?: Promise<void>;
  /** Set while `catchUpOnce` updates this device, because an edit has begun or ended in the server's cart. */
  private following?: Promise<void>;
  /**
   * Id of an order whose edit the shopper has left right after the start of the app, before the cart was read.
   * `endOnceCartIsRead` ends this edit.
   */
  leftId?: number;
  /** Set while `endOnceCartIsRead` is ending the edit of the order `leftId`. */
  private leaving?: Promise<unknown>;
  /**
   * Whether this tab has to bring back the shopper's own cart, because the page was closed during an edit, or because
   * the shopper uses the Pick & Go cart. The stored note alone can't tell, because another tab may still be editing an
   * order.
   */
  owesOwnCart: boolean;
  /** Whether the cart has been synchronised with the server since the start or the last login. */
  private isSynchronised = false;

  constructor() {
    migrateOldNote();
    // The login has expired during an edit. Forgets the shopper's own cart, because the back end offers it again at the
    // next login.
    if (editNote().orderId && !this.isLoggedIn) changeNote({ ownCartId: undefined });
    this.owesOwnCart = isReturnPending();
    // If another tab has brought back the shopper's own cart, this tab doesn't have to do so any more.
    addEventListener('storage', () => (this.owesOwnCart &&= isReturnPending()));
    this.events.on('cart.update.complete', () => (this.isSynchronised = true));
    // The cart is read again after a login, and may turn out to hold an order that is being edited.
    this.events.on('login', () => (this.isSynchronised = false));
    this.events.on('logout', () => {
      this.order = null;
      changeNote({ ownCartId: undefined });
      // The device may still be set to the order's branch and area, and has to return to the shopper's.
      this.owesOwnCart = isReturnPending();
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
   * Whether this order is being edited. The cart has to agree, because it is updated first if another device ends the
   * edit.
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
   * Switches to a separate Pick & Go cart, for what the shopper packs in the store. If an order is being edited, gives
   * up that edit first. `isWanted` is called right before the switch, and can prevent it by returning false.
   */
  async switchToPickAndGoCart(isWanted?: () => boolean): Promise<void> {
    await (await this.loadCartSwap()).switchToPickAndGoCart(isWanted);
  }

  private async refreshOrEndEdit(order: Order): Promise<void> {
    await (await this.loadEditEntry()).refreshOrEndEdit(order);
  }

  /**
   * After a start, waits until the cart has been read, and then calls `end`, which has to end the edit of this order.
   * Doesn't call it if the shopper begins to edit an order before that.
   */
  async endOnceCartIsRead(orderId: number, end: () => Promise<void>): Promise<void> {
    this.leftId = orderId;
    await this.waitForOrder();
    if (this.leftId) await (this.leaving = quietly(end()));
    this.leftId = undefined;
  }

  private beginWithEditEntry(work: (entry: EditEntry) => Promise<void>): Promise<void> {
    this.leftId = undefined;
    const entry = async () => {
      // Waits until `catchUpOnce` and `endOnceCartIsRead` are done with an earlier edit. Later calls of `catchUpOnce`
      // wait until the new edit has begun.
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
   * After each response for the cart, checks whether an edit has begun or ended on another device, or was interrupted
   * by a reload.
   */
  followCartUpdates(): void {
    this.events.on('cart.update.complete', () => void quietly(this.catchUpOnce()));
  }

  /**
   * Returns whether this device joins an edit that another device or tab has begun in the server's cart. `taken` are
   * the keys of lines that the server has removed because they are no longer sold. They belong to the order, so they
   * are put back first.
   */
  async joinOrEndEdit(orderId: number, cartId: number, taken: string[] = []): Promise<boolean> {
    if (taken.length) await (await this.loadEditEntry()).restoreUnsoldLines(orderId, cartId, taken);
    const { cartId: knownCartId = cartId, early, orderId: knownId } = editNote();
    // Don't ask a shopper who is just beginning an edit on this device, or who may have begun one before a reload.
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
   * Updates this device if an edit has begun or ended elsewhere, or if the shopper's own cart has to come back. Returns
   * true in these cases. The caller should then stop, because the shopper's tap was meant for a different cart. Rejects
   * if the update fails.
   */
  async catchUpWithCart(): Promise<boolean> {
    if (!this.isBehindCart) return false;
    await quietly(this.following);
    await this.catchUpOnce();
    return true;
  }

  /** Returns the order being edited. After a start, waits until the cart has been read. */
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

  /** Whether the shopper's own cart is still set aside, because of an edit or of Pick & Go. */
  get isOwnCartAside(): boolean {
    return !!editNote().ownCartId;
  }

  /**
   * Whether the shopper's own cart has yet to be brought back, now that the edit is over or the shopper has left Pick &
   * Go.
   */
  get isOwnCartDue(): boolean {
    return this.owesOwnCart && !this.orderId && !this.isOrderingPickAndGo && this.cart.isSynced;
  }

  /**
   * Whether the shopper is ordering what they packed in the store (Pick & Go). On other screens, they get their own
   * cart back.
   */
  private get isOrderingPickAndGo(): boolean {
    const destination = this.injector.get(Destination);
    const isFor = isPaying(destination) || destination.isAtOrGoingTo('app.pickAngGo');
    return !!inTab.getItem('zentaroScannedCart') && !!editNote().isInStore && isFor;
  }

  private get isBehindCart(): boolean {
    const isOther = (this.cart.editOrderId ?? undefined) !== this.order?.id;
    // `isOwnCartDue` counts for guests, too, because their login may have expired during an edit. Otherwise, what they
    // add now would be lost at the next login.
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
