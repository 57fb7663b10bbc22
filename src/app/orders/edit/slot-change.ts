import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import type { AreaOfTimes, TimeSlot } from '../../areas/types';
import { Cart } from '../../cart/cart';
import { Fees, feeProductId } from '../../cart/fees';
import { changeNote, editNote } from './edit-note';
import { OrderEdit } from './order-edit';

/**
 * Manages the new slot of the order being edited. A slot that the shopper has picked is only tried at first: the cart
 * gets its prices, and the app checks what isn't available at that time. The slot becomes the order's new one when the
 * update of the order begins.
 */
@Injectable({ providedIn: 'root' })
export class SlotChange {
  private readonly cart = inject(Cart);
  private readonly edit = inject(OrderEdit);
  private readonly fees = inject(Fees);
  private readonly globals = inject(UIRouterGlobals);

  /** Whether an update is in progress that the shopper has confirmed in the dialog for changing the slot. */
  isUnderWay = false;
  /** Whether the back end has refused the last change because its slot is no longer available. */
  isGone = false;

  /**
   * Puts the delivery fee of this slot into the cart, although the order hasn't been moved to the slot yet. Resolves
   * when the back end has calculated the prices.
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

  /**
   * Whether the shopper has picked a new slot, but hasn't begun to update the order yet. The cart already has the
   * prices for that slot.
   */
  get isTryingSlot(): boolean {
    return !!editNote().triedSlot;
  }

  /**
   * Makes the slot that was tried last the new slot of the order. It stays chosen if the update fails, unless it is no
   * longer available.
   */
  confirmTriedSlot(): void {
    const { triedSlot } = editNote();
    if (!triedSlot) return;
    changeNote({ slot: triedSlot, triedSlot: undefined });
    this.isGone = false;
  }

  /**
   * Call this when the shopper may be back in the cart. Drops a new slot if they have picked it without updating the
   * order, or if it is no longer available. The cart then gets the prices for the previous slot again.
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
