import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import { User } from '../account/user';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import type { HttpOptions } from '../frame/api/http';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { PENDING_ORDER } from '../frame/reload';
import { changeNote, editNote } from '../orders/edit/edit-note';
import type { OrderStatus } from '../orders/enums';
import { Orders } from '../orders/orders';
import { AttemptOutcome } from './attempt-outcome';
import { OrderAttempt, type Purchase } from './order-attempt';
import { PaymentPages } from './payment-pages';
import { SHOW_FOUND } from './show-found';
import { TotalCheck } from './total-check';
import type { OrderPayment } from './types';

type Answer = number | 'none' | 'lost' | 'refused';

/** The back end's next responses to requests that look for the order (`orders`) or cancel its payment (`releases`). */
let orders: Answer[];
let releases: Answer[];
let asked: string[];
let shown: unknown[];
let told: string[];
let uid: number | undefined;
let retailerId: number;
/** The shopper's latest orders, or "lost" if the request for them gets no response. */
let latest: { id: number; cartId?: number; statusId?: number }[] | 'lost';
/** Status of the order that the store has changed, or 0 if the back end doesn't find the order. */
let statusId: number;

/** Starts the app again. It only knows what is stored on the device. */
function start(): OrderAttempt {
  TestBed.resetTestingModule();
  const api = async ({ url, data }: HttpOptions) => {
    const path = url.split('/').at(-1)!;
    const { cartId, payments } = data as { cartId?: number; payments?: { token: string }[] };
    asked.push(path === 'isDuplicateOrder' ? `order of ${cartId}?` : `release ${payments![0].token}`);
    const answer = (path === 'isDuplicateOrder' ? orders : releases).shift() ?? 'none';
    if (answer === 'lost') throw { statusCode: 0 };
    if (answer === 'refused') throw { statusCode: 400 };
    return typeof answer === 'number' ? { orderExists: true, orderId: answer } : {};
  };
  const getOrderStatus = async () => {
    if (!statusId) throw { statusCode: 404 };
    return { statusId };
  };
  const getRecentOrders = async () => {
    if (latest === 'lost') throw { statusCode: 0 };
    return latest;
  };
  const alert = async (text: string) => void told.push(text);
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: api } },
      { provide: Cart, useValue: { lines: { 70: { quantity: 2 } }, editOrderId: 4, init: async () => undefined } },
      { provide: ChosenArea, useValue: { branch: { id: 1 } } },
      { provide: Config, useValue: { retailerId } },
      { provide: MDesign, useValue: { alert, confirm: async () => false } },
      { provide: Orders, useValue: { getRecentOrders, getOrderStatus, getOrderDetails: async () => ({}) } },
      { provide: PaymentPages, useValue: {} },
      { provide: Session, useValue: { getUserLoginData: () => uid && { uid } } },
      { provide: SHOW_FOUND, useValue: async ({ foundId }: { foundId: number }) => void shown.push(foundId) },
      { provide: TotalCheck, useValue: { reloadAndCheck: async () => undefined } },
      { provide: User, useValue: { settings: {}, refresh: vi.fn(async () => undefined) } },
    ],
  });
  return TestBed.inject(OrderAttempt);
}

/** Sends an order that gets no response, as if the shopper had closed the page too early. */
async function leaveWhileSending(order: Partial<Purchase<never>['order']> = {}): Promise<void> {
  // The token of a gift card only identifies the card, so its payment is never cancelled.
  const gift: OrderPayment = { methodId: 34, token: 'gift' };
  const payments: OrderPayment[] = [gift, { methodId: 2, isMain: true, token: 'held', cvv: 'its code' }];
  const send = () => new Promise<never>(() => undefined);
  void start().payAndSend({ order: { cartId: 9, payments, ...order }, total: { shown: 100, now: () => 100 }, send });
  await vi.advanceTimersByTimeAsync(0);
  asked = [];
}

/** Opens a new page, which looks for the order. */
async function look(ms = 60_000): Promise<void> {
  start();
  void TestBed.inject(AttemptOutcome).startSearching();
  await vi.advanceTimersByTimeAsync(ms);
}

const locks = { request: async (_: string, __: object, work: (lock: object) => unknown) => work({}) };

beforeEach(() => {
  vi.useFakeTimers();
  vi.stubGlobal('navigator', { locks });
  localStorage.clear();
  [orders, releases, asked, shown, told, uid, retailerId, latest, statusId] = [[], [], [], [], [], 501, 1, [], 117];
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

const free = 'release held';

it.each<[string, Answer[], number[], number, string[]]>([
  ['is shown if the back end has it', [7], [7], 0, []],
  ['is shown as soon as the back end has it', ['none', 'lost', 7], [7], 0, []],
  ['isn’t charged if the back end doesn’t have it', [], [], 1, [free]],
  ['isn’t given up while the back end can’t be reached', Array(20).fill('lost'), [], 0, []],
])('after a reload, an order that got no response %s', async (_, answers, found, alerts, released) => {
  await leaveWhileSending();
  orders = answers;
  await look();
  expect([shown, told.length]).toEqual([found, alerts]);
  expect(asked.filter(each => each.startsWith('release'))).toEqual(released);
  expect(!!localStorage.getItem(PENDING_ORDER)).toBe(answers.length > 3);
});

it('an order that is placed after the shopper’s logout is shown only after their next login', async () => {
  let place!: (answer: { id: number }) => void;
  const send = () => new Promise<{ id: number }>(resolve => (place = resolve));
  const ending = start().payAndSend({ order: { cartId: 9, payments: [] }, total: { shown: 9, now: () => 9 }, send });
  await vi.advanceTimersByTimeAsync(0);
  uid = undefined;
  place({ id: 7 });
  expect(await ending).toEqual({ is: 'given up' });
  // The shopper logs in, but logs out again while the app is looking for the order.
  uid = 501;
  const logOutAndFind = () => {
    uid = undefined;
    return 7;
  };
  vi.spyOn(orders, 'shift').mockImplementationOnce(logOutAndFind);
  await look();
  expect(shown).toEqual([]);
  [uid, orders] = [501, [7]];
  await look();
  expect(shown).toEqual([7]);
});

it.each<[string, typeof latest, number[], boolean]>([
  ['is found among the shopper’s latest orders', [{ id: 8 }, { id: 7, cartId: 9 }], [7], false],
  ['is given up if it isn’t among the shopper’s latest orders', [{ id: 8, cartId: 10 }], [], false],
  ['isn’t given up if the latest orders can’t be loaded', 'lost', [], true],
])('an order that got no response, and can’t be found by its cart, %s', async (_, among, found, isOpen) => {
  await leaveWhileSending();
  [orders, latest] = [Array(20).fill('refused'), among];
  await look();
  expect(shown).toEqual(found);
  // While the attempt is stored, the shopper can't order again. So it must not be stored forever.
  expect(!!localStorage.getItem(PENDING_ORDER)).toBe(isOpen);
});

it.each<[string, number, number[], string[], OrderStatus?]>([
  ['the order is shown if the back end has received the approval', 118, [4], []],
  ['the payment is cancelled if the order still waits for the approval', 117, [], [free]],
  ['the payment is cancelled if the order’s status hasn’t changed', 118, [], [free], 118],
  ['the payment is cancelled if the order was cancelled', 4, [], [free]],
  ['the payment is cancelled if the order no longer exists', 0, [], [free]],
])(
  'after a request to approve the store’s changes to an order got no response, %s',
  async (_, status, found, requests, before = 117) => {
    await leaveWhileSending({ orderId: 4, statusId: before, cartId: undefined });
    statusId = status;
    await look();
    expect([shown, asked]).toEqual([found, requests]);
  },
);

it.each<[string, number, number, OrderStatus?]>([
  ['sends nothing if another device has already approved the order', 118, 0],
  ['sends the approval if the order waits for it', 117, 1],
  ['sends the approval if the order was approved before, but not paid', 118, 1, 118],
  ['sends the approval if the order’s status can’t be loaded', 0, 1],
])('approving an order that the store has changed %s', async (_, status, times, before = 117) => {
  statusId = status;
  const send = vi.fn(async () => ({ id: 4 }));
  const purchase = {
    order: { orderId: 4, statusId: before, payments: [] },
    total: { shown: 100, now: () => 100 },
    send,
  };
  expect(await start().payAndSend(purchase)).toMatchObject({ is: 'placed', id: 4 });
  expect(send).toHaveBeenCalledTimes(times);
});

it.each<[string, Answer[], string, string[]]>([
  ['reports success if the back end has changed the order nevertheless', [4], 'placed', []],
  ['reports the failure and cancels the payment if the order hasn’t changed', ['none'], 'refused', [free]],
  ['reports an unknown result if the search for the order gets no response', ['lost', 4], 'unknown', []],
  ['cancels the payment if a later search finds no change', ['lost', 'none'], 'unknown', [free]],
])('after a failed request to change an order, %s', async (_, answers, is, released) => {
  const payments: OrderPayment[] = [{ methodId: 2, isMain: true, token: 'held' }];
  const send = () => {
    changeNote({ isEndedHere: true });
    return Promise.reject({ statusCode: 500, response: { error: 'No' } });
  };
  orders = [...answers];
  const order = { orderId: 4, cartId: 9, payments };
  expect(await start().payAndSend({ order, total: { shown: 100, now: () => 100 }, send })).toMatchObject({ is });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toEqual([...answers.map(() => 'order of 9?'), ...released]);
  // Without a change, the edit of the order goes on.
  expect(editNote().isEndedHere).toBe(!released.length);
});

it('a refused change doesn’t count as the end of the edit, even if another device has changed the order', async () => {
  const send = () => {
    changeNote({ isEndedHere: true });
    return Promise.reject({ statusCode: 400 });
  };
  orders = [4];
  const order = { orderId: 4, cartId: 9, payments: [] };
  await start().payAndSend({ order, total: { shown: 100, now: () => 100 }, send });
  expect(editNote().isEndedHere).toBe(false);
});

const approval = { orderId: 4, cartId: undefined, statusId: 117 } as const;
const isDone = { statusCode: 409, response: { error: 'Already checked out', orderId: 4 } };

it.each<[string, Answer, string, string[], Partial<Purchase<never>['order']>?, typeof isDone?, OrderStatus?]>([
  // The browser has sent the order twice, because the connection broke. The back end refuses only the second request.
  ['isn’t cancelled if the order exists nevertheless', 7, 'placed', []],
  ['isn’t cancelled if the order has been changed nevertheless', 'none', 'placed', [], { orderId: 4 }, isDone],
  ['isn’t cancelled if the store’s changes are approved nevertheless', 'none', 'placed', [], approval],
  ['is cancelled if there is no order', 'none', 'refused', [free]],
  ['is cancelled if the store has gone on without an approval', 'none', 'refused', [free], approval, undefined, 6],
])('the payment of a refused order %s', async (_, answer, is, released, change, failure, status = 118) => {
  const payments: OrderPayment[] = [{ methodId: 2, isMain: true, token: 'held' }];
  const send = () => {
    statusId = status;
    return Promise.reject(failure ?? { statusCode: 400 });
  };
  orders = ['none', answer];
  const order = { cartId: 9, ...change, payments };
  expect(await start().payAndSend({ order, total: { shown: 100, now: () => 100 }, send })).toMatchObject({ is });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked.filter(each => each.startsWith('release'))).toEqual(released);
});

it('reloads the shopper’s cards after the back end has refused an order', async () => {
  const send = () => Promise.reject({ statusCode: 400, response: { error: 'Unknown card' } });
  const order = { orderId: 4, cartId: 9, payments: [] };
  await start().payAndSend({ order, total: { shown: 100, now: () => 100 }, send });
  expect(TestBed.inject(User).refresh).toHaveBeenCalledOnce();
});

it('doesn’t change an order if another device has ended the edit of the order', async () => {
  const [attempt, send] = [start(), vi.fn()];
  Object.assign(TestBed.inject(Cart), { editOrderId: null });
  const order = { orderId: 4, cartId: 9, payments: [] };
  expect(await attempt.payAndSend({ order, total: { shown: 100, now: () => 100 }, send })).toMatchObject({
    is: 'given up',
  });
  expect([send.mock.calls, told]).toEqual([[], []]);
});

it.each<[string, Answer, number]>([
  ['is sent again if it got no response', 'lost', 2],
  ['isn’t sent again if the back end has refused it', 'refused', 1],
])('a request to cancel a payment %s', async (_, answer, times) => {
  await leaveWhileSending();
  releases = [answer];
  await look(120_000);
  expect(asked.filter(each => each === free)).toHaveLength(times);
  expect(localStorage.getItem(PENDING_ORDER)).toBeNull();
});

it('looks for an order that got no response only when the same shopper is logged in', async () => {
  await leaveWhileSending();
  const noted = localStorage.getItem(PENDING_ORDER)!;
  expect(noted).not.toContain('its code');
  for (const [otherUid, otherShop] of [
    [undefined, 1],
    [502, 1],
    [501, 2],
  ] as const) {
    [uid, retailerId] = [otherUid, otherShop];
    expect(await start().settleOrShowPending()).toBe(true);
    await look();
  }
  expect(asked).toEqual([]);
  expect(localStorage.getItem(PENDING_ORDER)).toBe(noted);
  [uid, retailerId, orders] = [501, 1, [7]];
  expect(await start().settleOrShowPending()).toBe(false);
  expect(shown).toEqual([7]);
});
