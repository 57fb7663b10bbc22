import { Injector } from '@angular/core';
import { mockLocks } from '../../testing/locks';
import { seededRandom } from '../../testing/random';
import { Session } from '../account/session';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { HttpOptions } from '../frame/api/http';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { PENDING_ORDER } from '../frame/reload';
import { wait } from '../frame/wait';
import { Orders } from '../orders/orders';
import { PageClosed } from './finish-message';
import { AttemptOutcome } from './attempt-outcome';
import { OrderAttempt } from './order-attempt';
import { OrderSearch } from './order-search';
import { type Approval, PaymentPages } from './payment-pages';
import { PendingOrders } from './pending-orders';
import { SHOW_FOUND } from './show-found';
import { type Total, TotalCheck } from './total-check';
import type { OrderPayment } from './types';

const [CARD, EBT] = [2, 9] as const;
const SLOW = 20_000;

interface Sent {
  cartId: number;
  payments: OrderPayment[];
}

interface Placed extends Sent {
  id: number;
  lastFourDigits: string;
}

/** The back end with the shopper's cart and orders, and the bank. It continues its work even if the page is closed. */
class Shop {
  cart = { id: 1, total: 100 };
  readonly orders: Placed[] = [];
  readonly released = new Set<string>();
  /** Descriptions of faults that have happened. The test fails if there are any. */
  readonly faults: string[] = [];
  private readonly work = new Map<() => void, number>();

  constructor(private readonly random: () => number) {}

  later(ms: number): Promise<void> {
    return new Promise(resolve => {
      this.work.set(resolve, Date.now() + ms);
      setTimeout(resolve, ms);
    });
  }

  /**
   * Clears the timers of a page that is closed. Vitest can only clear all timers, so those of the back end start again.
   */
  clearTimers(): void {
    const now = Date.now();
    vi.clearAllTimers();
    vi.setSystemTime(now);
    for (const [resolve, at] of this.work) setTimeout(resolve, Math.max(0, at - Date.now()));
  }

  /** Places an order, at once or after a slow response from the bank, or fails. A cart can't be ordered twice. */
  async order({ cartId, payments }: Sent, lastFourDigits = '1111'): Promise<{ id: number }> {
    const checkNew = () => {
      const order = this.orders.find(each => each.cartId === cartId);
      if (order) throw { statusCode: 409, response: { error: 'Already checked out', orderId: order.id } };
    };
    checkNew();
    const luck = this.random();
    if (luck < 0.1) throw { statusCode: 400, response: { error: 'No' } };
    if (luck < 0.15) throw { statusCode: 500, response: { error: 'No' } };
    if (luck < 0.4) await this.later(SLOW);
    checkNew();
    if (payments.some(({ token }) => this.released.has(token!))) this.faults.push(`${cartId} is ordered unpaid`);
    const id = 100 + cartId;
    this.orders.push({ id, cartId, payments, lastFourDigits });
    this.cart = { id: cartId + 1, total: 100 };
    // The order is placed, but something fails after that, for example the confirmation by email.
    if (luck > 0.95) throw { statusCode: 500, response: { error: 'No' } };
    return { id };
  }

  release({ token }: OrderPayment): void {
    this.released.add(token!);
    const order = this.orders.find(({ payments }) => payments.some(each => each.token === token));
    if (order) this.faults.push(`${order.cartId} loses its payment`);
  }
}

/**
 * With each seed, a shopper orders one cart after another, while requests get lost, arrive late, are refused or take 20
 * seconds. The page reloads or is open in two tabs, and another device changes the cart or orders it. The seeds are
 * always the same, so a new failure means that the code has changed.
 */
const seeds = Array.from({ length: 200 }, (_, i) => i * 7919 + 1);

it.each(seeds)('orders and charges each cart exactly once, even during outages (seed %i)', async seed => {
  vi.useFakeTimers();
  localStorage.clear();
  const random = seededRandom(seed);
  const shop = new Shop(random);
  /**
   * Whether the card's page belongs to its provider, so that the back end places the order when the card is charged.
   */
  const isOrderedOnPage = seed % 3 === 0;
  const held: string[] = [];
  /** What the shopper was last told about each cart that was sent. */
  const heard = new Map<number, 'placed' | 'failed'>();
  let [isCalm, isDown, life, sentCart] = [false, false, 0, 0];
  const locks = mockLocks();
  vi.stubGlobal('navigator', { onLine: true, locks });

  const openTab = () => {
    const own = life;
    const gone = new Promise<never>(() => undefined);
    const whileOpen = <T>(work: Promise<T>) => work.finally(() => own === life || gone);
    const ask = async <T>(serve: () => Promise<T> | T, isAtOnce = false): Promise<T> => {
      if (isCalm) return serve();
      await wait(random() * 800);
      const luck = random();
      if (isDown || luck < 0.08) throw { statusCode: 0 };
      if (luck < 0.15) {
        const late = shop.later(random() * 4000).then(serve);
        late.catch(() => undefined);
        throw { statusCode: 0 };
      }
      const answer = await serve();
      if (luck < 0.3) throw { statusCode: 0 };
      if (!isAtOnce) await wait(random() * 800);
      return answer;
    };
    const request = async ({ url, data }: HttpOptions) => {
      const { cartId, payments } = data as Sent;
      if (url.endsWith('_cancelTokenPayment')) return shop.release(payments[0]);
      const order = shop.orders.find(each => each.cartId === cartId);
      return { orderExists: !!order, orderId: order?.id };
    };
    const cart = { serverCartId: shop.cart.id, total: shop.cart.total, lines: {}, init: async () => undefined };
    const findProblem = async ({ shown, now }: Total, cartId: number) => {
      const read = await ask(() => ({ ...shop.cart }), true).catch(() => undefined);
      if (!read) return 'unread';
      Object.assign(cart, { serverCartId: read.id, total: read.total });
      if (read.id !== cartId) return 'ordered';
      return now() === shown ? undefined : 'changed';
    };
    const open = async ({ payment, options }: Approval) => {
      await wait(random() * 9000);
      if (random() < 0.1) throw new PageClosed();
      if (isOrderedOnPage && payment.methodId === CARD) {
        const ordered = shop.order(options!.actionData as Sent);
        ordered.catch(() => undefined);
        if (random() < 0.3) throw new PageClosed();
        return ordered.catch(() => Promise.reject('refused'));
      }
      payment.token = `${seed} ${held.length}`;
      held.push(payment.token);
      return undefined;
    };
    const details = (id: number) => {
      const { lastFourDigits, payments } = shop.orders.find(each => each.id === id)!;
      const ebtPayment = payments.some(({ methodId }) => methodId === EBT) ? {} : undefined;
      return { paymentData: { mainPayment: { paymentMethodId: CARD, lastFourDigits }, ebtPayment } };
    };
    const alert = async (text: string) => void (text.startsWith('Your last order') && heard.set(sentCart, 'failed'));
    const showFound = async ({ cartId }: Partial<Sent>) => void heard.set(cartId!, 'placed');
    const config = {
      retailerId: 1,
      branch: { id: 1 },
      getBranchSettings: () => ({}),
      retailer: { creditCardSupportsExternalPaymentFlow: isOrderedOnPage },
    };
    const injector = Injector.create({
      providers: [
        ...[AttemptOutcome, OrderAttempt, OrderSearch, PendingOrders],
        ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
        { provide: Api, useValue: { request: (http: HttpOptions) => whileOpen(ask(() => request(http))) } },
        { provide: Cart, useValue: cart },
        { provide: MDesign, useValue: { alert, confirm: async () => false } },
        { provide: Orders, useValue: { getOrderDetails: (id: number) => whileOpen(ask(() => details(id))) } },
        { provide: PaymentPages, useValue: { approveOnPage: (page: Approval) => whileOpen(open(page)) } },
        { provide: Session, useValue: { getUserLoginData: () => ({ uid: 501 }) } },
        { provide: SHOW_FOUND, useValue: showFound },
        {
          provide: TotalCheck,
          useValue: { reloadAndCheck: (total: Total, id: number) => whileOpen(findProblem(total, id)) },
        },
        {
          provide: User,
          useValue: { settings: { creditCards: [{ id: 1, lastFourDigits: '1111' }] }, refresh: () => undefined },
        },
      ],
    });
    const attempt = injector.get(OrderAttempt);

    const press = async () => {
      const { serverCartId: cartId, total: shown } = cart;
      const payments: OrderPayment[] = [{ methodId: CARD, isMain: true, creditCardId: 1 }];
      if (random() < 0.4) payments.unshift({ methodId: EBT, amount: 20 });
      const isByPage = isOrderedOnPage || random() < 0.7;
      const approve = payments
        .filter(({ methodId }) => isByPage || methodId === EBT)
        .map(payment => ({ payment, options: { actionData: { cartId, payments } } }));
      let isSent = false;
      const send = (_left: number, placed?: object) => {
        if (!placed && shop.cart.id === cartId && shop.cart.total !== shown)
          shop.faults.push('ordered for another total');
        [sentCart, isSent] = [cartId, true];
        const sent = structuredClone({ cartId, payments });
        return whileOpen(ask(() => shop.order(sent)));
      };
      const ending = await attempt.payAndSend({
        order: { cartId, payments },
        total: { shown, now: () => cart.total },
        approve,
        send,
      });
      if (ending.is === 'placed') heard.set(cartId, 'placed');
      if (ending.is === 'refused' && isSent) heard.set(cartId, 'failed');
      Object.assign(cart, { serverCartId: shop.cart.id, total: shop.cart.total });
    };
    if (localStorage.getItem(PENDING_ORDER)) void injector.get(AttemptOutcome).startSearching();
    return press;
  };

  let tabs = [openTab()];
  const reload = () => {
    life++;
    shop.clearTimers();
    locks.freeAll();
    tabs = random() < 0.3 ? [openTab(), openTab()] : [openTab()];
  };
  const elsewhere = { methodId: CARD, token: 'elsewhere' } as const;
  for (let step = 0; step < 60; step++) {
    const luck = random();
    if (luck < 0.4) void tabs[Math.floor(random() * tabs.length)]();
    else if (luck < 0.48) reload();
    else if (luck < 0.65) shop.cart.total += 10;
    else if (luck < 0.73)
      void shop.order({ cartId: shop.cart.id, payments: [elsewhere] }, '2222').catch(() => undefined);
    else if (luck < 0.77) isDown = !isDown;
    await vi.advanceTimersByTimeAsync(random() * 8000);
  }

  isCalm = true;
  if (random() < 0.5) reload();
  await vi.advanceTimersByTimeAsync(300_000);
  const isUsed = (token: string) => shop.orders.some(({ payments }) => payments.some(each => each.token === token));
  expect(shop.faults).toEqual([]);
  // If the card's page places the order, the app can't tell which of two payments by EBT card the order uses. So it may
  // keep both.
  if (!isOrderedOnPage) expect(held.filter(token => !isUsed(token) && !shop.released.has(token))).toEqual([]);
  expect(localStorage.getItem(PENDING_ORDER)).toBeNull();
  const own = shop.orders.filter(({ lastFourDigits }) => lastFourDigits === '1111').map(({ cartId }) => cartId);
  expect(own.filter(cartId => heard.get(cartId) !== 'placed')).toEqual([]);
  const known = [...heard].filter(([, outcome]) => outcome === 'placed').map(([cartId]) => cartId);
  expect(known.filter(cartId => !shop.orders.some(order => order.cartId === cartId))).toEqual([]);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
