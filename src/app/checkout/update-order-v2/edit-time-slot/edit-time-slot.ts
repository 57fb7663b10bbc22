import { Component, DestroyRef, inject } from '@angular/core';
import { AreaFinder } from '../../../areas/area-finder';
import { getAreaAddressText } from '../../../areas/area-text';
import { QvDeliveryTimesService } from '../../../areas/delivery-times';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../../areas/enums';
import { SlotPicker } from '../../../areas/slot-picker/slot-picker';
import { sortSlots } from '../../../areas/slots';
import type { AreaTimes, SlotDay } from '../../../areas/types';
import { Cart } from '../../../cart/cart';
import { outageText } from '../../../frame/api/outage';
import { Config } from '../../../frame/config/config';
import { toShopTime } from '../../../frame/config/shop-clock';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { Events } from '../../../frame/events';
import { WrittenPipe, weekday, formatMoment } from '../../../frame/filters/dates';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { task } from '../../../frame/task';
import { refreshWhenOld } from '../../../frame/when-back';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { calculatePostponeUpdateDateTime } from '../../../orders/edit/edit-policy';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { Orders } from '../../../orders/orders';
import { SlotChange } from '../../../orders/edit/slot-change';
import type { Order } from '../../../orders/types';
import { UpdateOrderV2Ctrl } from '../update-order-v2';

const DAY = 86_400_000;

/** The step in which the shopper chooses another slot for the order, in the same area. */
@Component({
  selector: 'edit-time-slot',
  imports: [FILTERS, LoadFailed, QvDialog, SlotPicker, WrittenPipe],
  templateUrl: './edit-time-slot.html',
  styleUrl: './edit-time-slot.scss',
})
export class EditOrderTimeslotCtrl {
  private readonly areas = inject(AreaFinder);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  protected readonly dialog = inject(UpdateOrderV2Ctrl);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly orders = inject(Orders);
  private readonly slotChange = inject(SlotChange);
  private readonly times = inject(QvDeliveryTimesService);

  protected order?: Order;
  /** The days to choose from. Undefined until they are loaded. */
  protected timesSlots?: SlotDay[];
  protected pickingAddress = '';
  protected problem = '';
  private getDeliveryTimeInProgress = false;
  protected readonly close = () => void this.dialog.close();

  constructor() {
    this.events.on('cart.editOrderId.change', () => void this.returnIfNotInEdit(), inject(DestroyRef));
    // Some slots may have passed or been taken since they were loaded.
    refreshWhenOld(async () => this.order && (await this.setDeliveryTimes()));
    void this.load();
    void this.returnIfNotInEdit();
  }

  /**
   * Returns to the first step of the dialog if the order isn't being edited: a link may have opened this step directly,
   * or the edit may have ended on another device.
   */
  private async returnIfNotInEdit(): Promise<void> {
    const order = await this.edit.waitForOrder();
    if (order?.id !== this.dialog.orderId()) this.dialog.returnToFirstStep();
  }

  protected readonly load = task(async () => {
    const id = this.dialog.orderId();
    const { orderInEdit } = this.orders;
    const isInEdit = orderInEdit?.id === id;
    // If the shopper has already chosen a new slot during this edit, shows it as the order's current one.
    this.order = isInEdit
      ? { ...orderInEdit, ...this.dialog.slotBefore }
      : await this.orders.getOrderDetails(id, { fireAndForgot: true });
    const [areas] = await Promise.all([this.areas.getAreas(), this.setDeliveryTimes()]);
    const area = areas.find(each => each.id === this.order!.branchAreaId);
    this.pickingAddress = area ? getAreaAddressText(area) : '';
  });

  protected get isDelivery(): boolean {
    return this.order?.branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY;
  }

  /** The day of the order's current slot. */
  protected get currentDayText(): string {
    const from = this.order!.shippingTimeFrom;
    const day = `${translate('on_day')} ${weekday(from)}${translate(',')} ${formatMoment(from, 'date')}`;
    return `${day} ${translate('at_hour')}`.trim();
  }

  /** Loads the days to which the order may be moved. With `scroll`, adds the days after the last one that is listed. */
  protected async setDeliveryTimes({ scroll = false } = {}): Promise<void> {
    const order = this.order!;
    const limitDate = toShopTime(calculatePostponeUpdateDateTime(order.timePlaced!), this.config);
    const last = this.timesSlots?.at(-1)?.date;
    const startDate = scroll ? this.dayAfter(last) : undefined;
    if (scroll && (this.getDeliveryTimeInProgress || startDate! > limitDate)) return;
    this.getDeliveryTimeInProgress = true;
    try {
      const { id: languageId } = this.config.language;
      const { branchAreaId: areaId, branchDeliveryTypeId: type } = order;
      const { area } = await this.times.getTimes(type!, { languageId, areaId, startDate, maxDisplayDays: limitDate });
      const days = this.daysOf(area).filter(({ date }) => new Date(date) <= limitDate);
      this.dialog.delivery.area = area;
      // If there are no further days, the list mustn't change: a change would make the slot picker ask for more days
      // again.
      if (scroll && !days.length) return;
      if (!scroll || !this.dialog.delivery.slot) this.preselectSlot(days);
      this.timesSlots = [...((scroll && this.timesSlots) || []), ...days];
    } finally {
      this.getDeliveryTimeInProgress = false;
    }
  }

  private dayAfter(last?: string | Date): Date {
    return last
      ? new Date(new Date(last).getTime() + DAY)
      : new Date(Math.floor(this.times.now().getTime() / DAY) * DAY);
  }

  private daysOf({ id, areas = [], timesObject }: AreaTimes): SlotDay[] {
    const listed = areas.length > 1 ? areas.find(each => each.id === id) : undefined;
    return (listed?.timesObject ?? timesObject)?.times?.localDelivery?.[DELIVERY_TIMES_TYPES.REGULAR] ?? [];
  }

  /**
   * Preselects the slot that was chosen before. If `days` don't contain it, preselects the order's own slot, or else
   * the first one.
   */
  private preselectSlot(days: SlotDay[]): void {
    sortSlots(days, !!this.config.retailer!.twoHourLaw && this.isDelivery);
    const all = days.flatMap(day => (day.times ?? []).map(slot => ({ day, slot })));
    const { delivery } = this.dialog;
    const findSlot = (from?: string, to?: string) =>
      all.find(({ slot }) => isSameTime(slot.newFrom, from) && isSameTime(slot.newTo, to));
    const before = delivery.slot && findSlot(delivery.slot.newFrom, delivery.slot.newTo);
    const own = findSlot(this.order!.shippingTimeFrom, this.order!.shippingTimeTo);
    Object.assign(delivery, before ?? own ?? all[0] ?? { day: days[0] });
  }

  /**
   * Whether the update can be confirmed. Both the start and the end of the slot have to differ from the order's, and
   * the order has to be in the cart, which takes a moment after a reload.
   */
  protected get isAbleUpdate(): boolean {
    const { slot } = this.dialog.delivery;
    const { shippingTimeFrom, shippingTimeTo } = this.order!;
    const isOther = !!slot && !isSameTime(slot.newFrom, shippingTimeFrom) && !isSameTime(slot.newTo, shippingTimeTo);
    return isOther && this.orders.orderInEdit?.id === this.order!.id;
  }

  /**
   * Lets the back end calculate the cart's prices for the chosen slot. If the order would lose products or discounts,
   * shows which. If not, updates it.
   */
  protected async confirm(): Promise<void> {
    const { dialog } = this;
    if (dialog.loading) return;
    const { slot, area } = dialog.delivery;
    const { id, timePlaced } = this.order!;
    this.problem = '';
    dialog.loading = true;
    try {
      await this.slotChange.trySlot(slot!, area);
      if (dialog.isClosingOrClosed) return;
      const sales = await this.cart.checkIrrelevantSales(slot, { id, timePlaced });
      if (sales) dialog.showSales(sales);
      else await dialog.updateOrder();
    } catch {
      this.problem = outageText();
    }
    dialog.loading = false;
  }
}

const isSameTime = (a?: string, b?: string): boolean => new Date(a ?? '').getTime() === new Date(b ?? '').getTime();
