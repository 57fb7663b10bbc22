import { Injectable, inject } from '@angular/core';
import { Cart } from '../../cart/cart';
import { isOutage } from '../../frame/api/outage';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { translate } from '../../frame/filters/translate';
import { type OrderFailure, SLOT_GONE, isBeyondCredit, isSlotGone } from '../../payments/failures';
import { tellOrderFailure } from '../../payments/tell-order-failure';
import { OrderEdit } from './order-edit';

/** What comes of a change that the back end didn't take. */
@Injectable({ providedIn: 'root' })
export class FailedChange {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);

  /**
   * What is refused stays in edit, so that the shopper can change it, and so does what didn't arrive. After anything else
   * the edit has ended, and `leave` is called before the shopper is told.
   */
  async recover(failure: OrderFailure, leave: () => Promise<unknown>): Promise<void> {
    const { statusCode, response } = failure;
    const isTooDear = isBeyondCredit(failure);
    // The edit may have ended elsewhere, which the cart finds out.
    if (statusCode === 400 || isTooDear) void this.cart.init();
    else if (!isOutage(failure) || response?.error) {
      await this.edit.end('tooLate');
      await leave();
    }
    const isUnnamed = !response?.error || statusCode === 300 || statusCode === 401;
    if (isUnnamed || isSlotGone(failure)) await this.tell(failure);
    else if (!isTooDear || !(await this.cart.checkUserCreditLimited(true)))
      await this.design.alert(`${translate('Update order failed')}.\n${translate(response.error)}`);
  }

  tell(failure: OrderFailure): Promise<void> {
    return isSlotGone(failure) ? this.design.alert(SLOT_GONE) : tellOrderFailure(this.design, this.events, failure);
  }
}
