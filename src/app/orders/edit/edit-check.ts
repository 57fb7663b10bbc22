import { Injectable, inject } from '@angular/core';
import { DELIVERY_TYPES } from '../../areas/enums';
import type { ApiOptions } from '../../frame/api/types';
import { MDesign } from '../../frame/dialogs/m-design';
import { translate } from '../../frame/filters/translate';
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
    return (await this.orders.checkIfUserCanUpdateOrder(id, apiOptions)).isCustomerEditBlocked;
  }

  /** Answers true when it is, and has told the shopper otherwise, unless they have left the screen that asks. */
  async mayEdit(order: Order, staying: Staying): Promise<boolean> {
    const isBlocked = await staying(this.isBlocked(order)).catch(() => undefined);
    if (isBlocked === undefined) return false;
    if (isBlocked) {
      await this.design.alert({ title: STARTED, content: 'Your order cannot be changed at this time' });
      return false;
    }
    if (isOrderEditable(order)) return true;
    await this.tell(reasonOf(order));
    return false;
  }

  tell(reason = STARTED): Promise<void> {
    const texts = [translate(reason), `${translate('Your order can no longer be changed')}.`];
    return this.design.alert(texts.filter(Boolean).join('\n'));
  }
}

/** None for an order that nobody has begun with: it is only too late. */
function reasonOf(order: Order): string {
  if (isOrderInStatuses(order, CANCELLED)) return 'This is a canceled order.';
  if (isOrderInStatuses(order, IN_PROCESS)) return STARTED;
  const isPickAndGo = order.branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
  if (isPickAndGo && !isOrderInStatuses(order, READY)) return 'This is a pick and go order';
  return isOrderInStatuses(order, RECEIVED) ? '' : 'We have finished collecting your original order.';
}
