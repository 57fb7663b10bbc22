import { Injectable, inject } from '@angular/core';
import { type RawParams, StateService } from '@uirouter/angular';
import { BranchChoice } from '../../areas/branch-choice';
import { DeliveryMode } from '../../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TYPES } from '../../areas/enums';
import { ActiveLines, SourceLine, copyToNewLine } from '../../cart/active-lines';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { SOURCES } from '../../cart/enums';
import { roundQuantity, keyByLine } from '../../cart/line';
import { quantitiesBeyond, cartQuantities, orderQuantities } from '../../cart/ordered-cart';
import { isPaying } from '../../cart/paying';
import type { CartLine } from '../../cart/types';
import { CartExchange } from '../../cart/sync/cart-exchange';
import { toServerLine } from '../../cart/sync/server-line';
import { readCartAgain } from '../../cart/sync/settled';
import { Tree } from '../../catalog/categories/tree';
import { retryOutages } from '../../frame/api/at-last';
import { outageText } from '../../frame/api/outage';
import type { ApiOptions } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { Destination } from '../../frame/routing/destination';
import { isOrderEditable } from './edit-policy';
import { OrderAttempt } from '../../payments/order-attempt';
import { CartSwap, type Ending } from './cart-swap';
import { changeNote, editNote } from './edit-note';
import { OrderEdit } from './order-edit';
import { Orders } from '../orders';
import { OwnCart } from './own-cart';
import { SlotChange } from './slot-change';
import type { Order, OrderLine } from '../types';

const CHOICE = { focusOnOpen: false, clickOutsideToClose: false };

/** Begins, joins and resumes edits of orders. Asks the shopper if necessary, and opens the cart with the order. */
@Injectable({ providedIn: 'root' })
export class EditEntry {
  private readonly activeLines = inject(ActiveLines);
  private readonly ageCheck = inject(AgeCheck);
  private readonly attempt = inject(OrderAttempt);
  private readonly branchChoice = inject(BranchChoice);
  private readonly cart = inject(Cart);
  private readonly carts = inject(CartSwap);
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly destination = inject(Destination);
  private readonly orders = inject(Orders);
  private readonly own = inject(OwnCart);
  private readonly server = inject(CartExchange);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);
  private readonly tree = inject(Tree);

  /**
   * Asks the shopper whether to edit the order. If they agree, the order replaces what is in the cart, and the cart
   * opens. If the order is already being edited, only opens the cart.
   */
  async askAndBeginEdit({ id }: Order): Promise<void> {
    if (!(await this.mayBeginOrOpenCart(id))) return;
    // The dialog warns the shopper if products in the cart will be lost. Reads the cart first, because another device
    // may have added some.
    await this.readCartOrAlert();
    const load = () => import('./edit-order-dialog').then(m => m.EditOrderDialog);
    let reopened: Promise<Order> | undefined;
    const edit = () => {
      // The shopper has just agreed in the dialog that the lines in their cart are removed. Copies these lines, because
      // their quantities may change before that. If another order is being edited, the cart shows that order's lines
      // instead of the shopper's own, so there is nothing to remove.
      const given = this.edit.orderId ? [] : this.cart.getLines().map(line => ({ ...line }));
      return (reopened = this.replaceEdit(id, given));
    };
    const order = this.design.dialog<unknown, Order>({ load, inputs: { edit }, ...CHOICE }).catch(reason => {
      // The shopper may close the dialog with “back” or Escape after they have confirmed. The edit begins all the same,
      // so waits for it.
      if (reopened) return reopened;
      throw reason;
    });
    await this.openCartWith(await order);
  }

  /** Begins to edit the order without asking, and opens the cart. */
  async beginEdit(orderId: number, paramsAnew?: RawParams): Promise<void> {
    if (await this.mayBeginOrOpenCart(orderId)) await this.openCartWith(await this.replaceEdit(orderId), paramsAnew);
  }

  /**
   * Returns whether a new edit may begin. If this order is already being edited, returns false and opens the cart,
   * which keeps the shopper's changes. Rejects if the result of the shopper's last order isn't known yet, or if the app
   * has only now found out that it was placed.
   */
  private async mayBeginOrOpenCart(orderId: number): Promise<boolean> {
    const { attempt, edit } = this;
    if (edit.order?.id === orderId) {
      await this.openCartWith(edit.order);
      return false;
    }
    // `settleOrShowPending` has already told the shopper about their last order, so this rejects without a reason.
    if (!(await attempt.settleOrShowPending())) throw undefined;
    return true;
  }

  private async readCartOrAlert(): Promise<void> {
    if (await readCartAgain(this.cart, this.events)) return;
    void this.design.alert(outageText());
    throw undefined;
  }

  /**
   * Begins the edit. If another order is being edited, ends that edit first. If another device is already editing this
   * order, keeps what that device has changed.
   */
  private async replaceEdit(orderId: number, given?: CartLine[]): Promise<Order> {
    const { cart, carts } = this;
    // Another device may have begun to edit a different order in this cart meanwhile. That edit has to end first.
    await this.readCartOrAlert();
    if (cart.editOrderId === orderId) return this.loadAndSetEditedOrder(orderId);
    await carts.endOrderEdit('replaced');
    if (!cart.isSynced) await this.readCartOrAlert();
    return carts.beginOrderEdit(orderId, given);
  }

  /**
   * Returns whether this device joins an edit that another device has begun in this cart. If the shopper declines, ends
   * that edit.
   */
  async joinOrEndEdit(orderId: number): Promise<boolean> {
    const { cart, carts, events } = this;
    // This device has no cart. Its request has only found the cart in which another device edits an order. That cart
    // stays with the other device, and this device gets a new one later.
    if (!cart.serverCartId) return false;
    // The edit isn't another device's: this device is just beginning or ending it.
    if (carts.isSwapping) return true;
    if (cart.isKeptSeparate || !(await this.askToMergeIntoOrder())) {
      await carts.endOtherDevicesEdit(orderId);
      return false;
    }
    const order = await this.orders.getOrderDetails(orderId);
    carts.setEditedOrder(order);
    void events.next('cart.update.complete').then(() => this.openCartWith(order));
    return true;
  }

  /**
   * Puts lines of the order back into the back end's cart. The back end has removed them because they are no longer
   * sold. Devices that know of the edit ask the back end to keep such lines, but this device didn't know of it yet.
   */
  async restoreUnsoldLines(orderId: number, cartId: number, keys: string[]): Promise<void> {
    const { lines = [] } = await retryOutages(() => this.orders.getOrderDetails(orderId, { fireAndForgot: true }));
    const taken = lines
      .flatMap(line => (line.product ? copyToNewLine(line) : []))
      .filter(line => keys.includes(keyByLine(line)));
    await this.server.patchOtherCart(
      cartId,
      taken.map(line => toServerLine(line as CartLine)),
    );
  }

  private async askToMergeIntoOrder(): Promise<boolean> {
    // A shopper who is paying is placing a new order. Don't merge it into the order being edited.
    if (isPaying(this.destination) && !this.state.is('app.cart.checkout.finish')) return false;
    const load = () => import('./update-order-dialog').then(m => m.UpdateOrderDialog);
    return this.design.dialog<unknown, boolean>({ load, ...CHOICE, escapeToClose: false });
  }

  /** Resumes the edit if the back end's cart still edits an order. Otherwise, ends the edit on this device, too. */
  async resumeOrEndEdit(): Promise<void> {
    const { cart, edit } = this;
    if (cart.editOrderId) return this.resumeEdit(cart.editOrderId);
    const isNews = !!edit.order && !editNote().isEndedHere;
    const text = 'Note! It seems you have finished editing your order on a different device/browser.';
    await this.endAndExplain('elsewhere', isNews ? text : undefined);
  }

  /** Ends the edit, and shows the reason while the shopper's own cart is being brought back. */
  private async endAndExplain(how: Ending, reason?: string): Promise<void> {
    const told = reason && this.design.alert(reason);
    await this.carts.endOrderEdit(how);
    await told;
  }

  /**
   * Reads the order's status, because the store may have moved, collected or delivered the order since it was loaded.
   * Ends the edit if the order can no longer be changed, unless the shopper is paying.
   */
  async refreshOrEndEdit(order: Order): Promise<void> {
    const now = await this.orders.getOrderStatus(order.id);
    const { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay } = now;
    if (shippingTimeFrom) Object.assign(order, { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay });
    // Don't interrupt a shopper who is paying for the change. If it is too late, they are told when the change is sent.
    if (!this.edit.isEditing(order) || isOrderEditable({ ...order, ...now }) || isPaying(this.destination)) return;
    await this.endAsTooLate();
  }

  private endAsTooLate(): Promise<void> {
    return this.endAndExplain('tooLate', 'Your order can no longer be changed');
  }

  /** Resumes an edit that the back end's cart knows of, but this device doesn't, for example after a reload. */
  private async resumeEdit(orderId: number): Promise<void> {
    // Closes the alert if the edit ends in another tab or on another device.
    const until = this.events.next('cart.editOrderId.change');
    const content = 'Note! You in the middle of editing order';
    const isLeft = () => this.edit.leftId === orderId;
    if (!this.config.preventDialogsOnLoad && !isLeft()) await this.design.alert({ content, until });
    const { name } = this.state.current;
    const { href } = location;
    // Whether the shopper has opened another screen while the order was loading. Right after the start, no screen is
    // open yet, and `name` is empty.
    const hasOpenedOtherScreen = () => !!name && (!!this.state.transition || location.href !== href);
    const order = await this.loadOrderOrEndEdit(orderId);
    if (!isOrderEditable(order)) return this.endAsTooLate();
    if (isLeft()) return;
    await this.switchPlaceAndFillCart(order);
    // A shopper who returns to the cart or to a later step, for example from a payment page, stays there.
    if (this.destination.isAtOrGoingTo('app.cart')) await this.slotChange.dropTriedSlot();
    // The screen `app.user-confirmation` stays open, too. There, shoppers pay for changes that the store has made to an
    // order, which needn't be the one being edited.
    else if (!hasOpenedOtherScreen() && !this.destination.isAtOrGoingTo('app.user-confirmation'))
      this.state.go('app.cart');
  }

  /**
   * Loads the order, and retries after an outage, because the shopper can't order anything until it is loaded. If the
   * back end refuses to return the order, ends the edit.
   */
  private async loadOrderOrEndEdit(orderId: number): Promise<Order> {
    const ask = () => this.loadAndSetEditedOrder(orderId, { fireAndForgot: true });
    try {
      return await retryOutages(ask, () => this.cart.editOrderId === orderId);
    } catch (refusal) {
      if (refusal) await this.carts.endEditOf(orderId, 'tooLate');
      throw refusal;
    }
  }

  private async loadAndSetEditedOrder(orderId: number, apiOptions?: ApiOptions): Promise<Order> {
    const order = await this.orders.getOrderDetails(orderId, apiOptions);
    // If the edit has ended meanwhile, the order isn't needed any more.
    if (this.cart.editOrderId !== orderId) throw undefined;
    this.carts.setEditedOrder(order);
    return order;
  }

  private async openCartWith(order: Order, paramsAnew?: RawParams): Promise<void> {
    await this.destination.openAfter(['app.cart', paramsAnew], async () => {
      await this.switchPlaceAndFillCart(order);
      await this.state.go('app.cart');
    });
  }

  /**
   * Switches to the order's branch and area, and puts the order's products into the cart if that hasn't happened yet.
   */
  private async switchPlaceAndFillCart(order: Order): Promise<void> {
    const { branchId, branchAreaId, branchDeliveryTypeId } = order;
    // `isOnItsWay` tells whether the order's products still have to be added to the cart. It is missing if another
    // device has begun the edit. In that case, adds them if the cart is empty.
    const isToFill = editNote().isOnItsWay ?? !this.cart.totalLinesWithoutCoupon();
    this.own.notePlace();
    if (this.delivery.isExpress && branchDeliveryTypeId !== DELIVERY_TYPES.EXPRESS_DELIVERY)
      this.delivery.setMode(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
    const willReload = await this.branchChoice.changeBranch(branchId, branchAreaId, { forceBranchChange: true });
    // The app is about to reload at the screen that the shopper wants. Never resolves, so that nothing else runs here.
    if (willReload) await new Promise(() => undefined);
    if (isToFill) await this.addMissingLines(order);
  }

  /**
   * Adds what the cart lacks of the order. Products that the shopper has added meanwhile stay. Ignores the limits for
   * heavy packages, which are checked before the changed order is sent. If the products were missing here, the order
   * would lose them with the next change.
   */
  private async addMissingLines(order: Order): Promise<void> {
    const { cart, carts } = this;
    const sources = await Promise.all((order.lines ?? []).map(line => this.withPseudoProduct(line)));
    await carts.runAfterOthers(async () => {
      if (!this.edit.isEditing(order)) return;
      const { early: own = {} } = editNote();
      const early = quantitiesBeyond(cartQuantities(cart), orderQuantities(order));
      for (const key in own) early[key] = Math.max(early[key] ?? 0, own[key]);
      // Stores in `early` what the cart contains beyond the order at this moment. If the shopper cancels the edit, they
      // keep these products. Whatever is added later belongs to the order.
      changeNote({ isOnItsWay: false, early });
      const lines = this.activeLines.getActiveLines(sources, { allTypes: true, withRegisterLoyalty: true });
      const missing = lines.flatMap(line => {
        const key = keyByLine(line);
        const there = Math.max((cart.lines[key]?.quantity ?? 0) - (own[key] ?? 0), 0);
        const quantity = roundQuantity((line.quantity ?? 0) - there);
        return quantity > 0 ? { ...line, quantity } : [];
      });
      const added = await cart.addLines(missing, {
        source: SOURCES.ORDERS,
        skipActiveProductsValidation: true,
        // Keeps listeners from treating the lines as new, because the shopper has ordered them before.
        cartLinesAddAlreadyFired: true,
      });
      this.ageCheck.askForAge(added);
    });
    // Sends the lines now, and tells the back end to keep them even if they are no longer sold.
    void cart.init({ source: SOURCES.ORDERS, skipActiveProductsValidation: true });
    await this.ageCheck.allAnswered;
    await this.activeLines.alertClosed;
  }

  /**
   * Returns the line. If it is a text that the shopper has typed instead of choosing a product, adds a product with
   * that text as its name.
   */
  private async withPseudoProduct(line: OrderLine): Promise<SourceLine> {
    if (!line.isPseudo) return line;
    const { name = '', categoryId: id, categoryName = '' } = line;
    const language = this.config.language.id;
    const [category = { id: id!, names: { [language]: categoryName } }] =
      (id && (await quietly(this.tree.getCategory(id)))) || [];
    const names = { [language]: { short: name, long: name } };
    return { ...line, product: { id: name, name, names, categories: id ? [category] : [] } };
  }
}
