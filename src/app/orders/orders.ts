import { Injectable, Injector, inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Api } from '../frame/api/api';
import { tellFailure } from '../frame/api/tell-failure';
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
    /** The shopper has cancelled it. */
    'orders.cancelOrder': Order;
    /** The same, by its id. */
    orderCanceled: number;
    /** It is being edited from now on. Nothing listens to it so far. */
    orderEdit: Order;
  }
}

const BARCODE_KEY = 'zentaroScannedCart';
const HAD_ORDER = 'hadOpenOrder';

/** The steps of the dialog in which an order is edited. */
export type EditStep = 'LAUNCH_EDIT' | 'TIMESLOT' | 'IRRE_SALES' | 'FINISH';

const LATEST = 20;
/** The home screen asks for them at every visit, and they come with all their products. */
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

  /** The shopper's last order, as the screens that show it have found it. */
  lastOrder: Order | null = null;

  /** What the shopper reads of each status; keys of texts. */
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

  /** The question whether to cancel an order, while it is open. */
  private cancelling?: Promise<unknown>;

  constructor() {
    this.events.on('logout', () => (this.lastOrder = this.barcode = null));
    this.events.on('checkout', () => (this.hadOpenOrder = true));
  }

  /** The placed order that the cart edits, as `OrderEdit` knows it. */
  get orderInEdit(): Order | null {
    return this.edit.order;
  }

  /** Whether there was an open order the last time, which tells how much room to keep for the next answer. */
  get hadOpenOrder(): boolean {
    return onDevice.getItem(HAD_ORDER) === 'true';
  }

  set hadOpenOrder(had: boolean) {
    onDevice.setItem(HAD_ORDER, String(had));
  }

  /** Of the cart that a pick-and-go shopper scanned. The phone may load the app anew before it is ordered. */
  get barcode(): string | null {
    return inTab.getItem(BARCODE_KEY);
  }

  set barcode(code: string | null) {
    if (code) inTab.setItem(BARCODE_KEY, code);
    else inTab.removeItem(BARCODE_KEY);
  }

  /** The newest that is still to come, or else the newest of all. */
  async getLastOrder(apiOptions?: ApiOptions): Promise<Order | null> {
    const last = await this.api.request<Order | null>({ url: '/retailers/:rid/users/:uid/lastOrder' }, apiOptions);
    if (!last?.id || isOrderOpen(last)) return last;
    return (await this.getOrders(1, FEW, apiOptions)).find(isOrderOpen) ?? last;
  }

  /** The newest first. */
  async getOrders(start: number, max: number, apiOptions?: ApiOptions): Promise<Order[]> {
    return (await this.api.request<Order[] | null>({ url: ORDERS, params: { start, max } }, apiOptions)) || [];
  }

  /** Enough of them to find the one that a cart has become, though other devices may have ordered since. */
  getLatest(): Promise<Order[]> {
    return this.getOrders(0, LATEST, { hideError: true });
  }

  getOrderStatus(orderId: number): Promise<OrderStatusRecord> {
    return this.api.request({ url: `${ORDERS}/${orderId}/status` }, { fireAndForgot: true });
  }

  getOrderDetails(orderId: number, apiOptions?: ApiOptions): Promise<Order> {
    return this.api.request({ url: `${BRANCH_ORDERS}/${orderId}` }, apiOptions);
  }

  /** Whether the store has stopped the shopper from editing the order. */
  checkIfUserCanUpdateOrder(orderId: number, apiOptions?: ApiOptions): Promise<{ isCustomerEditBlocked?: boolean }> {
    return this.api.request({ url: `/v2/retailers/:rid/orders/${orderId}/isCustomerEditBlocked` }, apiOptions);
  }

  getOrderBoxesStatuses(orderId: number, apiOptions?: ApiOptions): Promise<PackageStatus[]> {
    const url = `/v2/retailers/${this.config.retailerId}/delivery/order/${orderId}/status-order-boxes`;
    return this.api.request({ url, headers: { 'api-version': '2.0' } }, apiOptions);
  }

  /** Null for an order of which no delivery is known. */
  getOrderDeliveryStatus(orderId: number): Promise<OrderDelivery | null> {
    const url = `/v2/retailers/${this.config.retailerId}/delivery/order/${orderId}`;
    return this.api.request({ url }, { fireAndForgot: true });
  }

  /** Asks whether to cancel the order, and cancels it. Settles when the dialog has closed, whatever was decided. */
  cancelOrder(order: Order, apiOptions?: ApiOptions): Promise<unknown> {
    const cancel = async () => {
      const answer = await this.api
        .request<Order['additionalData']>(
          { method: 'POST', url: `${BRANCH_ORDERS}/${order.id}/_cancel`, takesLong: true },
          { ...apiOptions, hideError: true },
        )
        .catch(failure => this.checkCancelled(order, failure, apiOptions));
      // The screen that reads it again may not get it.
      order.statusId = ORDER_STATUSES.CANCELLED;
      this.events.emit('orders.cancelOrder', order);
      this.events.emit('orderCanceled', order.id);
      order.additionalData = answer;
    };
    const load = () => import('./cancel-order/cancel-order').then(m => m.CancelOrder);
    const inputs = { order, cancel };
    // What went wrong is said above it.
    const options = { multiple: true, focusOnOpen: false, clickOutsideToClose: false };
    // A second tap doesn't ask a second time.
    return (this.cancelling ??= this.design
      .dialog({ load, inputs, ...options })
      .finally(() => (this.cancelling = undefined)));
  }

  /** The answer to the cancellation may have been lost, or it was cancelled elsewhere: then nothing went wrong. */
  private async checkCancelled({ id }: Order, failure: unknown, apiOptions?: ApiOptions): Promise<undefined> {
    const now = await quietly(this.getOrderStatus(id));
    if (now?.statusId === ORDER_STATUSES.CANCELLED) return;
    tellFailure(this.events, failure, apiOptions);
    throw failure;
  }

  /** Asks whether to edit a placed order, and puts it into the cart. Rejects when the shopper decides against it. */
  async editOrderDialog(order: Order): Promise<unknown> {
    if (checkIsPremiumEditOrderToggled()) return this.editOrderDialogV2(order.id);
    return this.edit.offer(order);
  }

  /** Puts a placed order into the cart without asking. */
  readonly enableEditOrder = (orderId: number, paramsAnew?: RawParams) => this.edit.open(orderId, paramsAnew);
  /** Ends the edit: the order stays as it was placed. Fails when the back end can't be told. */
  readonly cancelEdit = () => this.edit.end('givenUp');
  /** Follows an edit that begins or ends on another device. */
  readonly watchEditOrderId = () => this.edit.watch();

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
