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
import { whenBack } from '../frame/when-back';
import { EditCheck } from './edit/edit-check';
import { isOrderEditable, isOrderOpen } from './edit/edit-policy';
import { Orders } from './orders';
import type { Order, OrderStatusRecord } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper's last order has been found, and may be edited. */
    'order.edit': void;
    /** What the open order is at, asked again and again. */
    'editOrder.polling': OrderStatusRecord;
    /** An order in edit has been updated, perhaps to another slot. */
    'order.update.timeslot.refresh': { order?: Order };
  }
}

const POLL_EVERY = 240_000;
const DAY = 86_400_000;
/** The order is an offer beside what the screen is for: nobody waits for it, or misses it. */
const UNASKED = { fireAndForgot: true };

/**
 * The shopper's last order, for a screen that shows it and offers to edit it. Each host has its own: it names this
 * class among its `providers`.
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

  /** None until it is loaded. */
  order?: Order;
  private hasFetched = false;
  /** Until the back end has said otherwise, or it is shown as over: what has ended since is asked for once more. */
  private isOpen = false;
  /** Whether it may be edited, and the shopper. */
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
    // A sleeping phone doesn't ask, and another device may have cancelled or moved the order.
    whenBack(() => void this.askStatus());
    void this.load();
  }

  /** Asks the back end, unless this host has done so already. */
  loadLastOrder(): void {
    if (this.hasFetched) return;
    this.show(undefined);
    void this.load(true);
  }

  async editOrder(event: Event): Promise<void> {
    event.stopPropagation();
    if (this.isAsking) return;
    this.isAsking = true;
    if (!this.order) await this.events.next('order.edit');
    const { order } = this;
    const mayEdit = !!order && (await this.check.mayEdit(order, this.staying));
    if (mayEdit) await this.ordersService.editOrderDialog(order).catch(() => void this.load(true));
    this.isAsking = false;
  }

  /** It is that order, and may still be changed: what comes at once, or was taken from the store, never is. */
  isChangeable(orderId?: number): boolean {
    const { order } = this;
    if (!order || order.id !== orderId || !isOrderEditable(order)) return false;
    // An ordinary area may bring it at once, too.
    return this.mode.isOffered
      ? Number(order.deliveryTimeTypeId) !== DELIVERY_TIMES_TYPES.EXPRESS_DELIVERY
      : order.branchDeliveryTypeId !== DELIVERY_TYPES.PICK_AND_GO;
  }

  /** Its slot begins so many days from today, by the shop's calendar; it may end at midnight, or after. */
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

  private async load(isFresh = false): Promise<void> {
    this.hasFetched = false;
    const login = this.session.getUserLoginData();
    if (!login) return this.show(undefined);
    const { lastOrder } = this.ordersService;
    if (lastOrder && !isFresh) return this.show(lastOrder);
    this.hasFetched = true;
    // What didn't come is asked for again with the host's next try.
    await this.fetch(login.uid).catch(() => (this.hasFetched = false));
  }

  private async fetch(uid: number): Promise<void> {
    const order = await this.ordersService.getLastOrder(UNASKED);
    if (!order?.id) return;
    const isBlocked = await this.staying(this.check.isBlocked(order, UNASKED));
    // The shopper may have logged out meanwhile.
    if (this.session.getUserLoginData()?.uid !== uid) return;
    if (isBlocked) return this.check.tell();
    this.ordersService.lastOrder = order;
    this.show(order);
    this.events.emit('order.edit');
  }

  /** Keeps asking for its status while it is on its way. */
  private show(order?: Order): void {
    clearTimeout(this.timer);
    this.order = order;
    this.isOpen = !!order && isOrderOpen(order);
    if (this.isOpen) this.timer = setTimeout(() => void this.askStatus(), POLL_EVERY);
  }

  private async askStatus(): Promise<void> {
    const { order } = this;
    if (!order || !this.isOpen) return;
    const status = await quietly(this.staying(this.ordersService.getOrderStatus(order.id)));
    // Another may be shown by now.
    if (!status || this.order !== order) return;
    const { lastOrder } = this.ordersService;
    // Whoever shows it next begins where it is now.
    if (lastOrder?.id === order.id) this.ordersService.lastOrder = { ...lastOrder, ...status };
    this.events.emit('editOrder.polling', status);
    this.show(status);
  }
}
