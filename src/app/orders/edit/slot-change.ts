import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import type { AreaOfTimes, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { feeOf, replaceFees } from '../../cart/fees';
import { Config } from '../../frame/config/config';
import { OrderEdit } from './order-edit';
import type { NewTimeSlot } from '../types';

/**
 * The slot to which the order in edit is to move. Until the order is updated it is kept on the device, and the cart
 * costs what an order in that slot costs.
 */
@Injectable({ providedIn: 'root' })
export class SlotChange {
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly edit = inject(OrderEdit);
  private readonly globals = inject(UIRouterGlobals);

  /** The order is being sent, or its payment looked after. */
  isUnderWay = false;

  /** Settles when the back end has priced the cart for it. */
  async choose(slot: TimeSlot, area?: AreaOfTimes): Promise<void> {
    const { id, newFrom, newTo, newFromDisplay } = slot;
    const day = new Date(newFrom!);
    day.setUTCHours(0, 0, 0, 0);
    const chosen: NewTimeSlot = {
      newAreaDeliveryTimeId: id,
      newDate: day.toISOString(),
      shippingTimeFrom: newFrom,
      shippingTimeTo: newTo,
      shippingTimeFromDisplay: newFromDisplay,
    };
    this.edit.slot = chosen;
    await replaceFees(this.cart, this.config, feeOf(slot, area));
    await this.cart.save();
  }

  /** Back in the cart without an update, the order's own slot holds again, with what that costs. */
  async giveUp(): Promise<void> {
    const { cart, edit, globals } = this;
    const isDeciding = this.isUnderWay || globals.current.name !== 'app.cart' || globals.params['updateOrderV2'];
    if (isDeciding || !edit.slot) return;
    edit.slot = null;
    cart.setTimeTravel();
    const fee = edit.order!.lines?.find(({ type }) => type === CART_LINE_TYPES.DELIVERY);
    await replaceFees(cart, this.config, fee?.product?.id as number | undefined);
    await cart.save();
  }
}
