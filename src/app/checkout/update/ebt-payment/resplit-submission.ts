/*
 * Turns a `Resplit` into one change request, gets the further EBT charges approved, sends it and
 * acts on the ending. `submit` runs the whole sequence, and the private methods prepare its input.
 * `isSending` in the shared steps blocks a second submission meanwhile. On success the draft loses
 * its order but keeps the `Resplit`, which is the state that the finish screen requires.
 */
import { Injectable, inject } from '@angular/core';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { Cart } from '../../../cart/cart';
import { type ChangeRequest, OrderChange } from '../../../orders/edit/order-change';
import { FailedChange } from '../../../orders/edit/failed-change';
import { OrderEdit } from '../../../orders/edit/order-edit';
import type { Order } from '../../../orders/types';
import { branchAddress } from '../../../payments/payment-pages';
import type { PayOptions } from '../../../payments/types';
import { OrderEnd } from '../../submission/order-end';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { type Resplit, calculateUpdateSums } from './resplit';

/**
 * Updates an order that is paid in part by an EBT card. The shopper has to enter the card's PIN for further charges,
 * but not for refunds.
 */
@Injectable()
export class ResplitSubmission {
  private readonly cart = inject(Cart);
  private readonly change = inject(OrderChange);
  private readonly chosen = inject(ChosenArea);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly end = inject(OrderEnd);
  private readonly failed = inject(FailedChange);
  private readonly steps = inject(UpdateSteps);

  /** Updates the order. Returns whether that succeeded. */
  async submit(resplit: Resplit): Promise<boolean> {
    const { cart, draft, edit, end, steps } = this;
    // `isSending` is tested first, so a repeated call returns without checking the order again.
    if (steps.isSending || !steps.checkOrderOrLeave()) return false;
    steps.isSending = true;
    const { entered, order, summary } = resplit;
    const { finalTotal: shown } = summary;
    // Recalculates the total from the cart as it is at the time of the call, with the entered
    // amounts unchanged. It is compared with `shown` again after the shopper gives up.
    const now = () => calculateUpdateSums(order, cart.total, entered, cart.getEBTEligible()).summary.finalTotal;
    const request = this.buildRequest(resplit);
    // Refunds stay in the request but need no approval: with changes of -10 and 2, both are sent
    // and only the 2 is approved.
    const charges = request.payments?.filter(({ chargeType }) => chargeType === 'charge') ?? [];
    const options = this.pinOptions(order);
    const approve = charges.map(payment => ({ payment, options }));
    const ending = await this.change.payAndSend(order, request, { total: { shown, now }, approve });
    steps.isSending = false;
    if (ending.is === 'placed') {
      // Must happen before the finish screen opens, because that screen leaves if the draft still
      // has an order. The return value depends on it too.
      draft.order = null;
      draft.resplit = { ...resplit, ebtBalance: ending.answer?.ebtBalance };
      const params = { order: order.id, totalAmount: shown };
      await end.showChange(params, () => edit.endEdit('saved'), 'app.cart.order-update.ebt-finish');
    } else if (ending.is === 'refused') await this.failed.alertFailure(ending.failure);
    // The total has changed, so the shopper has to divide it between the cards again.
    else if (ending.is === 'given up' && now() !== shown) await steps.goTo('ebt-payment');
    return !draft.order;
  }

  private buildRequest({ changes, order, summary }: Resplit): ChangeRequest {
    const { finalTotal, ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder } = summary;
    // `payments` is null if the EBT card pays the same as before, even when the cart has changed.
    return {
      ...this.change.cartChangeFields(order.id),
      payments: changes.length ? changes.map(change => ({ ...change })) : null,
      totalUpdateOrderAmount: finalTotal,
      ...{ ebtSnapTaxSaved, ebtWeightDeposit, creditCardReminder },
      ...this.change.newSlotFields(),
    };
  }

  private pinOptions({ addressText, city, zipCode, branchDeliveryTypeId }: Order): PayOptions {
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    // For any delivery type other than delivery or pickup, the address stays undefined.
    const home = branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY ? { addressText, city, zipCode } : undefined;
    return { address: isPickup ? branchAddress(this.chosen) : home, isPickup };
  }
}
