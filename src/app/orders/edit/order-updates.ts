import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { orderTotal } from '../../cart/order-total';
import type { OrderPayment } from '../../payments/types';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { roundCurrency } from '../../frame/filters/currency';
import { type UpdateFailure, alreadyPlaced } from '../../payments/already-placed';
import { OrderAttempt } from '../../payments/order-attempt';
import { OrderEdit } from './order-edit';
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

/** Sends the order that the cart edits as it is now, whichever screen leads there. */
@Injectable({ providedIn: 'root' })
export class OrderUpdates {
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly edit = inject(OrderEdit);

  /** The part that all have in common. */
  request(orderId: number): UpdateRequest {
    const newCartId = this.cart.serverCartId;
    return { newCartId, orderId, skipActiveProductsValidation: true };
  }

  /** The slot chosen for the order since. */
  newSlot(): Pick<UpdateRequest, 'newAreaDeliveryTimeId' | 'newDate'> {
    const { newAreaDeliveryTimeId = null, newDate = null } = this.edit.slot ?? {};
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
    if (data.newCartId) this.edit.noteEnding();
    try {
      const answer = await this.api.request<UpdateAnswer>({ method: 'POST', url, data }, { hideError: true });
      attempt.succeeded();
      return answer;
    } catch (error) {
      const id = isOutage(error) ? await attempt.find() : alreadyPlaced(error as UpdateFailure);
      // What is still open by now didn't pay for it: nothing was changed, or another device was quicker.
      attempt.failed();
      if (id) return { id };
      this.edit.noteStaying();
      throw error;
    }
  }
}
