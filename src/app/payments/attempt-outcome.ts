import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { PLACING } from '../cart/paying';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { MDesign } from '../frame/dialogs/m-design';
import { ifFree } from '../frame/one-tab';
import { quietly } from '../frame/quietly';
import { wait } from '../frame/wait';
import type { OrderFailure } from './failures';
import { OrderSearch } from './order-search';
import { type Attempt, PendingOrders } from './pending-orders';
import { SHOW_FOUND } from './show-found';

/** The back end may still be at an order that it didn't answer, and ask the bank. */
const MAY_COME_WITHIN = 40_000;
const LOOK_AGAIN_AFTER = 5000;
const LOOK_AT_LEAST_EVERY = 60_000;

const LOOKED_FOR =
  "Your last order is being looked for: we don't know yet whether it has arrived. We'll tell you as soon as we do.";
const ELSEWHERE = 'Your order is being placed in another window of the shop.';

export interface Placed<T> {
  is: 'placed';
  id: number;
  attempt: Attempt;
  /** The back end's, if it came. */
  answer?: T;
  /** Another device was quicker, and pays. */
  isOlder?: boolean;
}

export type Ending<T> =
  | Placed<T>
  | { is: 'refused'; failure: OrderFailure }
  /** It is being looked for, which the shopper knows. They hear of it in the end. */
  | { is: 'unknown' }
  /** Nothing keeps it from being placed outside the app. */
  | { is: 'free' }
  /** The shopper has thought better of it, or has been told why not. */
  | { is: 'given up'; reason?: unknown };

/**
 * Finds out how attempts to order have ended, also when an answer got lost or the app was loaded anew since; tells the
 * shopper, and releases the payments on which no order stands.
 */
@Injectable({ providedIn: 'root' })
export class AttemptOutcome {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly pending = inject(PendingOrders);
  private readonly search = inject(OrderSearch);
  private readonly showFound = inject(SHOW_FOUND);

  /** Settles when the back end has been asked, while it is. */
  looking?: Promise<void | 'busy'>;
  private following?: Promise<void>;
  private telling?: Promise<void>;
  /** Closes the message that nobody knows yet. */
  known?: () => void;

  /** Looks for an order without an answer until there is one. Who is about to go on hears that nobody knows yet. */
  async look(isAsked = false): Promise<void> {
    await this.lookOnce();
    void this.keepLooking();
    if (isAsked && this.pending.open) void this.tell();
  }

  /** An attempt has ended here, or left without an answer. */
  follow(isKnown: boolean): void {
    if (isKnown) {
      // An earlier try may have got no answer, of which the shopper still reads.
      this.known?.();
      this.telling = undefined;
    }
    void this.keepLooking();
    if (!isKnown) void this.tell();
  }

  /** The order stands on its payments; those of earlier tries are free. */
  succeed<T>(attempt: Attempt, id: number, answer?: T): Ending<T> {
    this.pending.open = undefined;
    this.pending.unused = this.pending.unused.map(each => (isSameOrder(each, attempt) ? neverSent(each) : each));
    return { is: 'placed', id, attempt, answer };
  }

  /** Nothing more is sent. What was sent before may have become the order, or another device has made it. */
  async conclude<T>(attempt: Attempt, otherwise: Ending<T>): Promise<Ending<T>> {
    const id = await this.find(attempt);
    if (typeof id === 'number') {
      const ending = this.found<T>(attempt, id);
      // That another device has ended the edit of an order tells whoever follows the edit.
      return attempt.orderId && !attempt.sentAt ? otherwise : ending;
    }
    if (id === 'unknown' && !attempt.isFromPage) return { is: 'unknown' };
    // What was approved before the order was begun serves the next try, unless it has left.
    if (this.pending.open) this.close(id === 'none' ? neverSent(attempt) : attempt);
    return otherwise;
  }

  /** There is an order. If nothing was sent for it here, another device has made it. */
  found<T>(attempt: Attempt, foundId: number): Ending<T> {
    this.close({ ...attempt, foundId });
    this.pending.unused = this.pending.unused.map(each => (isSameOrder(each, attempt) ? { ...each, foundId } : each));
    return { is: 'placed', id: foundId, attempt, isOlder: !attempt.sentAt };
  }

  /** Its payments are released, unless an order stands on them. */
  close(attempt: Attempt): void {
    this.pending.open = undefined;
    const mayCome = attempt.isFromPage && attempt.sentAt && !attempt.foundId;
    if (attempt.approved.length || mayCome) this.pending.unused = [...this.pending.unused, attempt];
  }

  /** Finds out what has become of the last one. An order that is found shows. */
  async settle(): Promise<'none' | 'placed' | 'unknown'> {
    const { open } = this.pending;
    if (!open) return 'none';
    const ending = await this.conclude(open, { is: 'given up' });
    if (ending.is !== 'placed') return ending.is === 'unknown' ? 'unknown' : 'none';
    // That waits for open dialogs, and nobody shall wait for those.
    void this.showFound({ ...open, foundId: ending.id });
    return 'placed';
  }

  private async find(attempt: Attempt): Promise<number | 'none' | 'unknown'> {
    try {
      const id = await this.search.askAnyway(attempt, attempt.branchId);
      // The device may have set its clock since.
      const age = Math.abs(Date.now() - (attempt.sentAt ?? 0));
      return id ?? (age < MAY_COME_WITHIN && !attempt.hasFailed ? 'unknown' : 'none');
    } catch {
      return attempt.sentAt ? 'unknown' : 'none';
    }
  }

  /** Answers `busy` when another tab is at it. */
  private lookOnce(): Promise<void | 'busy'> {
    const look = async () => {
      const { open } = this.pending;
      // Another tab knows by now, and the cart may have become that order. As long as nobody knows, it stays as it is.
      if (!open && this.telling) quietly(this.cart.init());
      const last = await this.settle();
      if (last === 'none' && open?.sentAt && !open.isFromPage) {
        void this.design.alert("Your last order didn't reach us. Please send it again.");
      }
      for (const each of this.pending.unused) await quietly(this.release(each));
    };
    return (this.looking ??= ifFree(PLACING, look).finally(() => (this.looking = undefined)));
  }

  private keepLooking(): Promise<void> {
    const look = async () => {
      for (let pause = LOOK_AGAIN_AFTER; ; pause = Math.min(pause * 1.5, LOOK_AT_LEAST_EVERY)) {
        const isKnown = (await this.lookOnce()) !== 'busy' && !this.pending.open;
        if (isKnown) this.known?.();
        if (isKnown && !this.pending.unused.length) return;
        await wait(pause);
      }
    };
    return (this.following ??= look().finally(() => (this.following = undefined)));
  }

  /** What can't be released yet is tried again. */
  private async release(unused: Attempt): Promise<void> {
    const { approved, branchId, orderId, sentAt, foundId } = unused;
    const found = sentAt && !foundId ? await this.find(unused) : foundId;
    if (found === 'unknown') return;
    // The change of an order doesn't tell how it was paid.
    const isPaying = sentAt && typeof found === 'number' && (orderId || (await this.search.isPaidBy(found, approved)));
    for (const payment of isPaying ? [] : approved) {
      const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/_cancelTokenPayment`;
      await this.api
        .request({ method: 'POST', url, data: { payments: [payment] }, takesLong: true }, { hideError: true })
        .catch(failure => {
          // A refusal is an answer: there is nothing to release. Unless the login has ended, and the next one may.
          if (isOutage(failure) || failure.statusCode === 401) throw failure;
        });
    }
    this.pending.unused = this.pending.unused.filter(each => JSON.stringify(each) !== JSON.stringify(unused));
    if (typeof found === 'number' && !foundId) void this.showFound({ ...unused, foundId: found });
  }

  /** Nobody knows yet, or another tab is at it. */
  tell(): Promise<void> {
    const tell = async () => {
      const until = new Promise<void>(resolve => (this.known = resolve));
      const ask = () => {
        const content = this.pending.open?.sentAt ? LOOKED_FOR : ELSEWHERE;
        return this.design.confirm({ content, ok: 'Retry', cancel: 'close', until });
      };
      while (await ask()) {
        if ((await this.lookOnce()) !== 'busy' && !this.pending.open) return;
      }
    };
    return (this.telling ??= tell().finally(() => (this.telling = undefined)));
  }
}

/** No order can stand on it any more. */
const neverSent = (attempt: Attempt): Attempt => ({ ...attempt, sentAt: undefined });

const isSameOrder = (one: Attempt, other: Attempt): boolean =>
  one.cartId === other.cartId && one.orderId === other.orderId;
