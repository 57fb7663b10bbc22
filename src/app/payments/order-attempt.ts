import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { PAYMENT_METHODS } from './methods';
import type { OrderPayment } from './types';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import type { RequestError } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import { PENDING_ORDER } from '../frame/reload';
import { wait } from '../frame/wait';
import { ORDER_STATUSES, type OrderStatus } from '../orders/enums';
import { Orders } from '../orders/orders';

const { CANCELLED, WAITING_FOR_CONFIRMATION } = ORDER_STATUSES;

/** So long may an order still be on its way whose request was given up. */
const MAY_COME_WITHIN = 5000;

/** Nobody can say whether the order is placed, or changed. */
export class OutcomeUnknown extends Error {}

/** By what the back end finds an order. */
interface OrderQuery {
  /** A placed order that is to change: to what the cart holds, or without a cart to what the store has made of it. */
  orderId?: number;
  cartId?: number;
  areaId?: number;
  deliveryTimeId?: number;
  deliveryTimeDate?: string | Date;
  total: number;
}

export interface Attempt extends OrderQuery {
  branchId?: number;
  /** What the shopper has approved for it so far. */
  approved: OrderPayment[];
  /** What is ordered, by the keys of the cart's lines: what the cart holds beside it is for the next order. */
  quantities: Record<string, number>;
  /** When it was last on its way, or a page was opened that may send it; never while the shopper is only paying. */
  sentAt?: number;
}

/** What was approved for an order of that branch, and paid for none. */
interface UnusedApproval {
  branchId?: number;
  payment: OrderPayment;
}

interface Memory {
  open?: Attempt;
  toRelease?: UnusedApproval[];
}

/** An order, or the change of one, with what pays it. */
type PaidOrder = Omit<OrderQuery, 'total'> & { payments: OrderPayment[] };

/**
 * What the device remembers of placing an order or changing one, from before anything leaves until it is known how that
 * ended:
 *
 *     (nothing) -- note() --> open -- succeeded(): the order stands on its payments -------------> (nothing)
 *                              |  \-- failed(): it doesn't --> to release -- they are released --> (nothing)
 *                              \-- find() asks the back end which of the two it is
 *
 * Each shopper of the device has a memory of their own, which waits for their next login, and one for each retailer where
 * the shop has several.
 */
@Injectable({ providedIn: 'root' })
export class OrderAttempt {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly orders = inject(Orders);
  private readonly session = inject(Session);
  private isReleasing = false;

  /** Nobody knows yet what has become of it. */
  get open(): Attempt | undefined {
    return this.memory.open;
  }

  /** Before the order is paid, once more at every approval of a payment, and at every try to send it. */
  note(order: PaidOrder, total: number, isSent = false): void {
    // The login may have ended between two tries: what was noted before waits for the next one.
    if (!this.session.getUserLoginData()) return;
    const { orderId, cartId, areaId, deliveryTimeId, deliveryTimeDate, payments } = order;
    const approved = approvedOf(payments).map(each => ({ ...each, cvv: undefined, amount: each.amount ?? total }));
    const quantities = Object.fromEntries(Object.entries(this.cart.lines).map(([key, line]) => [key, line.quantity]));
    const sentAt = isSent ? Date.now() : undefined;
    const query = { orderId, cartId, areaId, deliveryTimeId, deliveryTimeDate, total };
    this.memory = { ...this.memory, open: { ...query, branchId: this.branchId, approved, quantities, sentAt } };
  }

  /** The order stands on its payments. */
  succeeded(): void {
    this.memory = { ...this.memory, open: undefined };
  }

  /** No order stands on its payments, which come free. */
  failed(): void {
    const { open, toRelease = [] } = this.memory;
    if (!open) return;
    const { approved, branchId } = open;
    this.memory = { toRelease: [...toRelease, ...approved.map(payment => ({ branchId, payment }))] };
    void this.release();
  }

  /** Settles the open attempt: answers its order, or nothing when there is none. Fails with `OutcomeUnknown`. */
  async find(): Promise<number | undefined> {
    const { open } = this;
    if (!open) return undefined;
    const id = await this.search(open).catch(() => Promise.reject(new OutcomeUnknown()));
    // What was paid and never sent is not what an order of this cart stands on.
    if (id && open.sentAt) this.succeeded();
    else this.failed();
    return id;
  }

  private async search(open: Attempt): Promise<number | undefined> {
    const id = await this.askAnyway(open);
    const late = (open.sentAt ?? 0) + MAY_COME_WITHIN - Date.now();
    if (id || late <= 0) return id;
    await wait(Math.min(late, MAY_COME_WITHIN));
    return this.askAnyway(open);
  }

  /** The back end may refuse to say it, as of a cart or slot that is long gone. The latest orders tell it as well. */
  private async askAnyway(open: Attempt): Promise<number | undefined> {
    try {
      return await this.ask(open, { branchId: open.branchId, hideError: true });
    } catch (failure) {
      if (isOutage(failure) || (failure as RequestError).statusCode === 401) throw failure;
      const { cartId, orderId } = open;
      const latest = await this.orders.getLatest();
      const order = latest.find(each => (cartId ? each.cartId === cartId : each.id === orderId));
      return cartId || isApproved(order) ? order?.id : undefined;
    }
  }

  /** The order that a cart has become already, here or elsewhere. */
  async ask(about: OrderQuery, { branchId = this.branchId, hideError = false } = {}): Promise<number | undefined> {
    const { orderId: changed, cartId, areaId, deliveryTimeId, deliveryTimeDate, total } = about;
    if (changed && !cartId) {
      return isApproved(await this.orders.getOrderStatus(changed)) ? changed : undefined;
    }
    const data = { cartId, areaId, deliveryTimeId, deliveryTimeDate, total };
    const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/isDuplicateOrder`;
    const { orderExists, orderId } = await this.api.request<{ orderExists?: boolean; orderId?: number }>(
      { method: 'POST', url, data },
      { hideError },
    );
    return orderExists ? orderId : undefined;
  }

  /** What couldn't be released is tried again at the next occasion. */
  async release(): Promise<void> {
    if (this.isReleasing) return;
    this.isReleasing = true;
    try {
      for (let [unused] = this.memory.toRelease ?? []; unused; [unused] = this.memory.toRelease ?? []) {
        const { branchId, payment } = unused;
        const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/_cancelTokenPayment`;
        const data = { payments: [payment] };
        await this.api.request({ method: 'POST', url, data }, { hideError: true }).catch(failure => {
          // A refusal is an answer: there is nothing to release. Unless the login has ended, and the next one may.
          if (isOutage(failure) || failure.statusCode === 401) throw failure;
        });
        const { toRelease = [], ...rest } = this.memory;
        this.memory = { ...rest, toRelease: toRelease.filter(each => each.payment.token !== payment.token) };
      }
    } catch {
      // The network is gone.
    } finally {
      this.isReleasing = false;
    }
  }

  private get branchId(): number | undefined {
    return this.chosen.branch?.id;
  }

  /** Whose memory it is. */
  private get owner(): string {
    return `${this.config.retailerId}/${this.session.getUserLoginData()?.uid}`;
  }

  private get all(): Record<string, Memory> {
    return tryParseJson<Record<string, Memory>>(localStorage.getItem(PENDING_ORDER), {});
  }

  private get memory(): Memory {
    return this.all[this.owner] ?? {};
  }

  private set memory({ open, toRelease }: Memory) {
    const { owner } = this;
    const { [owner]: _, ...others } = this.all;
    const all = open || toRelease?.length ? { ...others, [owner]: { open, toRelease } } : others;
    try {
      if (Object.keys(all).length) localStorage.setItem(PENDING_ORDER, JSON.stringify(all));
      else localStorage.removeItem(PENDING_ORDER);
    } catch {
      // The device is full; the order goes all the same.
    }
  }
}

/**
 * Those that are approved already: of an EBT card's parts, and the main one, which is the last. The tokens of gift
 * cards, vouchers and points only name them, and pay the next order as well.
 */
const approvedOf = (payments: OrderPayment[]): OrderPayment[] =>
  payments.filter(
    ({ methodId, token }, at) => token && (methodId === PAYMENT_METHODS.IDS.EBT || at === payments.length - 1),
  );

/** It no longer waits for the shopper to approve what the store has changed. */
const isApproved = (order?: { statusId?: OrderStatus }): boolean =>
  !!order && order.statusId !== WAITING_FOR_CONFIRMATION && order.statusId !== CANCELLED;
