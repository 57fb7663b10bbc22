import { DestroyRef, Injectable, inject } from '@angular/core';
import { ChosenArea } from '../areas/chosen-area';
import { Session } from '../account/session';
import { getDeliveryTypeText } from '../areas/delivery-methods';
import { DeliveryMode } from '../areas/delivery-mode';
import { QvDeliveryTimesService } from '../areas/delivery-times';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../areas/enums';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { quietly } from '../frame/quietly';
import { staying } from '../frame/staying';
import { onReturnOrReconnect } from '../frame/when-back';
import { EditCheck } from './edit/edit-check';
import { isOrderEditable, isOrderOpen } from './edit/edit-policy';
import { Orders } from './orders';
import type { Order, OrderStatusRecord } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper's last order is loaded, and the store hasn't blocked it from being edited. */
    'order.edit': void;
    /** The latest status of the open order, which is requested again and again. */
    'editOrder.polling': OrderStatusRecord;
    /** The order being edited has been updated, perhaps to another slot. */
    'order.update.timeslot.refresh': { order?: Order };
  }
}

const POLL_EVERY = 240_000;
const DAY = 86_400_000;
/** No loading indicator and no alerts, because the screens that show the last order also work without it. */
const UNASKED = { fireAndForgot: true };

/**
 * The shopper's last order, for a component that shows it and offers to edit it. Each of these components lists this
 * class in its own `providers`, and so gets its own instance.
 */
@Injectable()
export class LastOrder {
  private readonly check = inject(EditCheck);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly events = inject(Events);
  private readonly mode = inject(DeliveryMode);
  readonly ordersService = inject(Orders);
  private readonly session = inject(Session);
  private readonly staying = staying();
  private readonly times = inject(QvDeliveryTimesService);

  /**
   * Undefined until the order is loaded, if there is none, or if the store has blocked it from being edited. An order
   * that was already cached isn't checked for that.
   */
  order?: Order;
  private hasFetched = false;
  /**
   * Whether the order was open when its status last arrived. As long as it is, the status is requested again and again.
   */
  private isOpen = false;
  /** Whether `editOrder` is in progress. Further taps on “Edit order” do nothing then. */
  isAsking = false;
  private timer?: ReturnType<typeof setTimeout>;

  constructor() {
    const destroyRef = inject(DestroyRef);
    destroyRef.onDestroy(() => clearTimeout(this.timer));
    this.events.on(
      'order.update.timeslot.refresh',
      ({ order }) => {
        if (!order || !this.order) return;
        const { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay } = order;
        Object.assign(this.order, { shippingTimeFrom, shippingTimeTo, shippingTimeFromDisplay });
        this.show(this.order);
      },
      destroyRef,
    );
    // When the shopper returns, the status may be out of date, because the timer doesn't run while the phone sleeps.
    onReturnOrReconnect(() => void this.refreshStatus());
    void this.loadCachedOrNew();
  }

  /** Requests the shopper's last order, unless this instance has already done so. */
  loadLastOrder(): void {
    if (this.hasFetched) return;
    this.show(undefined);
    void this.loadCachedOrNew(true);
  }

  async editOrder(event: Event): Promise<void> {
    event.stopPropagation();
    if (this.isAsking) return;
    this.isAsking = true;
    if (!this.order) await this.events.next('order.edit');
    const { order } = this;
    const mayEdit = !!order && (await this.check.checkOrExplain(order, this.staying));
    if (mayEdit) await this.ordersService.editOrderDialog(order).catch(() => void this.loadCachedOrNew(true));
    this.isAsking = false;
  }

  /** Whether this is the last order, and the shopper can still change it. */
  isChangeable(orderId?: number): boolean {
    const { order } = this;
    if (!order || order.id !== orderId || !isOrderEditable(order)) return false;
    // If the retailer offers express delivery, express orders can't be changed. Looks at the type of the slot, because
    // areas for ordinary deliveries may have express slots, too.
    return this.mode.isOffered
      ? Number(order.deliveryTimeTypeId) !== DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY
      : order.branchDeliveryTypeId !== DELIVERY_TYPES.PICK_AND_GO;
  }

  /**
   * Whether the order's slot begins today, by the shop's calendar. With `days`, whether it begins that many days later.
   * The end of the slot doesn't matter, because it may be after midnight.
   */
  isDeliveryToday(days = 0): boolean {
    const day = (time: number) => Math.floor(time / DAY);
    return day(Date.parse(this.order?.shippingTimeFrom ?? '')) === day(this.times.now().getTime()) + days;
  }

  get retailerPhoneNumber(): string | undefined {
    return this.config.retailer?.contactPhone || this.chosen.branch?.phone;
  }

  get deliveryTypeText(): 'delivery' | 'pickup' | '' {
    return getDeliveryTypeText(this.ordersService.lastOrder?.branchDeliveryTypeId);
  }

  private async loadCachedOrNew(isFresh = false): Promise<void> {
    this.hasFetched = false;
    const login = this.session.getUserLoginData();
    if (!login) return this.show(undefined);
    const { lastOrder } = this.ordersService;
    if (lastOrder && !isFresh) return this.show(lastOrder);
    this.hasFetched = true;
    // After a failure, the next call of `loadLastOrder` requests the order again.
    await this.fetchAndShow(login.uid).catch(() => (this.hasFetched = false));
  }

  private async fetchAndShow(uid: number): Promise<void> {
    const order = await this.ordersService.getLastOrder(UNASKED);
    if (!order?.id) return;
    const isBlocked = await this.staying(this.check.fetchIsBlocked(order, UNASKED));
    // The shopper may have logged out meanwhile.
    if (this.session.getUserLoginData()?.uid !== uid) return;
    if (isBlocked) return this.check.alertTooLate();
    this.ordersService.lastOrder = order;
    this.show(order);
    this.events.emit('order.edit');
  }

  /** Shows an order, and requests its status again and again while it is open. */
  private show(order?: Order): void {
    clearTimeout(this.timer);
    this.order = order;
    this.isOpen = !!order && isOrderOpen(order);
    if (this.isOpen) this.timer = setTimeout(() => void this.refreshStatus(), POLL_EVERY);
  }

  private async refreshStatus(): Promise<void> {
    const { order } = this;
    if (!order || !this.isOpen) return;
    const status = await quietly(this.staying(this.ordersService.getOrderStatus(order.id)));
    // Another order may be shown by now.
    if (!status || this.order !== order) return;
    const { lastOrder } = this.ordersService;
    // Updates the cached order, so that the next screen shows the current status at once.
    if (lastOrder?.id === order.id) this.ordersService.lastOrder = { ...lastOrder, ...status };
    this.events.emit('editOrder.polling', status);
    this.show(status);
  }
}
