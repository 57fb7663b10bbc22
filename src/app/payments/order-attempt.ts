import { Injectable, inject } from '@angular/core';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { cartQuantities } from '../cart/ordered-cart';
import { PLACING } from '../cart/paying';
import { isOutage, outageText } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { runUnlessBusy, isUnderway } from '../frame/one-tab';
import { wait } from '../frame/wait';
import { AttemptOutcome, type Ending } from './attempt-outcome';
import { type OrderFailure, existingOrderId } from './failures';
import { PageClosed } from './finish-message';
import { PAYMENT_METHODS, traitsOf } from './methods';
import { isOrderPlacedOnPage } from './offered-methods';
import { triesFor } from './order-payments';
import { type OrderQuery, OrderSearch } from './order-search';
import { type Approval, PaymentPages } from './payment-pages';
import { type Attempt, PendingOrders } from './pending-orders';
import { SHOW_FOUND } from './show-found';
import { type Problem, type Total, TotalCheck } from './total-check';
import type { OrderPayment, PaymentFinish } from './types';

const TRY_AGAIN_AFTER = 5000;

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.IDS;

export interface Purchase<T> {
  /** What is ordered or changed, and all payments for it. */
  order: Omit<OrderQuery, 'total'> & { payments: OrderPayment[] };
  total: Total;
  /**
   * What has to be paid now, if it isn't the total. For the change of an order, this is only the difference in price.
   */
  due?: number;
  /** Called before the shopper pays, for further preparations. Returns whether to continue with the order. */
  prepare?: () => Promise<boolean>;
  /** The pages on which the shopper pays, one after another. */
  approve?: Approval[];
  /**
   * Sends the order. If the back end has already placed it, usually because the shopper has paid on a page of the
   * card's provider (see `isOrderPlacedOnPage`), this order is passed as `placed`. There is no `send` for the Bit
   * wallet, because the back end places that order by itself.
   */
  send?: (triesLeft: number, placed?: PlacedOnPage) => Promise<T>;
}

type Payable = Pick<Purchase<unknown>, 'order' | 'total' | 'due'>;
type PlacedOnPage = PaymentFinish['actionResponse'];

/**
 * Places or changes an order exactly once, and has it paid exactly once, even if requests or responses get lost. Starts
 * only when the result of the last attempt is known. Pays and sends the order only if it costs what the shopper has
 * seen.
 *
 * Each attempt is stored on the device as soon as a payment is approved, and before anything is sent. Until its result
 * is known, it is the `openAttempt` of `PendingOrders`. After that, it may stay among the `endedAttempts`, until the
 * approved payments that no order uses are cancelled:
 *
 *     result                       the shopper                     the payments
 *     the order is placed          sees the confirmation           pay for it; those of earlier attempts are cancelled
 *     the order existed already    sees the confirmation           are cancelled, unless that order has used them
 *     there is no order            is told why, or has cancelled   are cancelled
 *     not known yet                is told so                      stay; the back end is asked again and again
 *
 * There is one exception: if the shopper closes the page of a card's provider, they can order again after some seconds,
 * although that page may still place the order. Until its result is known, the attempt is then among the
 * `endedAttempts`.
 */
@Injectable({ providedIn: 'root' })
export class OrderAttempt {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly outcome = inject(AttemptOutcome);
  private readonly pages = inject(PaymentPages);
  private readonly pending = inject(PendingOrders);
  private readonly search = inject(OrderSearch);
  private readonly showFound = inject(SHOW_FOUND);
  private readonly totals = inject(TotalCheck);
  private readonly user = inject(User);

  private running?: Promise<unknown>;

  async payAndSend<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    await this.outcome.looking;
    const { ownerKey } = this.pending;
    const running = runUnlessBusy(PLACING, () => this.checkPayAndSend(purchase));
    this.running = running;
    const ending = await running.finally(() => (this.running = undefined));
    // If the shopper has logged out meanwhile, somebody else may be using the device. The attempt stays stored, so the
    // shopper is told about the order after their next login.
    const hasLeft = ownerKey !== this.pending.ownerKey;
    this.outcome.searchOutcomeAfterAttempt(hasLeft || (ending !== 'busy' && ending.is !== 'unknown'));
    if (hasLeft || ending === 'busy') return { is: 'given up' };
    // The card may have been deleted on another device. Loads the account again, so that the shopper can't choose this
    // card.
    if (ending.is === 'refused') void this.user.refresh();
    return ending;
  }

  /**
   * Call this before the shopper begins something new, such as the edit of an order. Returns false if their last
   * attempt to order isn't settled yet, or has just turned out to have succeeded. Tells them so.
   */
  async settleOrShowPending(): Promise<boolean> {
    const { outcome } = this;
    await outcome.looking;
    const last = await runUnlessBusy(PLACING, () => outcome.settleLastAttempt());
    if (last === 'busy' || last === 'unknown') void outcome.showPendingDialog();
    return last === 'none';
  }

  /**
   * Call this if the cart in the checkout has already become an order, on another device or by an earlier attempt that
   * got no response. Shows that order to the shopper, unless an attempt in progress does that.
   */
  async showOrdered(foundId: number, cartId: number): Promise<void> {
    const { running } = this;
    await running;
    const { openAttempt } = this.pending;
    if (openAttempt?.cartId === cartId) {
      this.outcome.recordFoundOrder(openAttempt, foundId);
      this.outcome.known?.();
    } else if (running || (await isUnderway(PLACING))) return;
    await this.showFound({ foundId, cartId });
  }

  private async checkPayAndSend<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    const last = await this.outcome.settleLastAttempt();
    if (last !== 'none') return { is: last === 'unknown' ? 'unknown' : 'given up' };
    const { order, approve = [], prepare } = purchase;
    let attempt = this.createAttempt(purchase);
    try {
      const before = this.search.findBeforePaying(attempt, attempt.branchId);
      const [id, goesOn = true] = await Promise.all([before, prepare?.()]);
      if (id) return this.outcome.recordFoundOrder(attempt, id);
      if (!goesOn) return { is: 'given up' };
    } catch (failure) {
      return { is: 'refused', failure: failure as OrderFailure };
    }
    let placed: PlacedOnPage;
    let isOlder = false;
    for (const page of approve) {
      const problem = await this.reloadAndCheckTotal(purchase);
      if (problem) return this.endAndExplain(attempt, problem);
      // The back end may place the order as soon as the card is charged on this page.
      const isOrdering = page.payment.methodId === CREDIT_CARD && isOrderPlacedOnPage(this.config, this.chosen);
      const storeOpenAttempt = () => (attempt = this.storeAttempt(purchase, { sentAt: Date.now(), isFromPage: true }));
      if (isOrdering) storeOpenAttempt();
      try {
        placed = await this.pages.approveOnPage(page);
      } catch (reason) {
        const id = existingOrderId((reason ?? {}) as OrderFailure);
        if (!id) {
          // The shopper may have sent their card before they closed the page. Gives the back end time to place the
          // order.
          if (isOrdering && reason instanceof PageClosed) await wait(TRY_AGAIN_AFTER).then(storeOpenAttempt);
          return this.outcome.endAfterSearch(attempt, { is: 'given up', reason });
        }
        // The back end has refused to open the payment page, because the cart has already been ordered. That order was
        // paid in another way. So any payments that were already approved in this attempt are cancelled.
        this.outcome.endAttempt(this.createAttempt(purchase));
        placed = { id };
        isOlder = true;
      }
      attempt = this.storeAttempt(purchase, placed && { sentAt: Date.now() });
    }
    if (placed && order.orderId) return this.outcome.recordSuccess(attempt, placed.id);
    const ending = await this.sendWithRetries(purchase, placed);
    return isOlder && ending.is === 'placed' ? { ...ending, isOlder } : ending;
  }

  private async sendWithRetries<T extends { id: number }>(
    purchase: Purchase<T>,
    placed?: PlacedOnPage,
  ): Promise<Ending<T>> {
    let attempt = this.createAttempt(purchase);
    /** The time at which a try last got no response. That try may have placed the order all the same. */
    let lostAt: number | undefined;
    /** Whether the back end has responded to a try with an internal error. It may have placed the order before that. */
    let hasFailed = false;
    for (let left = attempt.orderId ? 0 : triesFor(purchase.order.payments) - 1; ; left--) {
      // If the back end has already placed the order, it is too late to check the total.
      const problem = placed ? undefined : await this.reloadAndCheckTotal(purchase);
      if (problem && !(problem === 'unread' && lostAt)) return this.endAndExplain(attempt, problem);
      if (!purchase.send) return { is: 'free' };
      let failure: OrderFailure = {};
      if (!problem) {
        attempt = this.storeAttempt(purchase, { sentAt: Date.now() });
        try {
          const answer = await purchase.send(left, placed);
          if (!answer?.id) throw new Error('The order came without its number');
          return this.outcome.recordSuccess(attempt, answer.id, answer);
        } catch (error) {
          if (placed) return this.outcome.recordSuccess(attempt, placed.id);
          failure = error as OrderFailure;
          if (isFinalResponse(failure)) hasFailed ||= isOutage(failure);
          else {
            // Tells the shopper now, because the remaining tries may take minutes.
            if (!lostAt && left) void this.outcome.showPendingDialog();
            lostAt = Date.now();
          }
        }
      }
      const { statusCode = 0 } = failure;
      if (!left || (statusCode >= 300 && statusCode < 500)) {
        // An earlier try may have placed the order after all. In that case, the back end refuses this try, because the
        // slot is taken or the cart is empty.
        const sentAt = lostAt ?? (hasFailed ? attempt.sentAt : undefined);
        // After a refused approval of the store's changes, only the status "confirmed" means that they are approved all
        // the same. If the order has another new status, the store has gone on without the approval.
        const isRefusedApproval = !sentAt && attempt.orderId && !attempt.cartId;
        const approvedId = isRefusedApproval ? await this.search.findBeforePaying(attempt) : undefined;
        const id = existingOrderId(failure) ?? approvedId;
        const isRefused = !attempt.orderId || !!id;
        this.pending.openAttempt = attempt = { ...attempt, sentAt, hasFailed: !lostAt && hasFailed, isRefused };
        return id
          ? this.outcome.recordFoundOrder(attempt, id)
          : this.outcome.endAfterSearch(attempt, { is: 'refused', failure });
      }
      await wait(TRY_AGAIN_AFTER);
    }
  }

  private async reloadAndCheckTotal({ order, total }: Payable): Promise<Problem | undefined> {
    const { cartId, orderId } = order;
    // If there is no `cartId`, the shopper isn't ordering a cart, but approving changes that the store has made to an
    // order. The total of the changed order is fixed.
    if (!cartId) return undefined;
    const problem = await this.totals.reloadAndCheck(total, cartId);
    // If another device has ended the edit of the order, this device has nothing more to send, so this returns
    // "ordered". The shopper gets no message here, because `OrderEdit` notices the end of the edit by itself.
    return orderId && orderId !== this.cart.editOrderId ? 'ordered' : problem;
  }

  private async endAndExplain<T>(attempt: Attempt, problem: Problem): Promise<Ending<T>> {
    const ending = await this.outcome.endAfterSearch<T>(attempt, { is: 'given up' });
    if (ending.is !== 'given up') return ending;
    if (problem === 'unread') await this.design.alert(outageText());
    if (problem === 'changed') await this.design.alert('Your cart has changed. Please check the new total.');
    return ending;
  }

  /**
   * Stores the attempt on the device. Call this after each approved payment, and before anything is sent that may place
   * the order.
   */
  private storeAttempt(purchase: Payable, sent: Pick<Attempt, 'sentAt' | 'isFromPage'> = {}): Attempt {
    const attempt = { ...this.createAttempt(purchase), ...sent };
    this.pending.openAttempt = attempt;
    return attempt;
  }

  private createAttempt({ order, total, due = total.shown }: Payable): Attempt {
    const { orderId, statusId, cartId, areaId, deliveryTimeId, deliveryTimeDate, payments } = order;
    const { creditCards = [] } = this.user.settings;
    const approved = approvedPayments(payments).map(({ chargeType: _, ...payment }) => {
      const { amount, creditCardId, isMain, preAuthAmount } = payment;
      const lastFourDigits = creditCards.find(({ id }) => id === creditCardId)?.lastFourDigits;
      return { ...payment, cvv: undefined, lastFourDigits, amount: amount ?? (isMain ? due : (preAuthAmount ?? due)) };
    });
    const query = { orderId, statusId, cartId, areaId, deliveryTimeId, deliveryTimeDate, total: total.shown };
    return { ...query, branchId: this.chosen.branch?.id, approved, quantities: cartQuantities(this.cart) };
  }
}

/**
 * Returns the approved payments, which have to be cancelled if no order uses them: those by EBT card, and the main
 * payment, which is the last. Payments by gift card, voucher, points or account number are left out. Their tokens only
 * identify the card, the points or the account, and can also pay for the next order.
 */
const approvedPayments = (payments: OrderPayment[]): OrderPayment[] =>
  payments.filter(
    ({ methodId, token }, at) =>
      token && !traitsOf(methodId).isByAccount && (methodId === EBT || at === payments.length - 1),
  );

/**
 * Whether the back end itself has responded, so that it isn't working on the order any more. It reports its own errors
 * with status 500. Other statuses of an outage come from proxies in front of it.
 */
const isFinalResponse = ({ statusCode = 0 }: OrderFailure): boolean => statusCode === 500 || !isOutage({ statusCode });
