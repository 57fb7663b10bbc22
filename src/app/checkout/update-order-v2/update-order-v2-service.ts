import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { CartCheckout, SlotUpdate } from '../cart-screen/cart-checkout';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { closeUpdateDialog } from './close-update-dialog';
import { SlotChange } from '../../orders/edit/slot-change';

/** Updates the order being edited when the shopper confirms that in the dialog for changing the slot. */
@Injectable({ providedIn: 'root' })
export class UpdateOrderV2Service {
  private readonly checkout = inject(CartCheckout);
  private readonly events = inject(Events);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);

  /** Tells the dialog that opens next that the shopper wants to change the slot, not the products. */
  isForSlot = false;

  /**
   * Updates the order, also to a new slot if the shopper has just confirmed one. Doesn't reject if the update fails.
   */
  async editOrder(change: SlotUpdate): Promise<void> {
    const { slotChange } = this;
    if (slotChange.isUnderWay) return;
    slotChange.isUnderWay = true;
    slotChange.confirmTriedSlot();
    await this.checkout.openCheckoutOrUpdate(change).catch(failure => this.checkout.reportFault(failure));
    slotChange.isUnderWay = false;
    this.events.emit('order.update.timeslot.stop-loading');
    await quietly(slotChange.dropTriedSlot());
  }

  /** Closes the dialog and opens the home screen, unless the shopper opens another screen meanwhile. */
  async goToHomePage(): Promise<void> {
    const { current } = this.state;
    await closeUpdateDialog(this.events, 2000);
    if (this.state.current === current) await this.state.go('app.home');
  }
}
