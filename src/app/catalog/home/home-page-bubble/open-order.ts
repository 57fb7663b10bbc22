import { Component, inject } from '@angular/core';
import { DeliveryMode } from '../../../areas/delivery-mode';
import { BRANCH_AREA_TYPES, DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../../areas/enums';
import { Config } from '../../../frame/config/config';
import { WrittenPipe, weekday } from '../../../frame/filters/dates';
import { TranslatePipe, translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { LastOrder } from '../../../orders/last-order';
import { checkIsPremiumEditOrderToggled, isOrderEditable, isOrderInStatuses } from '../../../orders/edit/edit-policy';
import { ORDER_STATUS_STAGES } from '../../../orders/enums';

const { EXPRESS_DELIVERY, PICK_AND_GO, DELIVERY } = DELIVERY_TYPES;

/** The shopper's open order on the home screen: its day and time, its status, and the buttons to edit it. */
@Component({
  selector: 'open-order',
  imports: [QvIcon, TranslatePipe, WrittenPipe],
  templateUrl: './open-order.html',
  styleUrl: './open-order.scss',
  providers: [LastOrder],
})
export class OpenOrder {
  private readonly config = inject(Config);
  private readonly delivery = inject(DeliveryMode);
  protected readonly widget = inject(LastOrder);
  protected readonly isEditable = isOrderEditable;

  protected get isPickup(): boolean {
    return this.widget.order?.branchAreaTypeId === BRANCH_AREA_TYPES.PICKUP;
  }

  protected get isDeliveredWithinDays(): boolean {
    return this.widget.order?.deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
  }

  /**
   * Whether a law limits the wait to two hours. Then only the start of the slot is shown, and a note about the limit.
   */
  protected get isTwoHourLaw(): boolean {
    return !!this.config.retailer?.twoHourLaw && this.widget.order?.branchDeliveryTypeId === DELIVERY;
  }

  /** "Today", "Tomorrow" or the name of the day. */
  protected get deliveryDay(): string {
    const { widget } = this;
    if (widget.isDeliveryToday()) return translate('Today');
    return widget.isDeliveryToday(1) ? translate('Tomorrow') : weekday(widget.order!.shippingTimeFrom);
  }

  protected get statusSteps(): { name: string; icon: string; done: boolean }[] {
    const { order } = this.widget;
    const { RECEIVED, READY } = ORDER_STATUS_STAGES;
    const icon = (name: string) => `qv-icons-order-status-${name}`;
    return [
      { name: 'Received', icon: icon('received'), done: true },
      { name: 'In Process', icon: icon('in-process'), done: !isOrderInStatuses(order, RECEIVED) },
      { name: 'Ready', icon: icon('ready'), done: isOrderInStatuses(order, READY) },
    ];
  }

  /**
   * Whether to show one of the two buttons that edit the order: "Edit Your Order" or, with `isPremium`, "Update order".
   */
  protected showsEditButton(isPremium: boolean): boolean {
    const type = this.widget.order?.branchDeliveryTypeId;
    // Retailers with express delivery show both buttons, but none for an express order.
    if (this.delivery.isOffered) return type !== EXPRESS_DELIVERY;
    // Without express delivery, the retailer's settings decide which of the two buttons is shown. For an order by
    // Pick & Go, neither is.
    return checkIsPremiumEditOrderToggled() === isPremium && type !== PICK_AND_GO;
  }
}
