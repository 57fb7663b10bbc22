import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import { ChosenArea } from '../areas/chosen-area';
import { Cart } from '../cart/cart';
import type { OrderRequest } from '../checkout/submission/types';
import { Api } from '../frame/api/api';
import type { HttpOptions } from '../frame/api/http';
import { Config } from '../frame/config/config';
import { PENDING_ORDER } from '../frame/reload';
import { OrderAttempt, OutcomeUnknown } from './order-attempt';
import { Orders } from '../orders/orders';

type Answer = number | 'none' | 'lost' | 'refused';
const request = {
  cartId: 9,
  areaId: 101,
  deliveryTimeId: 5,
  payments: [
    // Its token only names the card.
    { methodId: 34, token: 'gift' },
    { methodId: 2, isMain: true, token: 'held', cvv: '123' },
  ],
} as unknown as OrderRequest;

/** What the back end answers to the questions for the order, one after another, and to releases of its payment. */
let orders: Answer[];
let releases: Answer[];
let asked: string[];
let uid: number | undefined;
let retailerId: number;
/** The shopper's latest orders, or that they can't be had. */
let latest: { id: number; cartId?: number; statusId?: number }[] | 'lost';
/** Of the order whose change by the store the shopper has approved. */
let statusId = 117;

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
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: api } },
      { provide: Cart, useValue: { lines: { 70: { quantity: 2 } } } },
      { provide: ChosenArea, useValue: { branch: { id: 1 } } },
      { provide: Config, useValue: { retailerId } },
      { provide: Orders, useValue: { getLatest, getOrderStatus } },
      { provide: Session, useValue: { getUserLoginData: () => uid && { uid } } },
    ],
  });
  return TestBed.inject(OrderAttempt);
}

/** Finds out, however long the app waits for an order that may still come. */
async function find(attempt: OrderAttempt) {
  const found = attempt.find().catch(failure => (failure instanceof OutcomeUnknown ? 'unknown' : failure));
  await vi.advanceTimersByTimeAsync(10_000);
  return found;
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  [orders, releases, asked, uid, retailerId, latest] = [[], [], [], 501, 1, []];
});
afterEach(() => vi.useRealTimers());

const free = 'release held';
const question = 'order of 9?';

it.each<[string, Answer[], number | undefined | 'unknown', string[]]>([
  ['the answer was lost after the order was placed', [7], 7, [question]],
  ['the request was lost on its way', ['none', 'none'], undefined, [question, question, free]],
  ['the order came while it was being looked for', ['none', 7], 7, [question, question]],
  ['nobody can say', ['lost'], 'unknown', [question]],
  ['nobody can say any more', ['none', 'lost'], 'unknown', [question, question]],
])('%s', async (_, answers, expected, requests) => {
  start().note(request, 100, true);
  orders = answers;
  const attempt = start();
  expect(await find(attempt)).toBe(expected);
  expect(asked).toEqual(requests);
  expect(!!attempt.open).toBe(expected === 'unknown');
  expect(!!localStorage.getItem(PENDING_ORDER)).toBe(expected === 'unknown');
});

it.each<[string, typeof latest, number | undefined | 'unknown']>([
  ['is among the latest orders', [{ id: 8 }, { id: 7, cartId: 9 }], 7],
  ['isn’t there', [{ id: 8, cartId: 10 }], undefined],
  ['can’t be looked for there now', 'lost', 'unknown'],
])('an order for which the back end refuses to look %s', async (_, found, expected) => {
  start().note(request, 100, true);
  [orders, latest] = [['refused', 'refused'], found];
  const attempt = start();
  expect(await find(attempt)).toBe(expected);
  // Nobody is kept from ordering for good.
  expect(!!attempt.open).toBe(expected === 'unknown');
});

it('a payment that was made for an order that never left isn’t what the order of that cart stands on', async () => {
  start().note(request, 100);
  orders = [7];
  expect(await find(start())).toBe(7);
  expect(asked).toEqual([question, free]);
});

it.each([
  ['has arrived', 118, 4, []],
  ['hasn’t', 117, undefined, [free]],
  ['came too late for a cancelled order', 4, undefined, [free]],
  ['concerns an order that isn’t there any more', 0, undefined, [free]],
])('what the shopper approved of an order %s', async (_, status, expected, requests) => {
  statusId = status;
  start().note({ orderId: 4, payments: request.payments }, 100, true);
  expect(await find(start())).toBe(expected);
  expect(asked).toEqual(requests);
});

it.each<[Answer, number]>([
  ['lost', 2],
  ['refused', 1],
])('a payment whose release is %s is released at some time', async (answer, times) => {
  const attempt = start();
  attempt.note(request, 100, true);
  releases = [answer];
  attempt.failed();
  await vi.advanceTimersByTimeAsync(0);
  await start().release();
  await start().release();
  expect(asked).toEqual(Array(times).fill(free));
  expect(localStorage.getItem(PENDING_ORDER)).toBeNull();
});

it('waits for its own shopper in its own shop, and another’s orders don’t touch it', async () => {
  start().note(request, 100, true);
  for (const other of [undefined, 502]) {
    uid = other;
    const attempt = start();
    expect(attempt.open).toBeUndefined();
    expect(await find(attempt)).toBeUndefined();
    attempt.note({ ...request, cartId: 10 }, 50, true);
    // Nobody orders anything without a login.
    expect(!!attempt.open).toBe(!!other);
    attempt.succeeded();
  }
  [uid, retailerId] = [501, 2];
  expect(start().open).toBeUndefined();
  expect(asked).toEqual([]);
  retailerId = 1;
  expect(start().open).toMatchObject({ cartId: 9, total: 100, quantities: { 70: 2 } });
  expect(localStorage.getItem(PENDING_ORDER)).not.toContain('123');
});

it('another tab sees what is open, and that it is settled', async () => {
  const [first, second] = [start(), start()];
  first.note(request, 100, true);
  expect(second.open).toMatchObject({ cartId: 9 });
  orders = [7];
  await find(second);
  expect(first.open).toBeUndefined();
});
