import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import type { AreaOfTimes, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { Fees, feeProductId } from '../../cart/fees';
import { changeNote, editNote } from './edit-note';
import { OrderEdit } from './order-edit';

/**
 * Manages the new slot of the order being edited. The slot is stored on the device until the edit ends. The cart has
 * the prices for this slot or, while the shopper looks at another slot, for the other one.
 */
@Injectable({ providedIn: 'root' })
export class SlotChange {
  private readonly cart = inject(Cart);
  private readonly edit = inject(OrderEdit);
  private readonly fees = inject(Fees);
  private readonly globals = inject(UIRouterGlobals);

  /** Whether the changed order is being paid for or sent. */
  isUnderWay = false;
  /** Whether the back end has refused the change because the new slot is no longer available. */
  isGone = false;

  /**
   * Updates the cart's prices for a slot at which the shopper is looking. Settles when the back end has calculated
   * them.
   */
  async trySlot(slot: TimeSlot, area?: AreaOfTimes): Promise<void> {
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
        feeId: feeProductId(slot, area),
      },
    });
    this.fees.correctFees();
    await this.cart.save();
  }

  /** Whether the cart has the prices for a slot at which the shopper is only looking. */
  get isTryingSlot(): boolean {
    return !!editNote().triedSlot;
  }

  /**
   * Makes the slot at which the shopper has looked last the new slot of the order. It stays chosen even if the order
   * can't be sent.
   */
  confirmTriedSlot(): void {
    const { triedSlot } = editNote();
    if (!triedSlot) return;
    changeNote({ slot: triedSlot, triedSlot: undefined });
    this.isGone = false;
  }

  /**
   * Call this when the shopper may be back in the cart. Drops the slot at which they have only looked, or that is no
   * longer available. Then the cart gets the prices for the slot that the order had before.
   */
  async dropTriedSlot(): Promise<void> {
    const { cart, edit, globals } = this;
    const isDeciding = this.isUnderWay || globals.current.name !== 'app.cart' || globals.params['updateOrderV2'];
    const isGone = this.isGone && !!edit.slot;
    if (isDeciding || !edit.order || !(isGone || editNote().triedSlot)) return;
    changeNote({ triedSlot: undefined, ...(isGone && { slot: undefined }) });
    cart.setTimeTravel();
    this.fees.correctFees();
    await cart.save();
  }
}
