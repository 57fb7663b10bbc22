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
  /** The payments that the shopper has approved for this order so far. */
  approved: OrderPayment[];
  /** The ordered quantities, by the keys of the cart's lines. Everything else in the cart belongs to the next order. */
  quantities: Record<string, number>;
  /** When the order was last sent without getting a response. Missing while the shopper is only paying. */
  sentAt?: number;
  /**
   * Whether the back end has responded with an internal error. It isn't working on the order any more, so the order
   * either exists by now or never will.
   */
  hasFailed?: boolean;
  /**
   * Whether a card's page sends the order. If so, it may not have been sent at all, because the shopper may have closed
   * the page before they sent their card.
   */
  isFromPage?: boolean;
  /** Id of the order that the cart has become, if it was found. It may come from another device. */
  foundId?: number;
}

interface Memory {
  open?: Attempt;
  unused?: Attempt[];
}

/**
 * Stores attempts to order on the device until their result is known, separately for each shopper and each retailer. If
 * the shopper logs out, their attempts wait for their next login.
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

  /** Ended attempts whose payments still have to be released, unless it turns out that an order uses them. */
  get endedAttempts(): Attempt[] {
    return this.memory.unused ?? [];
  }

  set endedAttempts(unused: Attempt[]) {
    this.memory = { ...this.memory, unused };
  }

  private get ownerKey(): string | undefined {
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
    // The login may have expired between two tries. What is already stored stays for the shopper's next login.
    if (!ownerKey) return;
    const { [ownerKey]: _, ...others } = this.allMemories;
    const all = open || unused?.length ? { ...others, [ownerKey]: { open, unused } } : others;
    if (Object.keys(all).length) onDevice.setItem(PENDING_ORDER, JSON.stringify(all));
    else onDevice.removeItem(PENDING_ORDER);
  }
}
