import { Injectable, inject } from '@angular/core';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { quantitiesIn } from '../cart/ordered-cart';
import { PLACING } from '../cart/paying';
import { isOutage, whatFailed } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { ifFree, isUnderway } from '../frame/one-tab';
import { wait } from '../frame/wait';
import { AttemptOutcome, type Ending } from './attempt-outcome';
import { type OrderFailure, alreadyPlaced } from './failures';
import { PageClosed } from './finish-message';
import { PAYMENT_METHODS, traitsOf } from './methods';
import { isOrderedOnPage } from './offered-methods';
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
  /** What is ordered or changed, and all that pays it. */
  order: Omit<OrderQuery, 'total'> & { payments: OrderPayment[] };
  total: Total;
  /** What the main payment comes to, if not the total. */
  due?: number;
  /** Whatever else has to be done before that. Answers whether the shopper goes on. */
  prepare?: () => Promise<boolean>;
  /** The pages on which the shopper pays, one after another. */
  approve?: Approval[];
  /**
   * Called at each try, with the number of those that are left, and with the order if a card's page has placed it already.
   * Missing when it is placed outside the app.
   */
  send?: (triesLeft: number, placed?: PlacedOnPage) => Promise<T>;
}

type Payable = Pick<Purchase<unknown>, 'order' | 'total' | 'due'>;
type PlacedOnPage = PaymentFinish['actionResponse'];

/**
 * Places an order or changes one: once, and paid once, whatever gets lost on the way. It begins when it is known how the
 * last one ended, and pays and sends nothing but for the total that the shopper has read. The device remembers it from
 * before the first payment, as `open` until its end is known, then as `unused` until payments in vain are released:
 *
 *     what the back end says     the shopper                      its payments
 *     the order is placed        is thanked                       pay; those of earlier tries are released
 *     there is an order          is thanked                       are released, unless the order names them
 *     there is none              hears why, or has stopped        are released
 *     nothing, or not yet        hears that it is looked for      wait; the back end is asked again and again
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

  async run<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    await this.outcome.looking;
    const running = ifFree(PLACING, () => this.place(purchase));
    this.running = running;
    const ending = await running.finally(() => (this.running = undefined));
    this.outcome.follow(ending !== 'busy' && ending.is !== 'unknown');
    if (ending === 'busy') return { is: 'given up' };
    // The card may have been deleted on another device: it isn't to be chosen again.
    if (ending.is === 'refused') void this.user.refresh();
    return ending;
  }

  /** Whether the way is free for another order; else the shopper hears why not. */
  async isFree(): Promise<boolean> {
    const { outcome } = this;
    await outcome.looking;
    const last = await ifFree(PLACING, () => outcome.settle());
    if (last === 'busy' || last === 'unknown') void outcome.tell();
    return last === 'none';
  }

  /** The cart, which was about to be ordered here, is an order: another device's, or one that was being looked for. */
  async showOrdered(foundId: number, cartId: number): Promise<void> {
    const { running } = this;
    await running;
    const { open } = this.pending;
    if (open?.cartId === cartId) {
      this.outcome.found(open, foundId);
      this.outcome.known?.();
    } else if (running || (await isUnderway(PLACING))) return;
    await this.showFound({ foundId, cartId });
  }

  private async place<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    const last = await this.outcome.settle();
    if (last !== 'none') return { is: last === 'unknown' ? 'unknown' : 'given up' };
    const { order, approve = [], prepare } = purchase;
    let attempt = this.describe(purchase);
    try {
      const before = this.search.askFirst(attempt, attempt.branchId);
      const [id, goesOn = true] = await Promise.all([before, prepare?.()]);
      if (id) return this.outcome.found(attempt, id);
      if (!goesOn) return { is: 'given up' };
    } catch (failure) {
      return { is: 'refused', failure: failure as OrderFailure };
    }
    let placed: PlacedOnPage;
    let isOlder = false;
    for (const page of approve) {
      const problem = await this.findProblem(purchase);
      if (problem) return this.stop(attempt, problem);
      // The back end may place the order as soon as the card is charged there.
      const isOrdering = page.payment.methodId === CREDIT_CARD && isOrderedOnPage(this.config, this.chosen);
      const noteOpen = () => (attempt = this.note(purchase, { sentAt: Date.now(), isFromPage: true }));
      if (isOrdering) noteOpen();
      try {
        placed = await this.pages.open(page);
      } catch (reason) {
        const id = alreadyPlaced((reason ?? {}) as OrderFailure);
        if (!id) {
          // Who closes the page may have sent the card before.
          if (isOrdering && reason instanceof PageClosed) await wait(TRY_AGAIN_AFTER).then(noteOpen);
          return this.outcome.conclude(attempt, { is: 'given up', reason });
        }
        // That order was there before the page could open, and stands on other payments.
        this.outcome.close(this.describe(purchase));
        placed = { id };
        isOlder = true;
      }
      attempt = this.note(purchase, placed && { sentAt: Date.now() });
    }
    if (placed && order.orderId) return this.outcome.succeed(attempt, placed.id);
    const ending = await this.send(purchase, placed);
    return isOlder && ending.is === 'placed' ? { ...ending, isOlder } : ending;
  }

  private async send<T extends { id: number }>(purchase: Purchase<T>, placed?: PlacedOnPage): Promise<Ending<T>> {
    let attempt = this.describe(purchase);
    /** When a try last left that got no answer. */
    let lostAt: number | undefined;
    /** At least one was answered by a failure of the back end, which may have placed the order before that. */
    let hasFailed = false;
    for (let left = attempt.orderId ? 0 : triesFor(purchase.order.payments) - 1; ; left--) {
      // What a card's page has placed isn't in the cart any more.
      const problem = placed ? undefined : await this.findProblem(purchase);
      if (problem && !(problem === 'unread' && lostAt)) return this.stop(attempt, problem);
      if (!purchase.send) return { is: 'free' };
      let failure: OrderFailure = {};
      if (!problem) {
        attempt = this.note(purchase, { sentAt: Date.now() });
        try {
          const answer = await purchase.send(left, placed);
          if (!answer?.id) throw new Error('The order came without its number');
          return this.outcome.succeed(attempt, answer.id, answer);
        } catch (error) {
          if (placed) return this.outcome.succeed(attempt, placed.id);
          failure = error as OrderFailure;
          if (isAnswer(failure)) hasFailed ||= isOutage(failure);
          else {
            // The other tries may take minutes.
            if (!lostAt && left) void this.outcome.tell();
            lostAt = Date.now();
          }
        }
      }
      const { statusCode = 0 } = failure;
      if (!left || (statusCode >= 300 && statusCode < 500)) {
        // An earlier try may have come through all the same: its slot is taken then, its cart empty.
        const sentAt = lostAt ?? (hasFailed ? attempt.sentAt : undefined);
        this.pending.open = attempt = { ...attempt, sentAt, hasFailed: !lostAt && hasFailed };
        const id = alreadyPlaced(failure);
        return id ? this.outcome.found(attempt, id) : this.outcome.conclude(attempt, { is: 'refused', failure });
      }
      await wait(TRY_AGAIN_AFTER);
    }
  }

  private async findProblem({ order, total }: Payable): Promise<Problem | undefined> {
    const { cartId, orderId } = order;
    // What the shopper has approved of an order is no cart, and stays as it is.
    if (!cartId) return undefined;
    const problem = await this.totals.findProblem(total, cartId);
    // Whoever follows the edit tells that another device has ended it.
    return orderId && orderId !== this.cart.editOrderId ? 'ordered' : problem;
  }

  private async stop<T>(attempt: Attempt, problem: Problem): Promise<Ending<T>> {
    const ending = await this.outcome.conclude<T>(attempt, { is: 'given up' });
    if (ending.is !== 'given up') return ending;
    if (problem === 'unread') await this.design.alert(whatFailed());
    if (problem === 'changed') await this.design.alert('Your cart has changed. Please check the new total.');
    return ending;
  }

  /** Before anything leaves, and once more at every approval of a payment and every try to send it. */
  private note(purchase: Payable, sent: Pick<Attempt, 'sentAt' | 'isFromPage'> = {}): Attempt {
    const attempt = { ...this.describe(purchase), ...sent };
    this.pending.open = attempt;
    return attempt;
  }

  private describe({ order, total, due = total.shown }: Payable): Attempt {
    const { orderId, statusId, cartId, areaId, deliveryTimeId, deliveryTimeDate, payments } = order;
    const { creditCards = [] } = this.user.settings;
    const approved = approvedOf(payments).map(({ chargeType: _, ...payment }) => {
      const { amount, creditCardId, isMain, preAuthAmount } = payment;
      const lastFourDigits = creditCards.find(({ id }) => id === creditCardId)?.lastFourDigits;
      return { ...payment, cvv: undefined, lastFourDigits, amount: amount ?? (isMain ? due : (preAuthAmount ?? due)) };
    });
    const query = { orderId, statusId, cartId, areaId, deliveryTimeId, deliveryTimeDate, total: total.shown };
    return { ...query, branchId: this.chosen.branch?.id, approved, quantities: quantitiesIn(this.cart) };
  }
}

/**
 * Those that are approved already: of an EBT card's parts, and the main one, which is the last. The tokens of gift
 * cards, vouchers and points only name them, and pay the next order as well.
 */
const approvedOf = (payments: OrderPayment[]): OrderPayment[] =>
  payments.filter(
    ({ methodId, token }, at) =>
      token && !traitsOf(methodId).isByAccount && (methodId === EBT || at === payments.length - 1),
  );

/** The back end has said that it failed, and isn't at it any more. Other outages are told by what stands before it. */
const isAnswer = ({ statusCode = 0 }: OrderFailure): boolean => statusCode === 500 || !isOutage({ statusCode });
