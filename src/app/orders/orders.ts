import { Injectable, Injector, inject } from '@angular/core';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { tellFailure } from '../frame/api/tell-failure';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { Events } from '../frame/events';
import { insist, insistAloud } from '../frame/later';
import { checkIsPremiumEditOrderToggled, newTimeSlotKey } from './edit/edit-policy';
import { ORDER_STATUSES, OrderStatus } from './enums';
import type { OrderEditing } from './edit/order-editing';
import type { Order, OrderDelivery, OrderStatusRecord, PackageStatus } from './types';

declare module '../frame/events' {
  interface AppEvents {
    /** The shopper has cancelled it. */
    'orders.cancelOrder': Order;
    /** The same, by its id. */
    orderCanceled: number;
    /** It is being edited from now on. */
    orderEdit: Order;
  }
}

/** The order's lines are yet to go into the cart: after the reload that another branch needs, or any other. */
export const ADD_LINES_KEY = 'zentaroAddEditOrderLines';

/** Under which the device keeps the id of the cart that the shopper had before the edit. */
export const OWN_CART_KEY = 'zentaroCartBeforeEdit';

/** The order whose edit this device has ended, or is ending, in whichever tab. */
export const ENDED_HERE_KEY = 'zentaroEditEnded';

const BARCODE_KEY = 'zentaroScannedCart';

/** The steps of the dialog in which an order is edited. */
export type EditStep = 'LAUNCH_EDIT' | 'TIMESLOT' | 'IRRE_SALES' | 'FINISH';

const LATEST = 20;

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
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);

  /** The placed order that the cart edits. */
  orderInEdit: Order | null = null;
  /** The shopper is giving up the edit of an order. */
  isCancellingEdit = false;
  /** One is on its way into the cart. */
  reopening?: Promise<void>;
  /** The server's cart becomes the edit of an order, here and not elsewhere. */
  attaching?: Promise<unknown>;
  /** The order whose edit was given up here, as far as anybody knows: the answer was lost. */
  givenUp?: number;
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
  /** The cart has been in step with the server since the start. */
  private isSynchronised = false;
  private isWatching = false;
  private following?: Promise<unknown>;

  constructor() {
    this.events.on('cart.update.complete', () => {
      this.isSynchronised = true;
      if (this.attaching || this.orderInEdit || this.cart.editOrderId) return;
      // An order whose edit broke off on its way hasn't got there, and one that was given up has left.
      localStorage.removeItem(ADD_LINES_KEY);
      this.givenUp = undefined;
    });
    this.events.on('logout', () => {
      this.orderInEdit = this.lastOrder = this.barcode = null;
      localStorage.removeItem(OWN_CART_KEY);
    });
  }

  /** Of the cart that a pick-and-go shopper scanned. The phone may load the app anew before it is ordered. */
  get barcode(): string | null {
    return sessionStorage.getItem(BARCODE_KEY);
  }

  set barcode(code: string | null) {
    if (code) sessionStorage.setItem(BARCODE_KEY, code);
    else sessionStorage.removeItem(BARCODE_KEY);
  }

  getLastOrder(apiOptions?: ApiOptions): Promise<Order | null> {
    return this.api.request({ url: '/retailers/:rid/users/:uid/lastOrder' }, apiOptions);
  }

  /** The newest first. */
  getOrders(start: number, max: number, apiOptions?: ApiOptions): Promise<Order[]> {
    return this.api.request({ url: ORDERS, params: { start, max } }, apiOptions);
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
  checkIfUserCanUpdateOrder(orderId: number, apiOptions?: ApiOptions): Promise<{ isCustomerEditBlocked: boolean }> {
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
          { method: 'POST', url: `${BRANCH_ORDERS}/${order.id}/_cancel` },
          { ...apiOptions, hideError: true },
        )
        .catch(failure => this.checkCancelled(order, failure, apiOptions));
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
    const now = await this.getOrderStatus(id).catch(() => undefined);
    if (now?.statusId === ORDER_STATUSES.CANCELLED) return;
    tellFailure(this.events, failure, apiOptions);
    throw failure;
  }

  /** Asks whether to edit a placed order, and puts it into the cart. Rejects when the shopper decides against it. */
  async editOrderDialog(order: Order): Promise<unknown> {
    if (checkIsPremiumEditOrderToggled()) return this.editOrderDialogV2(order.id);
    return (await this.editing()).ask(order);
  }

  /** Puts a placed order into the cart without asking. */
  enableEditOrder(orderId: number): Promise<void> {
    return (this.reopening ??= this.editing()
      .then(editing => editing.enable(orderId))
      .finally(() => (this.reopening = undefined)));
  }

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

  /** Ends the edit: the server's cart is a new order again. */
  async cancelEdit(orderId = this.orderInEdit?.id, apiOptions?: ApiOptions): Promise<void> {
    const { serverCartId } = this.cart;
    if (!orderId || !serverCartId) return;
    localStorage.setItem(ENDED_HERE_KEY, String(orderId));
    const url = `${ORDERS}/${orderId}/cancelEdit/${serverCartId}`;
    await this.api.request({ method: 'PATCH', url }, apiOptions).catch(failure => {
      if (isOutage(failure)) this.givenUp = orderId;
      else localStorage.removeItem(ENDED_HERE_KEY);
      throw failure;
    });
    this.forgetEdit(orderId);
  }

  /**
   * After an edit the shopper goes on with the cart from before it, if there was one. `forget` leaves the server's cart,
   * which held the order, as it is.
   */
  async leaveCart(forget?: boolean): Promise<void> {
    const { cart } = this;
    const ownId = Number(localStorage.getItem(OWN_CART_KEY));
    localStorage.removeItem(OWN_CART_KEY);
    if (forget || !ownId) cart.clear(forget).catch(() => undefined);
    if (ownId) await cart.replaceCart(ownId).catch(() => undefined);
  }

  /** The next cart is neither for the day of the order nor for the slot chosen for it. */
  forgetEdit(orderId: number): void {
    if (orderId === this.orderInEdit?.id) this.cart.setTimeTravel();
    localStorage.removeItem(newTimeSlotKey(orderId, this.cart.serverCartId));
    localStorage.removeItem(ADD_LINES_KEY);
    this.orderInEdit = null;
  }

  /** Follows an edit that begins or ends on another device. */
  watchEditOrderId(): void {
    if (this.isWatching) return;
    this.isWatching = true;
    this.events.on('cart.editOrderId.change', () => void this.follow().catch(() => undefined));
  }

  /**
   * What the cart says of an edit may not be known here yet, as while its order is being read, or not any more. Answers
   * whether it had to be found out: what the shopper wanted before that was meant for another cart. Fails when that can't
   * be done.
   */
  async catchUp(): Promise<boolean> {
    if (!this.isBehind) return false;
    await this.following;
    if (this.isBehind) await this.follow();
    return true;
  }

  /** The order that the cart edits. After a start it is known only once the cart has been read. */
  async findOrderInEdit(): Promise<Order | null> {
    if (!this.orderInEdit && !this.isSynchronised) await this.events.next('cart.update.complete');
    await this.following;
    return this.orderInEdit;
  }

  private follow(): Promise<void> {
    const followed = this.followEdit();
    this.following = followed.catch(() => undefined);
    return followed;
  }

  private get isBehind(): boolean {
    const isKnown = (this.cart.editOrderId ?? undefined) === this.orderInEdit?.id;
    return !isKnown && !!this.injector.get(Session).getUserLoginData();
  }

  private async followEdit(): Promise<void> {
    const isStart = !this.isSynchronised;
    // When that fails, the cart is read anew.
    await this.attaching?.catch(() => this.events.next('cart.update.complete'));
    if (!this.isBehind) return;
    const { EditWatch } = await insist(() => import('./edit/edit-watch'));
    await this.injector.get(EditWatch).follow(isStart);
  }

  private get cart(): Cart {
    return this.injector.get(Cart);
  }

  private async editing(): Promise<OrderEditing> {
    const { OrderEditing } = await insistAloud(this.injector, () => import('./edit/order-editing'));
    return this.injector.get(OrderEditing);
  }
}

const ORDERS = '/retailers/:rid/users/:uid/orders';
const BRANCH_ORDERS = '/v2/retailers/:rid/branches/:bid/users/:uid/orders';
