import { Injectable, inject } from '@angular/core';
import { DELIVERY_TYPES } from '../../areas/enums';
import type { ApiOptions } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import type { Staying } from '../../frame/staying';
import { isOrderEditable, isOrderInStatuses } from './edit-policy';
import { ORDER_STATUS_STAGES } from '../enums';
import { Orders } from '../orders';
import type { Order } from '../types';

const STARTED = 'We have started collecting your original order.';
const { CANCELLED, IN_PROCESS, READY, RECEIVED } = ORDER_STATUS_STAGES;

/** Checks whether an order can still be changed, and tells the shopper the reason if it can't. */
@Injectable({ providedIn: 'root' })
export class EditCheck {
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);

  /** Returns whether the store has blocked changes to the order. */
  async fetchIsBlocked({ id }: Order, apiOptions?: ApiOptions): Promise<boolean> {
    return !!(await this.orders.checkIfUserCanUpdateOrder(id, apiOptions)).isCustomerEditBlocked;
  }

  /**
   * Returns whether the order may be edited. If not, shows an alert with the reason, unless the shopper has left the
   * screen.
   */
  async checkOrExplain(order: Order, staying: Staying): Promise<boolean> {
    const isBlocked = await quietly(staying(this.fetchIsBlocked(order)));
    if (isBlocked === undefined) return false;
    if (!isBlocked && isOrderEditable(order)) return true;
    const refusal = reasonAgainstEdit({ ...order, isCustomerEditBlocked: isBlocked });
    await (isBlocked ? this.design.alert(refusal) : this.alertTooLate(refusal.title));
    return false;
  }

  alertTooLate(reason = STARTED): Promise<void> {
    const texts = [translate(reason), `${translate('Your order can no longer be changed')}.`];
    return this.design.alert(texts.filter(Boolean).join('\n'));
  }
}

/**
 * Returns the reason why an order can't be edited. The title is empty if the store hasn't begun with the order, but it
 * is too late to change it.
 */
export function reasonAgainstEdit(order: Order): { title: string; content: string } {
  if (order.isCustomerEditBlocked || isOrderInStatuses(order, IN_PROCESS)) {
    return { title: STARTED, content: 'Your order cannot be changed at this time' };
  }
  if (isOrderInStatuses(order, CANCELLED)) {
    return { title: 'This is a canceled order.', content: 'Your order can no longer be changed' };
  }
  const isPickAndGo = order.branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
  if (isPickAndGo && !isOrderInStatuses(order, READY)) return { title: 'This is a pick and go order', content: '' };
  const isBegun = !isOrderInStatuses(order, RECEIVED);
  return { title: isBegun ? 'We have finished collecting your original order.' : '', content: '' };
}
