import { Injectable, inject } from '@angular/core';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { quantitiesIn } from '../cart/ordered-cart';
import { PLACING } from '../cart/paying';
import { Api } from '../frame/api/api';
import { isOutage, whatFailed } from '../frame/api/outage';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { ifFree } from '../frame/one-tab';
import { quietly } from '../frame/quietly';
import { wait } from '../frame/wait';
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

/** The back end may still be at an order that it didn't answer, and ask the bank. */
const MAY_COME_WITHIN = 40_000;
const TRY_AGAIN_AFTER = 5000;
const LOOK_AT_LEAST_EVERY = 60_000;

const LOOKED_FOR =
  "Your last order is being looked for: we don't know yet whether it has arrived. We'll tell you as soon as we do.";
const ELSEWHERE = 'Your order is being placed in another window of the shop.';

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
  private readonly api = inject(Api);
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly pages = inject(PaymentPages);
  private readonly pending = inject(PendingOrders);
  private readonly search = inject(OrderSearch);
  private readonly showFound = inject(SHOW_FOUND);
  private readonly totals = inject(TotalCheck);
  private readonly user = inject(User);

  private running?: Promise<unknown>;
  private looking?: Promise<void | 'busy'>;
  private following?: Promise<void>;
  private telling?: Promise<void>;
  /** Closes the message that nobody knows yet. */
  private known?: () => void;

  async run<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    await this.looking;
    const running = ifFree(PLACING, () => this.place(purchase));
    this.running = running;
    const ending = await running.finally(() => (this.running = undefined));
    const isKnown = ending !== 'busy' && ending.is !== 'unknown';
    if (isKnown) {
      // An earlier try may have got no answer, of which the shopper still reads.
      this.known?.();
      this.telling = undefined;
    }
    void this.follow();
    if (!isKnown) void this.tell();
    return ending === 'busy' ? { is: 'given up' } : ending;
  }

  /** Whether the way is free for another order; else the shopper hears why not. */
  async isFree(): Promise<boolean> {
    await this.looking;
    const last = await ifFree(PLACING, () => this.settle());
    if (last === 'busy' || last === 'unknown') void this.tell();
    return last === 'none';
  }

  /** Looks for an order without an answer until there is one. Who is about to go on hears that nobody knows yet. */
  async look(isAsked = false): Promise<void> {
    await this.lookOnce();
    void this.follow();
    if (isAsked && this.pending.open) void this.tell();
  }

  /** The cart, which was about to be ordered here, is an order: another device's, or one that was being looked for. */
  async showOrdered(foundId: number, cartId: number): Promise<void> {
    const { running } = this;
    await running;
    const { open } = this.pending;
    if (open?.cartId === cartId) {
      this.found(open, foundId);
      this.known?.();
    } else if (running || (await ifFree(PLACING, async () => 'free')) === 'busy') return;
    await this.showFound({ foundId, cartId });
  }

  private async place<T extends { id: number }>(purchase: Purchase<T>): Promise<Ending<T>> {
    const last = await this.settle();
    if (last !== 'none') return { is: last === 'unknown' ? 'unknown' : 'given up' };
    const { order, approve = [], prepare } = purchase;
    let attempt = this.describe(purchase);
    try {
      const before = order.orderId ? undefined : this.search.ask(attempt, attempt.branchId);
      const [id, goesOn = true] = await Promise.all([before, prepare?.()]);
      if (id) return this.found(attempt, id);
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
          return this.conclude(attempt, { is: 'given up', reason });
        }
        // That order was there before the page could open, and stands on other payments.
        this.close(this.describe(purchase));
        placed = { id };
        isOlder = true;
      }
      attempt = this.note(purchase, placed && { sentAt: Date.now() });
    }
    if (placed && order.orderId) return this.succeed(attempt, placed.id);
    const ending = await this.send(purchase, placed);
    return isOlder && ending.is === 'placed' ? { ...ending, isOlder } : ending;
  }

  private async send<T extends { id: number }>(purchase: Purchase<T>, placed?: PlacedOnPage): Promise<Ending<T>> {
    let attempt = this.describe(purchase);
    /** When a try last left that got no answer. */
    let lostAt: number | undefined;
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
          return this.succeed(attempt, answer.id, answer);
        } catch (error) {
          if (placed) return this.succeed(attempt, placed.id);
          failure = error as OrderFailure;
          if (!isAnswer(failure)) {
            // The other tries may take minutes.
            if (!lostAt && left) void this.tell();
            lostAt = Date.now();
          }
        }
      }
      const { statusCode = 0 } = failure;
      if (!left || (statusCode >= 300 && statusCode < 500)) {
        // An earlier try may have come through all the same: its slot is taken then, its cart empty.
        this.pending.open = attempt = { ...attempt, sentAt: lostAt };
        const id = alreadyPlaced(failure);
        return id ? this.found(attempt, id) : this.conclude(attempt, { is: 'refused', failure });
      }
      await wait(TRY_AGAIN_AFTER);
    }
  }

  private async findProblem({ order, total }: Payable): Promise<Problem | undefined> {
    // What the shopper has approved of an order is no cart, and stays as it is.
    return order.cartId ? this.totals.findProblem(total, order.cartId) : undefined;
  }

  private async stop<T>(attempt: Attempt, problem: Problem): Promise<Ending<T>> {
    const ending = await this.conclude<T>(attempt, { is: 'given up' });
    if (ending.is !== 'given up') return ending;
    if (problem === 'unread') await this.design.alert(whatFailed());
    if (problem === 'changed') await this.design.alert('Your cart has changed. Please check the new total.');
    return ending;
  }

  /** Nothing more is sent. What was sent before may have become the order, or another device has made it. */
  private async conclude<T>(attempt: Attempt, otherwise: Ending<T>): Promise<Ending<T>> {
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

  /** The order stands on its payments; those of earlier tries are free. */
  private succeed<T>(attempt: Attempt, id: number, answer?: T): Ending<T> {
    this.pending.open = undefined;
    this.pending.unused = this.pending.unused.map(each => (isSameOrder(each, attempt) ? neverSent(each) : each));
    return { is: 'placed', id, attempt, answer };
  }

  /** There is an order. If nothing was sent for it here, another device has made it. */
  private found<T>(attempt: Attempt, foundId: number): Ending<T> {
    this.close({ ...attempt, foundId });
    this.pending.unused = this.pending.unused.map(each => (isSameOrder(each, attempt) ? { ...each, foundId } : each));
    return { is: 'placed', id: foundId, attempt, isOlder: !attempt.sentAt };
  }

  /** Its payments are released, unless an order stands on them. */
  private close(attempt: Attempt): void {
    this.pending.open = undefined;
    const mayCome = attempt.isFromPage && attempt.sentAt && !attempt.foundId;
    if (attempt.approved.length || mayCome) this.pending.unused = [...this.pending.unused, attempt];
  }

  /** Finds out what has become of the last one. An order that is found shows. */
  private async settle(): Promise<'none' | 'placed' | 'unknown'> {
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
      return id ?? (age < MAY_COME_WITHIN ? 'unknown' : 'none');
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

  private follow(): Promise<void> {
    const follow = async () => {
      for (let pause = TRY_AGAIN_AFTER; ; pause = Math.min(pause * 1.5, LOOK_AT_LEAST_EVERY)) {
        const isKnown = (await this.lookOnce()) !== 'busy' && !this.pending.open;
        if (isKnown) this.known?.();
        if (isKnown && !this.pending.unused.length) return;
        await wait(pause);
      }
    };
    return (this.following ??= follow().finally(() => (this.following = undefined)));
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

  private tell(): Promise<void> {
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

  /** Before anything leaves, and once more at every approval of a payment and every try to send it. */
  private note(purchase: Payable, sent: Pick<Attempt, 'sentAt' | 'isFromPage'> = {}): Attempt {
    const attempt = { ...this.describe(purchase), ...sent };
    this.pending.open = attempt;
    return attempt;
  }

  private describe({ order, total, due = total.shown }: Payable): Attempt {
    const { orderId, cartId, areaId, deliveryTimeId, deliveryTimeDate, payments } = order;
    const { creditCards = [] } = this.user.settings;
    const approved = approvedOf(payments).map(({ chargeType: _, ...payment }) => {
      const { amount, creditCardId, isMain, preAuthAmount } = payment;
      const lastFourDigits = creditCards.find(({ id }) => id === creditCardId)?.lastFourDigits;
      return { ...payment, cvv: undefined, lastFourDigits, amount: amount ?? (isMain ? due : (preAuthAmount ?? due)) };
    });
    const query = { orderId, cartId, areaId, deliveryTimeId, deliveryTimeDate, total: total.shown };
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

/** No order can stand on it any more. */
const neverSent = (attempt: Attempt): Attempt => ({ ...attempt, sentAt: undefined });

const isSameOrder = (one: Attempt, other: Attempt): boolean =>
  one.cartId === other.cartId && one.orderId === other.orderId;
