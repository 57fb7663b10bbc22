import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { CartCheckout, SlotUpdate } from '../cart-screen/cart-checkout';
import { Events } from '../../frame/events';
import { quietly } from '../../frame/quietly';
import { closeUpdateDialog } from './close-update-dialog';
import { SlotChange } from '../../orders/edit/slot-change';

/** Sends an order in edit from the dialog that gives it another slot. */
@Injectable({ providedIn: 'root' })
export class UpdateOrderV2Service {
  private readonly checkout = inject(CartCheckout);
  private readonly events = inject(Events);
  private readonly slotChange = inject(SlotChange);
  private readonly state = inject(StateService);

  /** The shopper has just asked for another slot, and the dialog that opens next lets them choose it. */
  isForSlot = false;

  /** What stops the update tells the shopper; the order stays in edit then, and is to come in the new slot. */
  async editOrder(change: SlotUpdate): Promise<void> {
    const { slotChange } = this;
    if (slotChange.isUnderWay) return;
    slotChange.isUnderWay = true;
    slotChange.settle();
    await this.checkout.goOn(change).catch(failure => this.checkout.stopped(failure));
    slotChange.isUnderWay = false;
    this.events.emit('order.update.timeslot.stop-loading');
    await quietly(slotChange.giveUp());
  }

  /** Whoever goes elsewhere meanwhile stays there. */
  async goToHomePage(): Promise<void> {
    const { current } = this.state;
    await closeUpdateDialog(this.events, 2000);
    if (this.state.current === current) await this.state.go('app.home');
  }
}
