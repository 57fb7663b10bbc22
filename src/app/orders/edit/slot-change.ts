import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import type { AreaOfTimes, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { Fees, feeOf } from '../../cart/fees';
import { changeNote, editNote } from './edit-note';
import { OrderEdit } from './order-edit';

/**
 * The slot to which the order in edit is to move. Until the order is updated or the edit given up it is kept on the device,
 * and the cart costs what an order in that slot costs. While the shopper looks at another one, it costs what that does.
 */
@Injectable({ providedIn: 'root' })
export class SlotChange {
  private readonly cart = inject(Cart);
  private readonly edit = inject(OrderEdit);
  private readonly fees = inject(Fees);
  private readonly globals = inject(UIRouterGlobals);

  /** The order is being sent, or its payment looked after. */
  isUnderWay = false;
  /** The back end has refused the order for its slot: others were quicker. */
  isGone = false;

  /** Settles when the back end has priced the cart for it. */
  async choose(slot: TimeSlot, area?: AreaOfTimes): Promise<void> {
    const { id, newFrom, newTo, newFromDisplay } = slot;
    const day = new Date(newFrom!);
    day.setUTCHours(0, 0, 0, 0);
    changeNote({
      triedSlot: {
        newAreaDeliveryTimeId: id,
        newDate: day.toISOString(),
        shippingTimeFrom: newFrom,
        shippingTimeTo: newTo,
        shippingTimeFromDisplay: newFromDisplay,
        feeId: feeOf(slot, area),
      },
    });
    this.fees.putRight();
    await this.cart.save();
  }

  /** What the cart costs is for a slot at which the shopper is looking. */
  get isTried(): boolean {
    return !!editNote().triedSlot;
  }

  /** The shopper wants the order in the slot that was chosen last, whatever still comes before it is sent. */
  settle(): void {
    const { triedSlot } = editNote();
    if (!triedSlot) return;
    changeNote({ slot: triedSlot, triedSlot: undefined });
    this.isGone = false;
  }

  /** Back in the cart, what was only looked at is given up: the slot from before holds, with what that costs. */
  async giveUp(): Promise<void> {
    const { cart, edit, globals } = this;
    const isDeciding = this.isUnderWay || globals.current.name !== 'app.cart' || globals.params['updateOrderV2'];
    const isGone = this.isGone && !!edit.slot;
    if (isDeciding || !edit.order || !(isGone || editNote().triedSlot)) return;
    changeNote({ triedSlot: undefined, ...(isGone && { slot: undefined }) });
    cart.setTimeTravel();
    this.fees.putRight();
    await cart.save();
  }
}
