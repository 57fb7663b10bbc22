import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { notOrdered } from '../../cart/ordered-cart';
import type { NewLine } from '../../cart/types';
import { isOutage } from '../../frame/api/outage';
import { tellFailure } from '../../frame/api/tell-failure';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import type { UpdateFailure } from '../../payments/already-placed';
import type { Attempt } from '../../payments/order-attempt';
import { ENDED_HERE_KEY, OWN_CART_KEY, Orders } from '../orders';
import { newTimeSlotKey } from './edit-policy';

/** The edit of a placed order: how it ends, and what the shopper goes on with then. */
@Injectable({ providedIn: 'root' })
export class OrderEdit {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly user = inject(User);

  /** The order is being sent, which ends its edit: nobody is told of another device then. */
  noteEnding(orderId: number): void {
    localStorage.setItem(ENDED_HERE_KEY, String(orderId));
  }

  /** It was refused. */
  noteStaying(): void {
    localStorage.removeItem(ENDED_HERE_KEY);
  }

  /** The cart has become the order: the shopper goes on with their own, and with what is for the next order. */
  async end(next: NewLine[] = []): Promise<void> {
    const { cart, orders } = this;
    if (orders.orderInEdit) localStorage.removeItem(newTimeSlotKey(orders.orderInEdit.id, cart.serverCartId));
    // The one that the screens remember is out of date.
    orders.orderInEdit = orders.lastOrder = null;
    const left = orders.leaveCart(true);
    if (next.length) void left.then(() => cart.addLines(next)).catch(console.error);
    if (this.user.isCreditCustomer) await this.user.getUserSettings(true).catch(() => undefined);
  }

  /** The same when that was found out later: more may be in the cart by now, or another have been begun. */
  async endLate({ cartId, quantities }: Attempt): Promise<void> {
    const { cart } = this;
    const isHere = cartId === cart.serverCartId;
    if (isHere || localStorage.getItem(OWN_CART_KEY)) await this.end(notOrdered(cart, isHere ? quantities : {}));
  }

  /**
   * What is refused stays in edit, so that the shopper can change it, and so does what didn't arrive. After anything
   * else the edit has ended, and `leave` is called before the shopper is told.
   */
  async recover(failure: UpdateFailure, leave?: () => Promise<unknown>): Promise<void> {
    const { statusCode, response } = failure;
    const isOpen = statusCode === 400 || (isOutage(failure) && !response?.error);
    // The edit may have ended elsewhere, which the cart finds out.
    if (statusCode === 400) void this.cart.init();
    if (!isOpen) {
      if (statusCode === 401) this.leaveEdit();
      else await this.giveUp();
      await leave?.();
    }
    if (response?.error && statusCode !== 300 && statusCode !== 401) {
      if (response.code === 'creditCustomerLimited') await this.cart.checkUserCreditLimited(true);
      else await this.design.alert(`${translate('Update order failed')}.\n${translate(response.error)}`);
    } else this.tell(failure);
  }

  /** By the central alert. */
  tell(failure: UpdateFailure): void {
    tellFailure(this.events, failure);
  }

  /** The shopper goes on with their own cart, and the order stays as it was. */
  async giveUp(orderId?: number): Promise<void> {
    try {
      await this.orders.cancelEdit(orderId, { hideError: true });
    } catch {
      return this.leaveEdit();
    }
    // Until it is there, the order's lines would show.
    await this.orders.leaveCart(false);
  }

  /** The same where it may not be in edit. After a reload the cart may know of the edit before the order is there. */
  async endEditOf(orderId: number): Promise<void> {
    const { cart, orders } = this;
    if ((orders.orderInEdit?.id ?? cart.editOrderId) === orderId) await this.giveUp(orderId);
  }

  /** Without telling the back end: that keeps what it still takes for an edit, and the cart finds it there again. */
  private leaveEdit(): void {
    this.orders.orderInEdit = null;
    this.orders.leaveCart(true);
  }
}
