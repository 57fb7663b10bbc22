import { Injectable, inject } from '@angular/core';
import { AgeCheck } from '../../cart/age-check';
import { Cart } from '../../cart/cart';
import { Api } from '../../frame/api/api';
import { roundCurrency } from '../../frame/filters/currency';
import { type OrderFailure, isSlotGone } from '../../payments/failures';
import type { Ending } from '../../payments/attempt-outcome';
import { OrderAttempt, type Purchase } from '../../payments/order-attempt';
import { PaymentPages } from '../../payments/payment-pages';
import type { OrderPayment } from '../../payments/types';
import type { CancelAnswer, Order } from '../types';
import { changeNote } from './edit-note';
import { FailedChange } from './failed-change';
import { OrderEdit } from './order-edit';
import { SlotChange } from './slot-change';

/** The request that changes a placed order. All screens that change orders send it in this form. */
export interface ChangeRequest {
  /** The cart that holds the changed lines. */
  newCartId?: number;
  orderId?: number;
  skipActiveProductsValidation?: true;
  /** Sent instead of the fields above if the shopper has approved changes that the store made. */
  userConfirmationToken?: string;
  newAreaDeliveryTimeId?: number | null;
  newDate?: string | null;
  payments?: OrderPayment[] | null;
  payment?: OrderPayment | null;
  totalUpdateOrderAmount?: number;
  ebtSnapTaxSaved?: number;
  ebtWeightDeposit?: number;
  /** What the order's credit card pays, in addition to the EBT card. */
  creditCardReminder?: number;
  isEnableUpdateTimeSlot?: boolean;
  isChangeDeliveryTime?: boolean;
}

/** The id of the changed order, and the balances of the EBT card after the change. */
export interface ChangeAnswer extends CancelAnswer {
  id: number;
}

/** Pays for a change of a placed order and sends it. All screens that change orders use this. */
@Injectable({ providedIn: 'root' })
export class OrderChange {
  private readonly ageCheck = inject(AgeCheck);
  private readonly api = inject(Api);
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly edit = inject(OrderEdit);
  private readonly failed = inject(FailedChange);
  private readonly pages = inject(PaymentPages);
  private readonly slotChange = inject(SlotChange);

  /** Returns the fields that are the same in all requests for changes made in the cart. */
  cartChangeFields(orderId: number): ChangeRequest {
    const newCartId = this.cart.serverCartId;
    return { newCartId, orderId, skipActiveProductsValidation: true };
  }

  /** Returns the new slot that the shopper has chosen for the order, or nulls if the slot stays. */
  newSlotFields(): Pick<ChangeRequest, 'newAreaDeliveryTimeId' | 'newDate'> {
    const { newAreaDeliveryTimeId = null, newDate = null } = this.edit.slot ?? {};
    return { newAreaDeliveryTimeId, newDate };
  }

  async payAndSend(
    { id: orderId, statusId, branchAreaId: areaId, initialCheckoutCharge = 0 }: Order,
    data: ChangeRequest,
    { total, approve = [] }: Pick<Purchase<ChangeAnswer>, 'total' | 'approve'>,
  ): Promise<Ending<ChangeAnswer>> {
    const { newCartId: cartId, newAreaDeliveryTimeId, newDate, payment, payments } = data;
    // Another device may have added products with an age limit since the shopper left the cart.
    if (cartId && !(await this.ageCheck.confirmCart())) return { is: 'given up' };
    const slot = { deliveryTimeId: newAreaDeliveryTimeId ?? undefined, deliveryTimeDate: newDate ?? undefined };
    const url = cartId
      ? '/v2/retailers/:rid/branches/:bid/users/:uid/_checkoutUpdate'
      : `/v2/retailers/:rid/orders/${orderId}/_finishUserConfirm`;
    const purchase: Purchase<ChangeAnswer> = {
      order: { orderId, statusId, cartId, areaId, ...slot, payments: payment ? [payment] : (payments ?? []) },
      total,
      due: roundCurrency(total.shown - initialCheckoutCharge),
      approve,
      send: async () => {
        if (cartId) changeNote({ isEndedHere: true });
        const http = { method: 'POST', url, data, takesLong: true };
        // The response may be empty. Only its status tells whether the order was changed.
        const answer = await this.api.request<CancelAnswer>(http, { hideError: true });
        return { ...answer, id: orderId };
      },
    };
    const ending = await this.pages.runWithWindow(approve, () => this.attempt.payAndSend(purchase));
    if (ending.is === 'placed') this.edit.sent = ending.attempt;
    const reason = ending.is === 'refused' ? ending.failure : ending.is === 'given up' && ending.reason;
    this.slotChange.isGone = isSlotGone(reason);
    // If the card's payment page couldn't be opened because the slot is gone, the shopper hasn't been told yet.
    if (ending.is === 'given up' && this.slotChange.isGone)
      await this.failed.alertFailure(ending.reason as OrderFailure);
    return ending;
  }
}
