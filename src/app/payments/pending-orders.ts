import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { PENDING_ORDER } from '../frame/reload';
import type { OrderQuery } from './order-search';
import type { OrderPayment } from './types';

/** One try to order a cart, or to change a placed order. */
export interface Attempt extends OrderQuery {
  branchId?: number;
  /** What the shopper has approved for it so far. */
  approved: OrderPayment[];
  /** What is ordered, by the keys of the cart's lines: what the cart holds beside it is for the next order. */
  quantities: Record<string, number>;
  /** When it last left without an answer. Missing while the shopper is only paying. */
  sentAt?: number;
  /** The back end has said that it failed, and isn't at it any more: there is an order by now, or none will come. */
  hasFailed?: boolean;
  /** It left from a card's page, if at all: that may have been closed before the card was sent. */
  isFromPage?: boolean;
  /** The order that the cart has become, perhaps by another device. */
  foundId?: number;
}

interface Memory {
  open?: Attempt;
  unused?: Attempt[];
}

/**
 * What the device remembers of orders until it is known how they ended. Each shopper of the device has a memory of their
 * own, which waits for their next login, and one for each retailer where the shop has several.
 */
@Injectable({ providedIn: 'root' })
export class PendingOrders {
  private readonly config = inject(Config);
  private readonly session = inject(Session);

  /** Nobody knows yet what has become of it. */
  get open(): Attempt | undefined {
    return this.memory.open;
  }

  set open(open: Attempt | undefined) {
    this.memory = { ...this.memory, open };
  }

  /** Their payments are to be released, unless an order stands on them after all. */
  get unused(): Attempt[] {
    return this.memory.unused ?? [];
  }

  set unused(unused: Attempt[]) {
    this.memory = { ...this.memory, unused };
  }

  private get owner(): string | undefined {
    const login = this.session.getUserLoginData();
    return login && `${this.config.retailerId}/${login.uid}`;
  }

  private get all(): Record<string, Memory> {
    return tryParseJson<Record<string, Memory>>(onDevice.getItem(PENDING_ORDER), {});
  }

  private get memory(): Memory {
    return (this.owner && this.all[this.owner]) || {};
  }

  private set memory({ open, unused }: Memory) {
    const { owner } = this;
    // The login may have ended between two tries: what was noted before waits for the next one.
    if (!owner) return;
    const { [owner]: _, ...others } = this.all;
    const all = open || unused?.length ? { ...others, [owner]: { open, unused } } : others;
    if (Object.keys(all).length) onDevice.setItem(PENDING_ORDER, JSON.stringify(all));
    else onDevice.removeItem(PENDING_ORDER);
  }
}
