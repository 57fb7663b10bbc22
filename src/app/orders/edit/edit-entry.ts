import { Injectable, inject } from '@angular/core';
import { type RawParams, StateService } from '@uirouter/angular';
import { BranchChoice } from '../../areas/branch-choice';
import { DeliveryMode } from '../../areas/delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TYPES } from '../../areas/enums';
import { ActiveLines, SourceLine, toLine } from '../../cart/active-lines';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { SOURCES } from '../../cart/enums';
import { cleanQuantity, keyByLine } from '../../cart/line';
import { beyond, quantitiesIn, quantitiesOf } from '../../cart/ordered-cart';
import { isPaying } from '../../cart/paying';
import type { CartLine } from '../../cart/types';
import { CartExchange } from '../../cart/sync/cart-exchange';
import { serverLine } from '../../cart/sync/server-line';
import { readAnew } from '../../cart/sync/settled';
import { Tree } from '../../catalog/categories/tree';
import { atLast } from '../../frame/api/at-last';
import { whatFailed } from '../../frame/api/outage';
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

/** All ways into the edit of an order: the shopper is asked what has to be asked, and led to the cart that holds it. */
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

  /** Asks first. The order takes the place of what is in the cart. */
  async ask({ id }: Order): Promise<void> {
    if (!(await this.mayBegin(id))) return;
    // The cart may seem empty here, though products are on their way or another device has put some in.
    await this.readCart();
    const load = () => import('./edit-order-dialog').then(m => m.EditOrderDialog);
    let reopened: Promise<Order> | undefined;
    const edit = () => {
      // The shopper has agreed to lose what they see there, which isn't the order that was in edit before. The lines
      // themselves take in what other devices change until then, so their amounts are kept as they are now.
      const given = this.edit.orderId ? [] : this.cart.getLines().map(line => ({ ...line }));
      return (reopened = this.reopen(id, given));
    };
    const order = this.design.dialog<unknown, Order>({ load, inputs: { edit }, ...CHOICE }).catch(reason => {
      // Closed by the phone's "back" or Escape, while the order is already on its way into the cart.
      if (reopened) return reopened;
      throw reason;
    });
    await this.toCart(await order);
  }

  /** Without asking. */
  async enable(orderId: number, paramsAnew?: RawParams): Promise<void> {
    if (await this.mayBegin(orderId)) await this.toCart(await this.reopen(orderId), paramsAnew);
  }

  /** Answers false for the order that is in edit: what is changed in it already stays. */
  private async mayBegin(orderId: number): Promise<boolean> {
    const { attempt, edit } = this;
    if (edit.order?.id === orderId) {
      await this.toCart(edit.order);
      return false;
    }
    // The cart may have become an order of which nobody knows yet, which the shopper has to see to first.
    if (!(await attempt.isFree())) throw undefined;
    return true;
  }

  private async readCart(): Promise<void> {
    if (await readAnew(this.cart, this.events)) return;
    void this.design.alert(whatFailed());
    throw undefined;
  }

  /** Ends the edit of another order first. If another device edits this one, what it has changed stays. */
  private async reopen(orderId: number, given?: CartLine[]): Promise<Order> {
    const { cart, carts } = this;
    // Another device may have put another order into it meanwhile, which mustn't become a part of this one.
    await this.readCart();
    if (cart.editOrderId === orderId) return this.read(orderId);
    await carts.end('givenUp');
    if (!cart.isInStep) await this.readCart();
    return carts.begin(orderId, given);
  }

  /** Another device edits an order in this cart: answers whether what the shopper has here goes into it, too. */
  async mayJoin(orderId: number): Promise<boolean> {
    const { cart, carts, events } = this;
    // Whoever has no cart has only come across that of another device.
    if (!cart.serverCartId) return false;
    // The answer is about the edit that this device is just beginning or ending.
    if (carts.isChanging) return true;
    if (cart.isApart || !(await this.isToJoin())) {
      await carts.prevent(orderId);
      return false;
    }
    const order = await this.orders.getOrderDetails(orderId);
    carts.take(order);
    void events.next('cart.update.complete').then(() => this.toCart(order));
    return true;
  }

  /** The request that finds a cart can't ask to leave in it what isn't sold any more, though an order has that. */
  async putBack(orderId: number, cartId: number, keys: string[]): Promise<void> {
    const { lines = [] } = await atLast(() => this.orders.getOrderDetails(orderId, { fireAndForgot: true }));
    const taken = lines
      .flatMap(line => (line.product ? toLine(line) : []))
      .filter(line => keys.includes(keyByLine(line)));
    await this.server.askOther(
      cartId,
      taken.map(line => serverLine(line as CartLine)),
    );
  }

  private async isToJoin(): Promise<boolean> {
    // What is being paid for stays an order of its own.
    if (isPaying(this.destination) && !this.state.is('app.cart.checkout.finish')) return false;
    const load = () => import('./update-order-dialog').then(m => m.UpdateOrderDialog);
    return this.design.dialog<unknown, boolean>({ load, ...CHOICE, escapeToClose: false });
  }

  /** The cart says that an edit is on, or over, of which this device doesn't know yet. */
  async follow(): Promise<void> {
    const { cart, edit } = this;
    if (cart.editOrderId) return this.resume(cart.editOrderId);
    const isNews = !!edit.order && !editNote().isEndedHere;
    const text = 'Note! It seems you have finished editing your order on a different device/browser.';
    await this.endWith('elsewhere', isNews ? text : undefined);
  }

  /** The shopper may read why while their own cart comes back. */
  private async endWith(how: Ending, reason?: string): Promise<void> {
    const told = reason && this.design.alert(reason);
    await this.carts.end(how);
    await told;
  }

  /** The shopper comes back to the shop: the store may have begun with the order, moved it, or even brought it. */
  async lookAgain(order: Order): Promise<void> {
    const now = await this.orders.getOrderStatus(order.id);
    const { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay } = now;
    if (shippingTimeFrom) Object.assign(order, { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay });
    // Who is about to pay for the change hears of it there.
    if (!this.edit.holds(order) || isOrderEditable({ ...order, ...now }) || isPaying(this.destination)) return;
    await this.tellTooLate();
  }

  private tellTooLate(): Promise<void> {
    return this.endWith('tooLate', 'Your order can no longer be changed');
  }

  /** Goes on with an edit that was on before the app started, or that couldn't be ended. */
  private async resume(orderId: number): Promise<void> {
    // Until it ends in another tab, or on another device.
    const until = this.events.next('cart.editOrderId.change');
    const content = 'Note! You in the middle of editing order';
    const isLeft = () => this.edit.leftId === orderId;
    if (!this.config.preventDialogsOnLoad && !isLeft()) await this.design.alert({ content, until });
    const { name } = this.state.current;
    const { href } = location;
    // At the start there is no screen yet.
    const isElsewhere = () => !!name && (!!this.state.transition || location.href !== href);
    const order = await this.readAtLast(orderId);
    if (!isOrderEditable(order)) return this.tellTooLate();
    if (isLeft()) return;
    await this.goThere(order);
    // Whoever comes back to a step that follows the cart, as from a payment page, stays there.
    if (this.destination.isFor('app.cart')) await this.slotChange.giveUp();
    // Who pays for what the store has changed in another order does, too.
    else if (!isElsewhere() && !this.destination.isFor('app.user-confirmation')) this.state.go('app.cart');
  }

  /** Tries until the back end answers: as long as the cart edits an order, it can't become a new one. */
  private async readAtLast(orderId: number): Promise<Order> {
    const ask = () => this.read(orderId, { fireAndForgot: true });
    try {
      return await atLast(ask, () => this.cart.editOrderId === orderId);
    } catch (refusal) {
      if (refusal) await this.carts.endOf(orderId, 'tooLate');
      throw refusal;
    }
  }

  private async read(orderId: number, apiOptions?: ApiOptions): Promise<Order> {
    const order = await this.orders.getOrderDetails(orderId, apiOptions);
    // The edit may have ended meanwhile.
    if (this.cart.editOrderId !== orderId) throw undefined;
    this.carts.take(order);
    return order;
  }

  private async toCart(order: Order, paramsAnew?: RawParams): Promise<void> {
    await this.destination.after(['app.cart', paramsAnew], async () => {
      await this.goThere(order);
      await this.state.go('app.cart');
    });
  }

  /** Goes to the order's branch, area and way to deliver, and puts its products into the cart unless they are there. */
  private async goThere(order: Order): Promise<void> {
    const { branchId, branchAreaId, branchDeliveryTypeId } = order;
    // Another device may have broken off before that. Who has emptied the order here wants it empty.
    const isToFill = editNote().isOnItsWay ?? !this.cart.totalLinesWithoutCoupon();
    this.own.notePlace();
    if (this.delivery.isExpress && branchDeliveryTypeId !== DELIVERY_TYPES.EXPRESS_DELIVERY)
      this.delivery.follow(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
    const willReload = await this.branchChoice.changeBranch(branchId, branchAreaId, { forceBranchChange: true });
    // The app starts anew where the shopper wants to go, and nobody goes on here.
    if (willReload) await new Promise(() => undefined);
    if (isToFill) await this.fillIn(order);
  }

  /** Puts in what the cart doesn't have of the order. What the shopper has put in meanwhile joins it. */
  private async fillIn(order: Order): Promise<void> {
    const { cart, carts } = this;
    const sources = await Promise.all((order.lines ?? []).map(line => this.withProduct(line)));
    await carts.inTurn(async () => {
      if (!this.edit.holds(order)) return;
      const { early: own = {} } = editNote();
      const early = beyond(quantitiesIn(cart), quantitiesOf(order));
      for (const key in own) early[key] = Math.max(early[key] ?? 0, own[key]);
      // What is put in from now on is for the order.
      changeNote({ isOnItsWay: false, early });
      const lines = this.activeLines.getActiveLines(sources, { allTypes: true, withRegisterLoyalty: true });
      const missing = lines.flatMap(line => {
        const key = keyByLine(line);
        const there = Math.max((cart.lines[key]?.quantity ?? 0) - (own[key] ?? 0), 0);
        const quantity = cleanQuantity((line.quantity ?? 0) - there);
        return quantity > 0 ? { ...line, quantity } : [];
      });
      if (cart.checkHeavyLimitBeforeAddLines(missing)) return;
      const added = await cart.addLines(missing, {
        source: SOURCES.ORDERS,
        skipActiveProductsValidation: true,
        // The shopper needn't be told of what they have ordered.
        cartLinesAddAlreadyFired: true,
      });
      this.ageCheck.ask(added);
    });
    // What was ordered stays, though it may not be sold any more.
    void cart.init({ source: SOURCES.ORDERS, skipActiveProductsValidation: true });
    await this.ageCheck.answered;
  }

  /** A free text has no product of its own: it gets one, under the category that the shopper gave it. */
  private async withProduct(line: OrderLine): Promise<SourceLine> {
    if (!line.isPseudo) return line;
    const { name = '', categoryId: id, categoryName = '' } = line;
    const language = this.config.language.id;
    const [category = { id: id!, names: { [language]: categoryName } }] =
      (id && (await quietly(this.tree.getCategory(id)))) || [];
    const names = { [language]: { short: name, long: name } };
    return { ...line, product: { id: name, name, names, categories: id ? [category] : [] } };
  }
}
