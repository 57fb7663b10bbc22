import { Injectable, inject } from '@angular/core';
import { Session } from '../account/session';
import { Config } from '../frame/config/config';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { PENDING_ORDER } from '../frame/reload';
import type { OrderQuery } from './order-search';
import type { OrderPayment } from './types';

/** An attempt to order a cart, or to change a placed order. */
export interface Attempt extends OrderQuery {
  branchId?: number;
  /** The approved payments that have to be cancelled if no order uses them. */
  approved: OrderPayment[];
  /** The ordered quantities, by the keys of the cart's lines. Everything else in the cart belongs to the next order. */
  quantities: Record<string, number>;
  /**
   * The last time at which the order may have reached the back end. Missing if it wasn't sent, or if it was refused.
   */
  sentAt?: number;
  /**
   * Whether the back end has responded to all tries, at least once with an internal error. It isn't working on the
   * order any more, so the order either exists by now or never will.
   */
  hasFailed?: boolean;
  /**
   * Whether the back end has refused the order. If an order is found all the same, it may use the approved payments:
   * browsers send a request again by themselves if the connection breaks, and only the second one is refused then. For
   * the change of an order, this is only set if the back end has named the order in its refusal, or if the order's
   * status says that the shopper has approved the store's changes.
   */
  isRefused?: boolean;
  /**
   * Whether the back end places the order by itself as soon as the shopper has paid on a card's page. They may have
   * closed the page before that, so there may be no order.
   */
  isFromPage?: boolean;
  /** Id of the order that the app has found for this attempt. Another device may have placed it. */
  foundId?: number;
}

interface Memory {
  open?: Attempt;
  unused?: Attempt[];
}

/**
 * Stores attempts to order on the device until their result is known and unused payments are cancelled. Each shopper
 * and each retailer has their own. If the shopper logs out, their attempts wait for their next login.
 */
@Injectable({ providedIn: 'root' })
export class PendingOrders {
  private readonly config = inject(Config);
  private readonly session = inject(Session);

  /** The attempt whose result isn't known yet. */
  get openAttempt(): Attempt | undefined {
    return this.memory.open;
  }

  set openAttempt(open: Attempt | undefined) {
    this.memory = { ...this.memory, open };
  }

  /**
   * Ended attempts that are still checked: their payments may have to be cancelled, or a card's page may still place
   * their order.
   */
  get endedAttempts(): Attempt[] {
    return this.memory.unused ?? [];
  }

  set endedAttempts(unused: Attempt[]) {
    this.memory = { ...this.memory, unused };
  }

  /** The shopper to whom the attempts belong, and the retailer. Undefined for a guest. */
  get ownerKey(): string | undefined {
    const login = this.session.getUserLoginData();
    return login && `${this.config.retailerId}/${login.uid}`;
  }

  private get allMemories(): Record<string, Memory> {
    return tryParseJson<Record<string, Memory>>(onDevice.getItem(PENDING_ORDER), {});
  }

  private get memory(): Memory {
    return (this.ownerKey && this.allMemories[this.ownerKey]) || {};
  }

  private set memory({ open, unused }: Memory) {
    const { ownerKey } = this;
    // The shopper's login has ended, so it isn't known for whom to store the attempts. Those that are stored already
    // stay for their next login.
    if (!ownerKey) return;
    const { [ownerKey]: _, ...others } = this.allMemories;
    const all = open || unused?.length ? { ...others, [ownerKey]: { open, unused } } : others;
    if (Object.keys(all).length) onDevice.setItem(PENDING_ORDER, JSON.stringify(all));
    else onDevice.removeItem(PENDING_ORDER);
  }
}
