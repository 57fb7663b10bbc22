import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { Cart } from '../../cart/cart';
import { readAnew } from '../../cart/sync/settled';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { OrderEditing } from './order-editing';
import { ENDED_HERE_KEY, OWN_CART_KEY, Orders } from '../orders';
import type { Order } from '../types';

/** Follows an edit that has begun or ended elsewhere, as the cart says. */
@Injectable({ providedIn: 'root' })
export class EditWatch {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly editing = inject(OrderEditing);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);

  /** `isStart` says that the app has only just read the cart. */
  async follow(isStart: boolean): Promise<void> {
    const { cart, editing, orders, state } = this;
    const { editOrderId } = cart;
    if (!editOrderId) {
      if (orders.orderInEdit) await this.end(orders.orderInEdit, isStart);
    } else if (!isStart && state.includes('app.cart.checkout')) {
      // What is being paid for stays an order of its own.
      await orders.cancelEdit(editOrderId);
      void cart.init();
    } else if (isStart || orders.givenUp === editOrderId) await editing.resume(editOrderId);
    else await editing.chooseOrder(editOrderId);
  }

  private async end(order: Order, isStart: boolean): Promise<void> {
    const { cart, design, events, orders } = this;
    // What the cart said may be older than an edit that has just begun here.
    await readAnew(cart, events);
    if (cart.editOrderId || orders.orderInEdit !== order) return;
    const isEndedHere = localStorage.getItem(ENDED_HERE_KEY) === String(order.id);
    const text = 'Note! It seems you have finished editing your order on a different device/browser.';
    if (!isStart && !isEndedHere) await design.alert(text);
    if (orders.orderInEdit !== order) return;
    orders.forgetEdit(order.id);
    // Who ended it here sees to the shopper's own cart.
    if (!isEndedHere) localStorage.removeItem(OWN_CART_KEY);
    else if (orders.givenUp === order.id) await orders.leaveCart();
  }
}
