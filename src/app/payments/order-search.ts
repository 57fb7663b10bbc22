import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import type { RequestError } from '../frame/api/types';
import { quietly } from '../frame/quietly';
import { ORDER_STATUSES, type OrderStatus } from '../orders/enums';
import { Orders } from '../orders/orders';
import { PAYMENT_METHODS } from './methods';
import type { OrderPayment } from './types';

const { CANCELLED, USER_CONFIRMED, WAITING_FOR_CONFIRMATION } = ORDER_STATUSES;

/**
 * Describes an order, or the change of an order, that may have reached the back end. The app needs this data to find
 * out whether it has.
 */
export interface OrderQuery {
  /**
   * The placed order that is being changed. If there is a `cartId`, that cart has the new content of the order.
   * Otherwise, the shopper approves changes that the store has made.
   */
  orderId?: number;
  /**
   * The status that this order had when the shopper saw its price. If the order has another status now, the store's
   * changes may already have been approved and paid.
   */
  statusId?: OrderStatus;
  cartId?: number;
  areaId?: number;
  deliveryTimeId?: number;
  deliveryTimeDate?: string | Date;
  total: number;
}

/** Finds out whether an order was placed or changed, by this device or another one. */
@Injectable({ providedIn: 'root' })
export class OrderSearch {
  private readonly api = inject(Api);
  private readonly orders = inject(Orders);

  async findOrderId(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    const { orderId: changed, cartId, areaId, deliveryTimeId, deliveryTimeDate, total } = about;
    if (changed && !cartId)
      return isChangeApproved(await this.orders.getOrderStatus(changed), about) ? changed : undefined;
    const data = { cartId, areaId, deliveryTimeId, deliveryTimeDate, total };
    const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/isDuplicateOrder`;
    const { orderExists, orderId } = await this.api.request<{ orderExists?: boolean; orderId?: number }>(
      { method: 'POST', url, data },
      { hideError: true },
    );
    return orderExists ? orderId : undefined;
  }

  /**
   * Checks before a payment whether it is still needed. Returns the id of the order if the cart has already been
   * ordered, or if the store's changes to the order have already been approved, for example on another device.
   *
   * If the shopper is editing an order in the cart, returns undefined. `OrderEdit` notices by itself if another device
   * ends the edit.
   */
  async findBeforePaying(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    const { orderId: changed, cartId } = about;
    if (!changed) return this.findOrderId(about, branchId);
    const now = cartId ? undefined : await quietly(this.orders.getOrderStatus(changed));
    return now?.statusId === USER_CONFIRMED && isChangeApproved(now, about) ? changed : undefined;
  }

  /**
   * Looks for an existing order. If the back end refuses the request, for example because the cart no longer exists,
   * searches the shopper's latest orders instead. Rejects after an outage or if the login has expired.
   */
  async findWithFallback(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    try {
      return await this.findOrderId(about, branchId);
    } catch (failure) {
      if (isOutage(failure) || (failure as RequestError).statusCode === 401) throw failure;
      const { cartId, orderId } = about;
      const latest = await this.orders.getRecentOrders();
      const order = latest.find(each => (cartId ? each.cartId === cartId : each.id === orderId));
      return cartId || isChangeApproved(order, about) ? order?.id : undefined;
    }
  }

  /**
   * Returns whether the order may have been paid with these payments. If not, it was paid by another device or in
   * another attempt.
   */
  async mayBePaidBy(orderId: number, payments: OrderPayment[]): Promise<boolean> {
    const { paymentData } = await this.orders.getOrderDetails(orderId, { fireAndForgot: true });
    const main = paymentData?.mainPayment;
    if (!main?.paymentMethodId) return true;
    return payments.every(({ methodId, lastFourDigits: digits }) =>
      methodId === PAYMENT_METHODS.IDS.EBT
        ? !!paymentData?.ebtPayment
        : methodId === main.paymentMethodId && maySameCard(digits, main.lastFourDigits),
    );
  }
}

/**
 * Whether two cards may be the same by their last digits. Also true if the digits of one card aren't known. The back
 * end may have lost leading zeros.
 */
const maySameCard = (digits?: string, others?: string): boolean =>
  !digits || !others || digits === others || Number(digits) === Number(others);

/**
 * Whether the store's changes of the order are approved and paid. If so, the order has a new status, and no longer
 * waits for the shopper.
 */
const isChangeApproved = (order: { statusId?: OrderStatus } | undefined, { statusId: before }: OrderQuery): boolean =>
  !!order && ![before, WAITING_FOR_CONFIRMATION, CANCELLED].includes(order.statusId);
