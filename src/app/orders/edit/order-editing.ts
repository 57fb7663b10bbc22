import { Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { BranchChoice } from '../../areas/branch-choice';
import { ActiveLines, SourceLine } from '../../cart/active-lines';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES, SOURCES } from '../../cart/enums';
import { Tree } from '../../catalog/categories/tree';
import { Api } from '../../frame/api/api';
import { isOutage, whatFailed } from '../../frame/api/outage';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { Destination } from '../../frame/routing/destination';
import { isOrderInStatuses } from './edit-policy';
import { ORDER_STATUS_STAGES } from '../enums';
import { orderLookup } from '../lookup';
import { OrderAttempt } from '../../payments/order-attempt';
import { OrderEdit } from './order-edit';
import { ADD_LINES_KEY, ENDED_HERE_KEY, OWN_CART_KEY, Orders } from '../orders';
import { SlotChange } from './slot-change';
import type { Order, OrderLine } from '../types';
import { wait } from '../../frame/wait';

const CHOICE = { focusOnOpen: false, clickOutsideToClose: false };

/** Puts a placed order back into the cart. */
@Injectable({ providedIn: 'root' })
export class OrderEditing {
  private readonly activeLines = inject(ActiveLines);
  private readonly ageCheck = inject(AgeCheck);
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly branchChoice = inject(BranchChoice);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly destination = inject(Destination);
  private readonly injector = inject(Injector);
  private readonly orders = inject(Orders);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);
  private readonly tree = inject(Tree);

  /** Asks first; what is in the cart gives way. */
  async ask({ id }: Order): Promise<void> {
    if (!(await this.mayBegin(id))) return;
    const load = () => import('./edit-order-dialog').then(m => m.EditOrderDialog);
    let reopened: Promise<Order> | undefined;
    const edit = () => (reopened = this.reopen(id));
    const inputs = { hasLines: !!this.cart.getLines().length, edit };
    const order = this.design.dialog<unknown, Order>({ load, inputs, ...CHOICE }).catch(reason => {
      // Closed by the phone's "back" or Escape, while the order is already on its way into the cart.
      if (reopened) return reopened;
      throw reason;
    });
    await this.toCart(await order, true);
  }

  /** Without asking. The shopper's own cart stays with the server, and comes back after the edit. */
  async enable(orderId: number): Promise<void> {
    const { cart } = this;
    if (!(await this.mayBegin(orderId))) return;
    const ownId = cart.getLines().length && !cart.editOrderId ? cart.serverCartId : undefined;
    if (ownId) {
      await this.orTell(cart.save());
      cart.clear(true).catch(() => undefined);
      localStorage.setItem(OWN_CART_KEY, String(ownId));
    }
    await this.toCart(await this.reopen(orderId), true);
  }

  /** Answers false for the order that is in edit: what is changed in it already stays. */
  private async mayBegin(orderId: number): Promise<boolean> {
    const { orderInEdit } = this.orders;
    if (orderInEdit?.id === orderId) {
      await this.toCart(orderInEdit, false);
      return false;
    }
    // The cart may have become an order of which nobody knows yet, which the shopper has to see to first.
    if (this.attempt.open && !(await (await orderLookup(this.injector)).isFree())) throw undefined;
    // What the shopper has in the cart may still be on its way, and would be taken for nothing.
    if (!this.cart.isInStep) await this.orTell(this.cart.init());
    return true;
  }

  /** For a request that fails in silence elsewhere: here the shopper waits for it. */
  private orTell<T>(request: Promise<T>): Promise<T> {
    return request.catch((failure?: Partial<RequestError>) => {
      void this.design.alert(whatFailed(failure?.statusCode));
      throw failure;
    });
  }

  /** Another device edits an order in this cart: does what is added here go into it as well? */
  async chooseOrder(orderId: number): Promise<void> {
    const load = () => import('./update-order-dialog').then(m => m.UpdateOrderDialog);
    const isUpdate = await this.design.dialog<unknown, boolean>({ load, ...CHOICE, escapeToClose: false });
    // The cart that both share holds the order's lines already, and what was added here; unless the edit broke off.
    const isBrokenOff = !this.cart.getLines().length || localStorage.getItem(ADD_LINES_KEY) !== null;
    if (isUpdate) await this.toCart(await this.take(orderId), isBrokenOff);
    else {
      await this.orders.cancelEdit(orderId);
      void this.cart.init();
    }
  }

  /** The cart edits an order: the app has only just started, or an edit couldn't be ended here. */
  async resume(orderId: number): Promise<void> {
    if (!this.config.preventDialogsOnLoad) await this.design.alert('Note! You in the middle of editing order');
    const order = await this.read(orderId);
    if (!isOrderInStatuses(order, ORDER_STATUS_STAGES.RECEIVED)) {
      await this.letGo(orderId);
      return this.design.alert('Your order can no longer be changed');
    }
    await this.goThere(order, localStorage.getItem(ADD_LINES_KEY) !== null);
    // Whoever comes back to a step that follows the cart, as from a payment page, stays there.
    if (!this.destination.isFor('app.cart')) this.state.go('app.cart');
    else await this.slotChange.giveUp();
  }

  /** Takes the order into the cart, in place of another that is in edit. When that fails, the shopper's own cart is there. */
  private async reopen(orderId: number): Promise<Order> {
    const { cart, orders } = this;
    const isOtherInEdit = !!orders.orderInEdit;
    if (isOtherInEdit) await orders.cancelEdit();
    const attaching = this.attach(orderId);
    orders.attaching = attaching;
    return attaching
      .finally(() => (orders.attaching = undefined))
      .catch(error => {
        // What the other order has in the cart isn't ordered a second time.
        if (isOtherInEdit || localStorage.getItem(OWN_CART_KEY)) void orders.leaveCart();
        else void cart.init();
        throw error;
      });
  }

  /** Attaches the order to the server's cart, and detaches it when it can't be had after that. */
  private async attach(orderId: number): Promise<Order> {
    // While that fails, the cart may be the order's edit, which still lacks the order's lines.
    const detach = async (error: unknown) => {
      await this.orders.cancelEdit(orderId, { hideError: true }).catch(() => undefined);
      throw error;
    };
    await this.orTell(this.cart.createCart());
    const url = `/retailers/:rid/users/:uid/orders/${orderId}/reopen/${this.cart.serverCartId}`;
    localStorage.setItem(ADD_LINES_KEY, '1');
    // It may have arrived though the answer was lost.
    await this.api.request({ method: 'PATCH', url }).catch(error => {
      if (isOutage(error)) return detach(error);
      localStorage.removeItem(ADD_LINES_KEY);
      throw error;
    });
    const order = await this.take(orderId).catch(detach);
    this.events.emit('orderEdit', order);
    return order;
  }

  private async take(orderId: number, options?: ApiOptions): Promise<Order> {
    localStorage.removeItem(ENDED_HERE_KEY);
    this.orders.givenUp = undefined;
    return (this.orders.orderInEdit = await this.orders.getOrderDetails(orderId, options));
  }

  /** Waits out an outage, as the cart is no new order meanwhile. An order that can't be had any more is let go. */
  private async read(orderId: number): Promise<Order> {
    for (let delay = 5000; ; delay = Math.min(2 * delay, 120_000)) {
      try {
        return await this.take(orderId, { fireAndForgot: true });
      } catch (error) {
        if (!isOutage(error)) {
          await this.letGo(orderId);
          throw error;
        }
        await wait(delay);
        if (this.cart.editOrderId !== orderId) throw error;
      }
    }
  }

  /** What was to be in the order isn't ordered a second time: the shopper goes on with their own cart. */
  private async letGo(orderId: number): Promise<void> {
    const isOnItsWay = localStorage.getItem(ADD_LINES_KEY) !== null;
    if (!isOnItsWay || localStorage.getItem(OWN_CART_KEY)) return this.edit.giveUp(orderId);
    // That is in the cart already, as the order hasn't got there.
    await this.orders.cancelEdit(orderId);
    void this.cart.init();
  }

  private async toCart(order: Order, withLines: boolean): Promise<void> {
    await this.goThere(order, withLines);
    await this.state.go('app.cart');
  }

  /** Goes to the order's branch and area; the cart gets the order's lines if asked to. */
  private async goThere(order: Order, withLines: boolean): Promise<void> {
    const { branchId, branchAreaId, lines = [] } = order;
    const willReload = await this.branchChoice.changeBranch(branchId, branchAreaId, { forceBranchChange: true });
    if (withLines && willReload) localStorage.setItem(ADD_LINES_KEY, '1');
    else if (withLines) await this.replaceLines(lines).then(() => localStorage.removeItem(ADD_LINES_KEY));
  }

  private async replaceLines(lines: OrderLine[]): Promise<void> {
    const sources = await Promise.all(lines.map(line => this.withProduct(line)));
    void this.cart.clear();
    const added = this.activeLines.getActiveLines(sources, { allTypes: true, withRegisterLoyalty: true });
    if (!this.cart.checkHeavyLimitBeforeAddLines(added)) {
      // What the order's own slot costs needn't be the area's usual fee.
      if (!added.some(({ type }) => type === CART_LINE_TYPES.DELIVERY)) this.cart.bringFee();
      await this.cart.addLines(added, { source: SOURCES.ORDERS, skipActiveProductsValidation: true });
    }
    // What was ordered stays, though it may not be sold any more.
    void this.cart.init({ source: SOURCES.ORDERS, skipActiveProductsValidation: true });
    await this.ageCheck.answered;
  }

  /** A free text has no product of its own: it gets one, under the category that the shopper gave it. */
  private async withProduct(line: OrderLine): Promise<SourceLine> {
    if (!line.isPseudo) return line;
    const { name = '', categoryId: id, categoryName = '' } = line;
    const language = this.config.language.id;
    const [category = { id: id!, names: { [language]: categoryName } }] =
      (id && (await this.tree.getCategory(id).catch(() => undefined))) || [];
    const names = { [language]: { short: name, long: name } };
    return { ...line, product: { id: name, name, names, categories: id ? [category] : [] } };
  }
}
