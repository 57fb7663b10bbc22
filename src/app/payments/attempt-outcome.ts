import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { PLACING } from '../cart/paying';
import { Api } from '../frame/api/api';
import { isOutage } from '../frame/api/outage';
import { MDesign } from '../frame/dialogs/m-design';
import { runUnlessBusy } from '../frame/one-tab';
import { quietly } from '../frame/quietly';
import { wait } from '../frame/wait';
import { changeNote } from '../orders/edit/edit-note';
import type { OrderFailure } from './failures';
import { OrderSearch } from './order-search';
import { type Attempt, PendingOrders } from './pending-orders';
import { SHOW_FOUND } from './show-found';

/**
 * An order that got no response may still be placed within this time, because the back end may be waiting for the bank.
 * In milliseconds, like the two below.
 */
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
  /** The back end's response, if it arrived. */
  answer?: T;
  /** Whether the order existed before this attempt, usually because another device has placed and paid it. */
  isOlder?: boolean;
}

export type Ending<T> =
  | Placed<T>
  | { is: 'refused'; failure: OrderFailure }
  /** It isn't known yet whether there is an order. The app keeps looking, and tells the shopper when it knows. */
  | { is: 'unknown' }
  /**
   * All checks have passed, but nothing was sent, because the shopper pays in the Bit wallet. The caller opens the
   * wallet now, and the back end places the order once the shopper has paid.
   */
  | { is: 'free' }
  /**
   * This attempt has ordered nothing, for example because the shopper has cancelled. `reason` is set if a payment page
   * was closed or has failed.
   */
  | { is: 'given up'; reason?: unknown };

/**
 * Finds out whether attempts to order have succeeded, even if the response got lost or the page has reloaded since.
 * Tells the shopper, and cancels approved payments that no order uses.
 */
@Injectable({ providedIn: 'root' })
export class AttemptOutcome {
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly pending = inject(PendingOrders);
  private readonly search = inject(OrderSearch);
  private readonly showFound = inject(SHOW_FOUND);

  /** The search for the last order, while it is in progress. */
  looking?: Promise<void | 'busy'>;
  private following?: Promise<void>;
  private telling?: Promise<void>;
  /** Closes the dialog that says that the app is still looking for the order. */
  known?: () => void;

  /**
   * Looks for an order that got no response. Returns after the first search, but repeats it in the background until the
   * result is known. With `isAsked`, also tells the shopper if the result isn't known yet.
   */
  async startSearching(isAsked = false): Promise<void> {
    await this.settleAndReleasePayments();
    void this.settleRepeatedly();
    if (isAsked && this.pending.openAttempt) void this.showPendingDialog();
  }

  /**
   * Call this after each attempt to place or change an order. If its result isn't known yet, tells the shopper, and
   * looks for the order in the background. Also cancels approved payments that no order uses.
   */
  searchOutcomeAfterAttempt(isKnown: boolean): void {
    if (isKnown) {
      // If an earlier try got no response, a dialog may still say that the app is looking for the order. Closes that
      // dialog.
      this.known?.();
      this.telling = undefined;
    }
    void this.settleRepeatedly();
    if (!isKnown) void this.showPendingDialog();
  }

  /**
   * Ends an attempt that has placed or changed an order. That order doesn't use the payments of earlier attempts, so
   * these are cancelled later.
   */
  recordSuccess<T>(attempt: Attempt, id: number, answer?: T): Ending<T> {
    this.pending.openAttempt = undefined;
    this.pending.endedAttempts = this.pending.endedAttempts.map(each =>
      isSameOrder(each, attempt) ? asNeverSent(each) : each,
    );
    return { is: 'placed', id, attempt, answer };
  }

  /**
   * Call this when an attempt won't send anything more. Looks for the order, because an earlier try or another device
   * may have placed it. If there is none, returns `otherwise`.
   */
  async endAfterSearch<T>(attempt: Attempt, otherwise: Ending<T>): Promise<Ending<T>> {
    const id = await this.findOrder(attempt);
    // This attempt hasn't changed the order, so it hasn't ended the order's edit either.
    if (attempt.orderId && (id === 'none' || !attempt.sentAt)) changeNote({ isEndedHere: false });
    if (typeof id === 'number') {
      const ending = this.recordFoundOrder<T>(attempt, id);
      // If this attempt hasn't sent its change of the order, the change that was found comes from another device. It
      // isn't reported here, because `OrderEdit` notices by itself when another device ends an edit. A shopper who is
      // approving the store's changes is told only at their next try.
      return attempt.orderId && !attempt.sentAt ? otherwise : ending;
    }
    if (id === 'unknown' && !attempt.isFromPage) return { is: 'unknown' };
    // If no attempt is stored, nothing was sent, and no payment page has approved a payment. So there is nothing to
    // cancel. A payment that was approved before the attempt, such as by PayPal in the payment step, stays valid,
    // because the next attempt can use it.
    if (this.pending.openAttempt) this.endAttempt(id === 'none' ? asNeverSent(attempt) : attempt);
    return otherwise;
  }

  /**
   * Ends an attempt whose order has been found. If this attempt has sent nothing, another device or an earlier attempt
   * has placed the order.
   */
  recordFoundOrder<T>(attempt: Attempt, foundId: number): Ending<T> {
    this.endAttempt({ ...attempt, foundId });
    this.pending.endedAttempts = this.pending.endedAttempts.map(each =>
      isSameOrder(each, attempt) ? { ...each, foundId } : each,
    );
    return { is: 'placed', id: foundId, attempt, isOlder: !attempt.sentAt };
  }

  /** Ends an attempt. Its approved payments are cancelled later, unless it turns out that an order uses them. */
  endAttempt(attempt: Attempt): void {
    this.pending.openAttempt = undefined;
    const mayCome = attempt.isFromPage && attempt.sentAt && !attempt.foundId;
    if (attempt.approved.length || mayCome) this.pending.endedAttempts = [...this.pending.endedAttempts, attempt];
  }

  /** Finds out how the last attempt has ended. If there is an order, shows it to the shopper. */
  async settleLastAttempt(): Promise<'none' | 'placed' | 'unknown'> {
    const { openAttempt } = this.pending;
    if (!openAttempt) return 'none';
    const ending = await this.endAfterSearch(openAttempt, { is: 'given up' });
    if (ending.is !== 'placed') return ending.is === 'unknown' ? 'unknown' : 'none';
    // Isn't awaited, because it may wait until the shopper has closed a dialog.
    void this.showFound({ ...openAttempt, foundId: ending.id });
    return 'placed';
  }

  private async findOrder(attempt: Attempt): Promise<number | 'none' | 'unknown'> {
    const { ownerKey } = this.pending;
    try {
      const id = await this.search.findWithFallback(attempt, attempt.branchId);
      // The shopper has logged out meanwhile. The app looks for the order again after their next login.
      if (ownerKey !== this.pending.ownerKey) return 'unknown';
      // The difference may be negative, because the device's clock may have been changed since.
      const age = Math.abs(Date.now() - (attempt.sentAt ?? 0));
      return id ?? (age < MAY_COME_WITHIN && !attempt.hasFailed ? 'unknown' : 'none');
    } catch {
      return attempt.sentAt ? 'unknown' : 'none';
    }
  }

  /**
   * Looks once for the last order, and cancels approved payments that no order uses. Returns "busy" if an order is
   * being placed, or if another tab is already looking.
   */
  private settleAndReleasePayments(): Promise<void | 'busy'> {
    const look = async () => {
      const { openAttempt } = this.pending;
      // Another tab has found out the result, while this tab still shows the dialog about the pending order. If the
      // cart has become an order, this tab has to load the new cart.
      if (!openAttempt && this.telling) quietly(this.cart.init());
      const last = await this.settleLastAttempt();
      if (last === 'none' && openAttempt?.sentAt && !openAttempt.isFromPage) {
        void this.design.alert("Your last order didn't reach us. Please send it again.");
      }
      for (const each of this.pending.endedAttempts) await quietly(this.releasePayments(each));
    };
    return (this.looking ??= runUnlessBusy(PLACING, look).finally(() => (this.looking = undefined)));
  }

  private settleRepeatedly(): Promise<void> {
    const look = async () => {
      for (let pause = LOOK_AGAIN_AFTER; ; pause = Math.min(pause * 1.5, LOOK_AT_LEAST_EVERY)) {
        const isKnown = (await this.settleAndReleasePayments()) !== 'busy' && !this.pending.openAttempt;
        if (isKnown) this.known?.();
        if (isKnown && !this.pending.endedAttempts.length) return;
        await wait(pause);
      }
    };
    return (this.following ??= look().finally(() => (this.following = undefined)));
  }

  /**
   * Cancels the approved payments of an ended attempt if no order uses them. If that fails, the attempt stays stored
   * for a retry.
   */
  private async releasePayments(unused: Attempt): Promise<void> {
    const { approved, branchId, orderId, sentAt, isRefused, foundId } = unused;
    const found = sentAt && !foundId ? await this.findOrder(unused) : foundId;
    if (found === 'unknown') return;
    // For a change of an order, the back end doesn't say which payments it has used. So none of them is cancelled.
    const isPaying =
      (sentAt || isRefused) &&
      typeof found === 'number' &&
      (orderId || (await this.search.mayBePaidBy(found, approved)));
    for (const payment of isPaying ? [] : approved) {
      const url = `/v2/retailers/:rid/branches/${branchId}/users/:uid/_cancelTokenPayment`;
      await this.api
        .request({ method: 'POST', url, data: { payments: [payment] }, takesLong: true }, { hideError: true })
        .catch(failure => {
          // A refusal means that there is nothing to cancel. After an outage or an expired login, a retry may succeed.
          if (isOutage(failure) || failure.statusCode === 401) throw failure;
        });
    }
    this.pending.endedAttempts = this.pending.endedAttempts.filter(
      each => JSON.stringify(each) !== JSON.stringify(unused),
    );
    if (typeof found === 'number' && !foundId) void this.showFound({ ...unused, foundId: found });
  }

  /** Tells the shopper that the last order is still being looked for, or is being placed in another tab. */
  showPendingDialog(): Promise<void> {
    const tell = async () => {
      const until = new Promise<void>(resolve => (this.known = resolve));
      const ask = () => {
        const content = this.pending.openAttempt?.sentAt ? LOOKED_FOR : ELSEWHERE;
        return this.design.confirm({ content, ok: 'Retry', cancel: 'close', until });
      };
      while (await ask()) {
        if ((await this.settleAndReleasePayments()) !== 'busy' && !this.pending.openAttempt) return;
      }
    };
    return (this.telling ??= tell().finally(() => (this.telling = undefined)));
  }
}

/**
 * Returns the attempt as if it had never been sent. Its approved payments are then cancelled without first asking the
 * back end whether an order uses them.
 */
const asNeverSent = (attempt: Attempt): Attempt => ({ ...attempt, sentAt: undefined, isRefused: undefined });

const isSameOrder = (one: Attempt, other: Attempt): boolean =>
  one.cartId === other.cartId && one.orderId === other.orderId;
