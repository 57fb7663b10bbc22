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
import type { OrderStatus } from '../orders/enums';
import { Orders } from '../orders/orders';
import { AttemptOutcome } from './attempt-outcome';
import { OrderAttempt, type Purchase } from './order-attempt';
import { PaymentPages } from './payment-pages';
import { SHOW_FOUND } from './show-found';
import { TotalCheck } from './total-check';
import type { OrderPayment } from './types';

type Answer = number | 'none' | 'lost' | 'refused';

/** What the back end answers to the questions for the order, one after another, and to releases of its payment. */
let orders: Answer[];
let releases: Answer[];
let asked: string[];
let shown: unknown[];
let told: string[];
let uid: number | undefined;
let retailerId: number;
/** The shopper's latest orders, or that they can't be had. */
let latest: { id: number; cartId?: number; statusId?: number }[] | 'lost';
/** Of the order whose change by the store the shopper has approved. */
let statusId: number;

/** The app as it starts: what it remembers is on the device. */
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
  const getLatest = async () => {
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
      { provide: Orders, useValue: { getLatest, getOrderStatus, getOrderDetails: async () => ({}) } },
      { provide: PaymentPages, useValue: {} },
      { provide: Session, useValue: { getUserLoginData: () => uid && { uid } } },
      { provide: SHOW_FOUND, useValue: async ({ foundId }: { foundId: number }) => void shown.push(foundId) },
      { provide: TotalCheck, useValue: { findProblem: async () => undefined } },
      { provide: User, useValue: { settings: {}, refresh: vi.fn(async () => undefined) } },
    ],
  });
  return TestBed.inject(OrderAttempt);
}

/** The page is closed while an order is on its way. */
async function leaveWhileSending(order: Partial<Purchase<never>['order']> = {}): Promise<void> {
  // Its token only names the card.
  const gift: OrderPayment = { methodId: 34, token: 'gift' };
  const payments: OrderPayment[] = [gift, { methodId: 2, isMain: true, token: 'held', cvv: 'its code' }];
  const send = () => new Promise<never>(() => undefined);
  void start().run({ order: { cartId: 9, payments, ...order }, total: { shown: 100, now: () => 100 }, send });
  await vi.advanceTimersByTimeAsync(0);
  asked = [];
}

/** Looks for it with a page that has just been opened. */
async function look(ms = 60_000): Promise<void> {
  start();
  void TestBed.inject(AttemptOutcome).look();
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
  ['arrived, though its answer was lost', [7], [7], 0, []],
  ['came while it was being looked for', ['none', 'lost', 7], [7], 0, []],
  ['was lost on its way', [], [], 1, [free]],
  ['may have arrived, as far as anybody knows', Array(20).fill('lost'), [], 0, []],
])('an order that %s', async (_, answers, found, alerts, released) => {
  await leaveWhileSending();
  orders = answers;
  await look();
  expect([shown, told.length]).toEqual([found, alerts]);
  expect(asked.filter(each => each.startsWith('release'))).toEqual(released);
  expect(!!localStorage.getItem(PENDING_ORDER)).toBe(answers.length > 3);
});

it.each<[string, typeof latest, number[], boolean]>([
  ['is among the latest orders', [{ id: 8 }, { id: 7, cartId: 9 }], [7], false],
  ['isn’t there', [{ id: 8, cartId: 10 }], [], false],
  ['can’t be looked for there now', 'lost', [], true],
])('an order for which the back end refuses to look %s', async (_, among, found, isOpen) => {
  await leaveWhileSending();
  [orders, latest] = [Array(20).fill('refused'), among];
  await look();
  expect(shown).toEqual(found);
  // Nobody is kept from ordering for good.
  expect(!!localStorage.getItem(PENDING_ORDER)).toBe(isOpen);
});

it.each<[string, number, number[], string[], OrderStatus?]>([
  ['has arrived', 118, [4], []],
  ['hasn’t', 117, [], [free]],
  ['hasn’t, though that was approved before', 118, [], [free], 118],
  ['came too late for a cancelled order', 4, [], [free]],
  ['concerns an order that isn’t there any more', 0, [], [free]],
])('what the shopper approved of an order %s', async (_, status, found, requests, before = 117) => {
  await leaveWhileSending({ orderId: 4, statusId: before, cartId: undefined });
  statusId = status;
  await look();
  expect([shown, asked]).toEqual([found, requests]);
});

it.each<[string, number, number, OrderStatus?]>([
  ['isn’t paid again when another device has done so', 118, 0],
  ['is paid while it waits for that', 117, 1],
  ['is paid where only that is left', 118, 1, 118],
  ['is paid though nobody can say how it stands', 0, 1],
])('what the shopper approved of an order %s', async (_, status, times, before = 117) => {
  statusId = status;
  const send = vi.fn(async () => ({ id: 4 }));
  const purchase = {
    order: { orderId: 4, statusId: before, payments: [] },
    total: { shown: 100, now: () => 100 },
    send,
  };
  expect(await start().run(purchase)).toMatchObject({ is: 'placed', id: 4 });
  expect(send).toHaveBeenCalledTimes(times);
});

it.each<[string, Answer[], string, string[]]>([
  ['has come through', [4], 'placed', []],
  ['hasn’t', ['none'], 'refused', [free]],
  ['has come through, as it says only later', ['lost', 4], 'unknown', []],
])('a change at which the back end failed, and that %s', async (_, answers, is, released) => {
  const payments: OrderPayment[] = [{ methodId: 2, isMain: true, token: 'held' }];
  const send = () => Promise.reject({ statusCode: 500, response: { error: 'No' } });
  orders = [...answers];
  const order = { orderId: 4, cartId: 9, payments };
  expect(await start().run({ order, total: { shown: 100, now: () => 100 }, send })).toMatchObject({ is });
  await vi.advanceTimersByTimeAsync(60_000);
  expect(asked).toEqual([...answers.map(() => 'order of 9?'), ...released]);
});

it('a card that was refused may have been deleted elsewhere: the shopper’s are read again, whatever the refusal says', async () => {
  const send = () => Promise.reject({ statusCode: 400, response: { error: 'Unknown card' } });
  const order = { orderId: 4, cartId: 9, payments: [] };
  await start().run({ order, total: { shown: 100, now: () => 100 }, send });
  expect(TestBed.inject(User).refresh).toHaveBeenCalledOnce();
});

it('a change isn’t sent once another device has ended the edit, though the cart costs the same', async () => {
  const [attempt, send] = [start(), vi.fn()];
  Object.assign(TestBed.inject(Cart), { editOrderId: null });
  const order = { orderId: 4, cartId: 9, payments: [] };
  expect(await attempt.run({ order, total: { shown: 100, now: () => 100 }, send })).toMatchObject({ is: 'given up' });
  expect([send.mock.calls, told]).toEqual([[], []]);
});

it.each<[Answer, number]>([
  ['lost', 2],
  ['refused', 1],
])('a payment whose release is %s is released at some time', async (answer, times) => {
  await leaveWhileSending();
  releases = [answer];
  await look(120_000);
  expect(asked.filter(each => each === free)).toHaveLength(times);
  expect(localStorage.getItem(PENDING_ORDER)).toBeNull();
});

it('waits for its own shopper in its own shop, and another’s orders don’t touch it', async () => {
  await leaveWhileSending();
  const noted = localStorage.getItem(PENDING_ORDER)!;
  expect(noted).not.toContain('its code');
  for (const [otherUid, otherShop] of [
    [undefined, 1],
    [502, 1],
    [501, 2],
  ] as const) {
    [uid, retailerId] = [otherUid, otherShop];
    expect(await start().isFree()).toBe(true);
    await look();
  }
  expect(asked).toEqual([]);
  expect(localStorage.getItem(PENDING_ORDER)).toBe(noted);
  [uid, retailerId, orders] = [501, 1, [7]];
  expect(await start().isFree()).toBe(false);
  expect(shown).toEqual([7]);
});
