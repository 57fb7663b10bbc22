import { Component, OnInit, inject } from '@angular/core';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { getTranslatedFullDateTime } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { getTextByLangAndReplaceParams } from '../../../frame/filters/retailer-text';
import { display } from '../../../frame/filters/display';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { quietly } from '../../../frame/quietly';
import { task } from '../../../frame/task';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { calculateLastUpdateOrderDateTime, checkCanUpdateTimeSlot } from '../../../orders/edit/edit-policy';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { Orders } from '../../../orders/orders';
import { isDelivery } from '../../../orders/slot-text';
import type { Order } from '../../../orders/types';
import { UpdateOrderV2Ctrl } from '../update-order-v2';

type Text = Parameters<typeof getTextByLangAndReplaceParams>[0];

/** The first step of the dialog, which asks whether to change the products or the slot of the order. */
@Component({
  selector: 'launch-edit-order',
  imports: [FILTERS, LoadFailed, QvDialog, QvIcon],
  templateUrl: './launch-edit-order.html',
  styleUrl: './launch-edit-order.scss',
  // The button that cancels the order is inserted into a text as HTML, so clicks on it are handled here.
  host: { '(click)': 'cancelOrder($event)' },
})
export class LaunchEditOrderCtrl implements OnInit {
  protected readonly dialog = inject(UpdateOrderV2Ctrl);
  private readonly edit = inject(OrderEdit);
  private readonly orders = inject(Orders);
  protected readonly popup = display.retailer?.settings?.changeTimeSlot?.orderUpdatePopup ?? {};

  protected order?: Order;
  protected isUpdateSlotDisabled = false;
  protected readonly close = () => void this.dialog.close();

  ngOnInit(): void {
    void this.load();
  }

  protected readonly load = task(async () => {
    const order = await this.orders.getOrderDetails(this.dialog.orderId(), { fireAndForgot: true });
    this.isUpdateSlotDisabled = !checkCanUpdateTimeSlot(order);
    this.order = order;
  });

  /**
   * Whether another order is being edited. If the shopper begins to edit this order, they lose their unsent changes of
   * the other one.
   */
  protected get isOtherOrderInEdit(): boolean {
    return ![undefined, this.dialog.orderId()].includes(this.edit.orderId);
  }

  protected get isDelivery(): boolean {
    return !!this.order && isDelivery(this.order);
  }

  protected get slotButton() {
    return this.isDelivery ? this.popup.updateDeliveryBtn : this.popup.updatePickupBtn;
  }

  /**
   * Returns the retailer's own text or, if there is none, the app's text of that name. Fills in the delivery method and
   * the latest time at which the slot can be changed.
   */
  protected popupText(own: Text, name: string): string {
    const { branchDeliveryTypeId, shippingTimeFrom } = this.order!;
    const latest = calculateLastUpdateOrderDateTime(shippingTimeFrom);
    return getTextByLangAndReplaceParams(own, `update_order_popup_${name}`, [
      { key: '{delivery method}', value: translate(`delivery_type_${branchDeliveryTypeId}`).toLowerCase() },
      { key: '{time calculate}', value: latest ? getTranslatedFullDateTime(latest) : '' },
    ]);
  }

  /** The text about cancelling the order, as HTML with a button in it. */
  protected get cancelText(): string {
    const button = `<button type="button" class="link cancel-btn">${translate('cancel order')}</button>`;
    return this.popupText(this.popup.cancelOrderText, 'cancel_def').replace('{cancel order}', () => button);
  }

  protected async cancelOrder({ target }: Event): Promise<void> {
    if (!(target as Element).closest('.cancel-btn')) return;
    await this.dialog.close({ shouldKeepEditMode: true });
    const order = await quietly(this.orders.getOrderDetails(this.dialog.orderId()));
    if (order) await quietly(this.orders.cancelOrder(order));
  }
}
