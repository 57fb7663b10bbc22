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

/** By what the back end finds an order. */
export interface OrderQuery {
  /** A placed order that is to change: to what the cart holds, or without a cart to what the store has made of it. */
  orderId?: number;
  /** Where that order stood when the shopper read what it costs: it says nothing new as long as it stands there. */
  statusId?: OrderStatus;
  cartId?: number;
  areaId?: number;
  deliveryTimeId?: number;
  deliveryTimeDate?: string | Date;
  total: number;
}

/** Asks the back end for the order that a cart has become, here or elsewhere. */
@Injectable({ providedIn: 'root' })
export class OrderSearch {
  private readonly api = inject(Api);
  private readonly orders = inject(Orders);

  async ask(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    const { orderId: changed, cartId, areaId, deliveryTimeId, deliveryTimeDate, total } = about;
    if (changed && !cartId) return isApproved(await this.orders.getOrderStatus(changed), about) ? changed : undefined;
    const data = { cartId, areaId, deliveryTimeId, deliveryTimeDate, total };
    const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/isDuplicateOrder`;
    const { orderExists, orderId } = await this.api.request<{ orderExists?: boolean; orderId?: number }>(
      { method: 'POST', url, data },
      { hideError: true },
    );
    return orderExists ? orderId : undefined;
  }

  /** Before anything is paid. Who follows the edit of an order hears by that when another device has ended it. */
  async askFirst(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    const { orderId: changed, cartId } = about;
    if (!changed) return this.ask(about, branchId);
    const now = cartId ? undefined : await quietly(this.orders.getOrderStatus(changed));
    return now?.statusId === USER_CONFIRMED && isApproved(now, about) ? changed : undefined;
  }

  /** The back end may refuse to say it, as of a cart or slot that is long gone. The latest orders tell it as well. */
  async askAnyway(about: OrderQuery, branchId?: number): Promise<number | undefined> {
    try {
      return await this.ask(about, branchId);
    } catch (failure) {
      if (isOutage(failure) || (failure as RequestError).statusCode === 401) throw failure;
      const { cartId, orderId } = about;
      const latest = await this.orders.getLatest();
      const order = latest.find(each => (cartId ? each.cartId === cartId : each.id === orderId));
      return cartId || isApproved(order, about) ? order?.id : undefined;
    }
  }

  /** Whether the order may stand on these payments; another device has paid it otherwise if not. */
  async isPaidBy(orderId: number, payments: OrderPayment[]): Promise<boolean> {
    const { paymentData } = await this.orders.getOrderDetails(orderId, { fireAndForgot: true });
    const main = paymentData?.mainPayment;
    if (!main?.paymentMethodId) return true;
    return payments.every(({ methodId, lastFourDigits: digits }) =>
      methodId === PAYMENT_METHODS.IDS.EBT
        ? !!paymentData?.ebtPayment
        : methodId === main.paymentMethodId && isSameCard(digits, main.lastFourDigits),
    );
  }
}

/** Where both are known. A back end may have lost their leading zeros. */
const isSameCard = (digits?: string, others?: string): boolean =>
  !digits || !others || digits === others || Number(digits) === Number(others);

/** What the store has changed is approved and paid: the order has gone on since, and waits for the shopper no longer. */
const isApproved = (order: { statusId?: OrderStatus } | undefined, { statusId: before }: OrderQuery): boolean =>
  !!order && ![before, WAITING_FOR_CONFIRMATION, CANCELLED].includes(order.statusId);
