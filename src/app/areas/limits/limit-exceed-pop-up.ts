import { Component, inject, input } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../chosen-area';
import { Cart } from '../../cart/cart';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { QvDialog } from '../../frame/dialogs/qv-dialog/qv-dialog';
import { QvIcon } from '../../frame/icons/icon';
import { DeliveryMode } from '../delivery-mode';
import { DELIVERY_MODE_TOGGLE, DELIVERY_TYPES } from '../enums';
import { limitMessage, limitText } from '../product-limit';
import { ShopperArea } from '../shopper-area';

/**
 * Tells the shopper that the cart has more products than express delivery accepts. Returns what they choose to do about
 * it.
 */
@Component({
  selector: 'qv-limit-exceed-pop-up',
  imports: [QvDialog, QvIcon],
  template: `
    <qv-dialog [heading]="text('popUpTitle', 'Limit Exceeded')" [close]="close">
      <p class="icons"><qv-icon name="qv-icon-express-delivery" /></p>
      <p>{{ message }}</p>
      <button type="button" class="button" actions (click)="adjustCartAndCloseDialog()">
        {{ text('adjustCartButton', 'Adjust Your Cart') }}
      </button>
      @if (isShowSwitchToScheduledDelivery()) {
        <button type="button" class="button second" actions (click)="switchToScheduledDelivery()">
          {{ text('scheduledDeliveryButton', 'Switch to Scheduled Delivery') }}
        </button>
      }
    </qv-dialog>
  `,
  styleUrl: './limits.scss',
})
export class LimitExceedWarning {
  private readonly chosen = inject(ChosenArea);
  private readonly delivery = inject(DeliveryMode);
  private readonly dialog = inject(OpenDialog);
  private readonly shopperArea = inject(ShopperArea);
  private readonly state = inject(StateService);
  protected readonly text = limitText;
  protected readonly message = limitMessage(inject(Cart).total.lines);
  readonly isShowSwitchToScheduledDelivery = input(false);

  protected readonly close = () => this.dialog.hide();

  protected adjustCartAndCloseDialog(): void {
    this.dialog.hide({ isChangeExpressDelivery: true });
    if (!this.isShowSwitchToScheduledDelivery()) void this.state.go('app.cart');
  }

  protected switchToScheduledDelivery(): void {
    this.dialog.hide({ isSwitchToDelivery: true });
    const { areas = [], foundScheduledDeliveryOrPickupArea: own } = this.chosen.branch ?? {};
    // Prefer the area that was found for this shopper.
    const area = [own, ...areas].find(each => each?.deliveryTypeId === DELIVERY_TYPES.DELIVERY);
    if (!area) return;
    void this.shopperArea.switchArea(area);
    this.delivery.setMode(DELIVERY_MODE_TOGGLE.SCHEDULED_DELIVERY_PICKUP);
  }
}
