import { Injectable, Injector, inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { alertFailure } from '../frame/api/tell-failure';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { inTab, onDevice } from '../frame/kept';
import { quietly } from '../frame/quietly';
import { checkIsPremiumEditOrderToggled, isOrderOpen } from './edit/edit-policy';
import { OrderEdit } from './edit/order-edit';
import { ORDER_STATUSES, OrderStatus } from './enums';
import type { Order, OrderDelivery, OrderStatusRecord, PackageStatus } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper has cancelled this order. */
    'orders.cancelOrder': Order;
    /** The id of an order that the shopper has cancelled. Emitted together with `orders.cancelOrder`. */
    orderCanceled: number;
    /** The shopper has begun to edit this order. Nothing listens to this event so far. */
    orderEdit: Order;
  }
}

const BARCODE_KEY = 'zentaroScannedCart';
const HAD_ORDER = 'hadOpenOrder';

/** The steps of the dialog in which an order is edited. */
export type EditStep = 'LAUNCH_EDIT' | 'TIMESLOT' | 'IRRE_SALES' | 'FINISH';

const LATEST = 20;
/**
 * Among how many earlier orders `getLastOrder` looks for an open one. They are only a few, because the response
 * contains all their products, and the home screen may request them at every visit.
 */
const FEW = 4;

const processing = {
  title: 'Processing',
  description: 'The order is currently being collected by our trained shoppers',
};
const collecting = 'Your order is currently being collected by our trained shoppers';

/** The shopper's placed orders: reading, cancelling and editing them. */
@Injectable({ providedIn: 'root' })
export class Orders {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The shopper's last order, cached by the screens that show it. */
  lastOrder: Order | null = null;

  /** The texts that explain each status to the shopper, as keys for `translate`. */
  readonly orderStatus: Record<OrderStatus, { title: string; description: string }> = {
    [ORDER_STATUSES.NEW]: { title: 'New order', description: 'Your order has been received' },
    [ORDER_STATUSES.CHARGED]: { title: 'Charged', description: 'Your order has been collected' },
    [ORDER_STATUSES.DELIVERED]: { title: 'Delivered', description: 'Your order has been collected' },
    [ORDER_STATUSES.CANCELLED]: { title: 'Cancelled', description: 'The order was canceled' },
    [ORDER_STATUSES.SUSPENDED]: processing,
    [ORDER_STATUSES.PROCESSING]: processing,
    [ORDER_STATUSES.USER_CONFIRMED]: processing,
    [ORDER_STATUSES.COLLECTED]: { title: 'Collected', description: collecting },
    [ORDER_STATUSES.REGISTERED]: { title: 'Registered', description: collecting },
    [ORDER_STATUSES.WAITING_FOR_CONFIRMATION]: {
      title: 'Waiting for confirmation',
      description:
        'A message has been sent to the number on your order, kindly confirm the replacements and we will complete ' +
        'your order',
    },
  };

  /** Set while the dialog for cancelling an order is open, which first asks the shopper, and then confirms the result. */
  cancelling?: Promise<unknown>;

  constructor() {
    this.events.on('logout', () => (this.lastOrder = this.barcode = null));
    this.events.on('checkout', () => (this.hadOpenOrder = true));
  }

  /** The order being edited, if it is loaded. `OrderEdit` manages it. */
  get orderInEdit(): Order | null {
    return this.edit.order;
  }

  /**
   * Whether the shopper had an open order, as far as the app last knew. If so, the home screen reserves space for the
   * order until it is loaded.
   */
  get hadOpenOrder(): boolean {
    return onDevice.getItem(HAD_ORDER) === 'true';
  }

  set hadOpenOrder(had: boolean) {
    onDevice.setItem(HAD_ORDER, String(had));
  }

  /**
   * The barcode of the shopping cart that the shopper has scanned in a branch for Pick & Go. It is stored, because the
   * phone may reload the app before the order is placed.
   */
  get barcode(): string | null {
    return inTab.getItem(BARCODE_KEY);
  }

  set barcode(code: string | null) {
    if (code) inTab.setItem(BARCODE_KEY, code);
    else inTab.removeItem(BARCODE_KEY);
  }

  /**
   * Returns the newest open order, if one of the last few is open. Otherwise, returns the last order, or null if the
   * shopper hasn't ordered yet.
   */
  async getLastOrder(apiOptions?: ApiOptions): Promise<Order | null> {
    const last = await this.api.request<Order | null>({ url: '/retailers/:rid/users/:uid/lastOrder' }, apiOptions);
    // Without an order, the response may be an empty record.
    if (!last?.id) return null;
    if (isOrderOpen(last)) return last;
    return (await this.getOrders(1, FEW, apiOptions)).find(isOrderOpen) ?? last;
  }

  /** Returns placed orders, the newest first. */
  async getOrders(start: number, max: number, apiOptions?: ApiOptions): Promise<Order[]> {
    return (await this.api.request<Order[] | null>({ url: ORDERS, params: { start, max } }, apiOptions)) || [];
  }

  /**
   * Returns enough recent orders to find the one that was made from a certain cart, even if other devices have ordered
   * since.
   */
  getRecentOrders(): Promise<Order[]> {
    return this.getOrders(0, LATEST, { hideError: true });
  }

  getOrderStatus(orderId: number): Promise<OrderStatusRecord> {
    return this.api.request({ url: `${ORDERS}/${orderId}/status` }, { fireAndForgot: true });
  }

  getOrderDetails(orderId: number, apiOptions?: ApiOptions): Promise<Order> {
    return this.api.request({ url: `${BRANCH_ORDERS}/${orderId}` }, apiOptions);
  }

  /** Requests whether the store has blocked the shopper from editing the order. */
  checkIfUserCanUpdateOrder(orderId: number, apiOptions?: ApiOptions): Promise<{ isCustomerEditBlocked?: boolean }> {
    return this.api.request({ url: `/v2/retailers/:rid/orders/${orderId}/isCustomerEditBlocked` }, apiOptions);
  }

  getOrderBoxesStatuses(orderId: number, apiOptions?: ApiOptions): Promise<PackageStatus[]> {
    const url = `/v2/retailers/${this.config.retailerId}/delivery/order/${orderId}/status-order-boxes`;
    return this.api.request({ url, headers: { 'api-version': '2.0' } }, apiOptions);
  }

  /** Returns null if no delivery of the order is known. */
  getOrderDeliveryStatus(orderId: number): Promise<OrderDelivery | null> {
    const url = `/v2/retailers/${this.config.retailerId}/delivery/order/${orderId}`;
    return this.api.request({ url }, { fireAndForgot: true });
  }

  /** Asks whether to cancel the order, and cancels it if the shopper agrees. Settles when the dialog has closed. */
  cancelOrder(order: Order, apiOptions?: ApiOptions): Promise<unknown> {
    const cancel = async () => {
      const answer = await this.api
        .request<Order['additionalData']>(
          { method: 'POST', url: `${BRANCH_ORDERS}/${order.id}/_cancel`, takesLong: true },
          { ...apiOptions, hideError: true },
        )
        .catch(failure => this.requireCancelledOrAlert(order, failure, apiOptions));
      // Updates the order here as well, because the screen's request to reload it may fail.
      order.statusId = ORDER_STATUSES.CANCELLED;
      this.events.emit('orders.cancelOrder', order);
      this.events.emit('orderCanceled', order.id);
      order.additionalData = answer;
    };
    const load = () => import('./cancel-order/cancel-order').then(m => m.CancelOrder);
    const inputs = { order, cancel };
    // `multiple` lets an alert about a failure open above this dialog.
    const options = { multiple: true, focusOnOpen: false, clickOutsideToClose: false };
    // A second tap doesn't open a second dialog.
    return (this.cancelling ??= this.design
      .dialog({ load, inputs, ...options })
      .finally(() => (this.cancelling = undefined)));
  }

  /**
   * After a failed cancellation, checks whether the order is cancelled all the same: the response may have been lost,
   * or another device was faster. If it isn't cancelled, reports the failure and throws it again.
   */
  private async requireCancelledOrAlert({ id }: Order, failure: unknown, apiOptions?: ApiOptions): Promise<undefined> {
    const now = await quietly(this.getOrderStatus(id));
    if (now?.statusId === ORDER_STATUSES.CANCELLED) return;
    alertFailure(this.events, failure, apiOptions);
    throw failure;
  }

  /**
   * Opens the dialog in which the shopper can begin to edit a placed order. Some retailers also let them choose another
   * slot there.
   */
  async editOrderDialog(order: Order): Promise<unknown> {
    if (checkIsPremiumEditOrderToggled()) return this.editOrderDialogV2(order.id);
    return this.edit.askAndBeginEdit(order);
  }

  /** Puts a placed order into the cart without asking. */
  readonly enableEditOrder = (orderId: number, paramsAnew?: RawParams) => this.edit.beginEdit(orderId, paramsAnew);
  /** Gives up the edit, so that the order stays as it was placed. May reject if the back end can't be notified. */
  readonly cancelEdit = () => this.edit.endEdit('givenUp');
  /** Begins to watch for edits that start or end on another device. */
  readonly watchEditOrderId = () => this.edit.followCartUpdates();

  editOrderDialogV2(orderId?: number): Promise<unknown> {
    return this.openEditOrderDialog('LAUNCH_EDIT', true, orderId);
  }

  /** Opens the dialog in which an order gets another slot or is updated. */
  async openEditOrderDialog(step: EditStep, isCancelOnClose: boolean, orderId?: number): Promise<unknown> {
    if (!orderId) throw new Error('Missing orderId');
    if (typeof isCancelOnClose !== 'boolean') throw new Error('Missing isCancelOnClose');
    const dialogs = this.injector.get(QvDialogUrlManager);
    return dialogs.setDialogParams({ updateOrderV2: '1', step, isCancelOnClose, orderId });
  }
}

const ORDERS = '/retailers/:rid/users/:uid/orders';
const BRANCH_ORDERS = '/v2/retailers/:rid/branches/:bid/users/:uid/orders';
