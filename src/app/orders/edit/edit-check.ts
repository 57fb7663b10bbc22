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

/** Asks whether an order can still be changed, and says why not. */
@Injectable({ providedIn: 'root' })
export class EditCheck {
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);

  /** The store lets the shopper change nothing any more. */
  async isBlocked({ id }: Order, apiOptions?: ApiOptions): Promise<boolean> {
    return !!(await this.orders.checkIfUserCanUpdateOrder(id, apiOptions)).isCustomerEditBlocked;
  }

  /** Answers true when it is, and has told the shopper otherwise, unless they have left the screen that asks. */
  async mayEdit(order: Order, staying: Staying): Promise<boolean> {
    const isBlocked = await quietly(staying(this.isBlocked(order)));
    if (isBlocked === undefined) return false;
    if (!isBlocked && isOrderEditable(order)) return true;
    const refusal = refusalOf({ ...order, isCustomerEditBlocked: isBlocked });
    await (isBlocked ? this.design.alert(refusal) : this.tell(refusal.title));
    return false;
  }

  tell(reason = STARTED): Promise<void> {
    const texts = [translate(reason), `${translate('Your order can no longer be changed')}.`];
    return this.design.alert(texts.filter(Boolean).join('\n'));
  }
}

/** Why an order can't be edited. One that nobody has begun with has no title: it is only too late. */
export function refusalOf(order: Order): { title: string; content: string } {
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
