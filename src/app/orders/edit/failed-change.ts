import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { isOutage } from '../../frame/api/outage';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { type OrderFailure, SLOT_GONE, isBeyondCredit, isSlotGone } from '../../payments/failures';
import { showOrderFailure } from '../../payments/tell-order-failure';
import { OrderEdit } from './order-edit';

/**
 * Handles failed attempts to change a placed order: tells the shopper, and ends the edit if there is no point in
 * another attempt.
 */
@Injectable({ providedIn: 'root' })
export class FailedChange {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);

  /**
   * Tells the shopper why the order couldn't be changed. The edit goes on if they can fix the problem, or after an
   * outage for which the back end gives no reason. Otherwise, ends the edit and calls `leave`.
   */
  async explainAndMaybeEndEdit(failure: OrderFailure, leave: () => Promise<unknown>): Promise<void> {
    const { statusCode, response } = failure;
    const mayGoOn = statusCode === 400 || isBeyondCredit(failure);
    // Reads the cart, because the edit may have ended on another device.
    if (mayGoOn) void this.cart.init();
    try {
      await this.explain(failure);
    } finally {
      // Comes last, because the app reloads when the edit ends if the order is from another branch.
      if (!mayGoOn && (!isOutage(failure) || response?.error)) {
        await this.edit.endEdit('tooLate');
        await leave();
      }
    }
  }

  private async explain(failure: OrderFailure): Promise<void> {
    const { statusCode, response } = failure;
    const isUnnamed = !response?.error || statusCode === 300 || statusCode === 401;
    if (isUnnamed || isSlotGone(failure)) await this.alertFailure(failure);
    else if (!isBeyondCredit(failure) || !(await this.cart.checkUserCreditLimited(true)))
      await this.design.alert(`${translate('Update order failed')}.\n${translate(response.error)}`);
  }

  alertFailure(failure: OrderFailure): Promise<void> {
    return isSlotGone(failure) ? this.design.alert(SLOT_GONE) : showOrderFailure(this.design, this.events, failure);
  }
}
