import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { orderTotal } from '../../cart/order-total';
import { notOrdered } from '../../cart/ordered-cart';
import type { NewLine } from '../../cart/types';
import type { OrderPayment } from '../../payments/types';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { tellFailure } from '../../frame/api/tell-failure';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { roundCurrency } from '../../frame/filters/currency';
import { translate } from '../../frame/filters/translate';
import { type UpdateFailure, alreadyPlaced } from '../../payments/already-placed';
import { getNewTimeSlotData, newTimeSlotKey } from './edit-policy';
import { type Attempt, OrderAttempt } from '../../payments/order-attempt';
import { ENDED_HERE_KEY, OWN_CART_KEY, Orders } from '../orders';
import type { CancelAnswer, Order } from '../types';

/** What of a payment changes with its order. */
type ChangePayment = OrderPayment & { chargeType?: 'charge' | 'refund' };

/** What a placed order is to become, as the back end takes it from every screen that updates orders. */
export interface UpdateRequest {
  /** The cart that holds the changed lines. */
  newCartId?: number;
  orderId?: number;
  skipActiveProductsValidation?: true;
  /** Instead of those: the shopper has approved what the store changed. */
  userConfirmationToken?: string;
  newAreaDeliveryTimeId?: number | null;
  newDate?: string | null;
  payments?: ChangePayment[] | null;
  payment?: OrderPayment | null;
  totalUpdateOrderAmount?: number;
  ebtSnapTaxSaved?: number;
  ebtWeightDeposit?: number;
  /** What the order's credit card is left with. */
  creditCardReminder?: number;
  isEnableUpdateTimeSlot?: boolean;
  isChangeDeliveryTime?: boolean;
}

/** The updated order, and what is on the EBT card then. */
export interface UpdateAnswer extends CancelAnswer {
  id: number;
}

/** Sends the order that the cart edits as it is now, and ends the edit, whichever screen leads there. */
@Injectable({ providedIn: 'root' })
export class OrderUpdates {
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly user = inject(User);

  /** The part that all have in common. */
  request(orderId: number): UpdateRequest {
    const newCartId = this.cart.serverCartId;
    return { newCartId, orderId, skipActiveProductsValidation: true };
  }

  /** The slot chosen for the order since. */
  newSlot(orderId: number): Pick<UpdateRequest, 'newAreaDeliveryTimeId' | 'newDate'> {
    const { newAreaDeliveryTimeId = null, newDate = null } = getNewTimeSlotData(orderId, this.cart.serverCartId) ?? {};
    return { newAreaDeliveryTimeId, newDate };
  }

  /** To be remembered before the change is paid on a page, which may update the order itself, and at every approval. */
  note(order: Order, data: UpdateRequest, isSent = false): void {
    const { id: orderId, branchAreaId: areaId, initialCheckoutCharge = 0, totalAmount = 0 } = order;
    const { newCartId: cartId, newAreaDeliveryTimeId, newDate, payment, payments } = data;
    const total = roundCurrency(cartId ? orderTotal(this.cart.total) : totalAmount);
    const due = roundCurrency(total - initialCheckoutCharge);
    const slot = { deliveryTimeId: newAreaDeliveryTimeId ?? undefined, deliveryTimeDate: newDate ?? undefined };
    const changes: ChangePayment[] = payment ? [payment] : (payments ?? []);
    const paid = changes.map(({ chargeType, ...each }) => ({
      ...each,
      amount: each.amount ?? each.preAuthAmount ?? due,
    }));
    this.attempt.note({ orderId, cartId, areaId, ...slot, payments: paid }, total, isSent);
  }

  /** Where its answer is lost, the change is looked for: fails with `OutcomeUnknown` when nobody can say. */
  send(order: Order, data: UpdateRequest): Promise<UpdateAnswer> {
    return this.post('/v2/retailers/:rid/branches/:bid/users/:uid/_checkoutUpdate', order, data);
  }

  /** The same for what the shopper has approved. */
  async sendApproved(order: Order, data: UpdateRequest): Promise<void> {
    await this.post(`/v2/retailers/:rid/orders/${order.id}/_finishUserConfirm`, order, data);
  }

  private async post(url: string, order: Order, data: UpdateRequest): Promise<UpdateAnswer> {
    const { attempt } = this;
    this.note(order, data, true);
    if (data.newCartId) localStorage.setItem(ENDED_HERE_KEY, String(order.id));
    try {
      const answer = await this.api.request<UpdateAnswer>({ method: 'POST', url, data }, { hideError: true });
      attempt.succeeded();
      return answer;
    } catch (error) {
      const id = isOutage(error) ? await attempt.find() : alreadyPlaced(error as UpdateFailure);
      // What is still open by now didn't pay for it: nothing was changed, or another device was quicker.
      attempt.failed();
      if (id) return { id };
      localStorage.removeItem(ENDED_HERE_KEY);
      throw error;
    }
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
