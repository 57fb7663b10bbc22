import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { Session } from '../account/session';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { OrderEditing } from './edit/order-editing';
import { Orders } from './orders';
import type { Order } from './types';

function start({ isLoggedIn = true, screen = 'app.home', editOrderId = null as number | null } = {}) {
  const done: string[] = [];
  const note = (name: string) => async (value?: unknown) => void done.push(`${name} ${JSON.stringify(value)}`);
  const cart = {
    editOrderId,
    serverCartId: 9,
    setTimeTravel: vi.fn(),
    init: vi.fn(async () => ({})),
    replaceCart: note('goes back to cart'),
    total: {},
    isInStep: true,
  };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request: ({ url }: { url: string }) => note('sends')(url) } },
      { provide: Cart, useValue: cart },
      { provide: Config, useValue: {} },
      { provide: MDesign, useValue: { alert: note('says') } },
      { provide: OrderEditing, useValue: { chooseOrder: note('asks about'), resume: note('resumes') } },
      { provide: StateService, useValue: { includes: (name: string) => screen.startsWith(name) } },
      { provide: Session, useValue: { getUserLoginData: () => (isLoggedIn ? {} : undefined) } },
    ],
  });
  const [events, orders] = [TestBed.inject(Events), TestBed.inject(Orders)];
  orders.watchEditOrderId();
  orders.watchEditOrderId();
  const settle = () => new Promise(resolve => setTimeout(resolve, 20));
  return { events, orders, cart, done, settle };
}

const finished = 'says "Note! It seems you have finished editing your order on a different device/browser."';
const detached = 'sends "/retailers/:rid/users/:uid/orders/4/cancelEdit/9"';

it.each<
  [
    name: string,
    cart: number | null,
    own: number | null,
    isLater: boolean,
    screen: string,
    done: string[],
    left: number | null,
  ]
>([
  ['ended elsewhere', null, 4, true, 'app.cart', [finished], null],
  ['ended elsewhere before the start', null, 4, false, 'app.cart', [], null],
  ['began elsewhere', 4, null, true, 'app.home', ['asks about 4'], null],
  ['is another one elsewhere', 4, 5, true, 'app.home', ['asks about 4'], 5],
  ['was under way at the start', 4, null, false, 'app.home', ['resumes 4'], null],
  ['began elsewhere during the checkout', 4, null, true, 'app.cart.checkout.process', [detached], null],
  ['began elsewhere for another order than the one in the checkout', 4, 5, true, 'app.cart.checkout', [detached], null],
  ['began here', 4, 4, true, 'app.cart', [], 4],
  ['never was', null, null, true, 'app.cart', [], null],
])('follows an edit that %s', async (_name, editOrderId, own, isLater, screen, expected, left) => {
  const { events, orders, done, settle } = start({ screen, editOrderId });
  orders.orderInEdit = own ? { id: own } : null;
  if (isLater) {
    events.emit('cart.update.complete', {});
    await settle();
  }
  events.emit('cart.editOrderId.change', editOrderId);
  // The first answer of the server tells of the edit before it completes.
  events.emit('cart.update.complete', {});
  await settle();
  await vi.waitFor(() => expect(done).toEqual(expected));
  expect(orders.orderInEdit?.id ?? null).toBe(left);
});

it.each<[name: string, how: (started: ReturnType<typeof start>) => unknown, done: string[], left: number | null]>([
  [
    'given up here, though the answer was lost',
    async ({ orders }) => {
      Object.assign(TestBed.inject(Api), { request: () => Promise.reject({ statusCode: 0 }) });
      await expect(orders.cancelEdit()).rejects.toBeDefined();
    },
    ['goes back to cart 8'],
    null,
  ],
  ['ended in another tab', () => localStorage.setItem('zentaroEditEnded', '4'), [], null],
  [
    'begun after the cart was read',
    ({ cart }) => cart.init.mockImplementation(async () => Object.assign(cart, { editOrderId: 4 })),
    [],
    4,
  ],
])('nobody is told of another device when an edit was %s', async (_name, how, expected, left) => {
  localStorage.setItem('zentaroCartBeforeEdit', '8');
  const started = start({ editOrderId: 4 });
  const { events, orders, cart, done, settle } = started;
  events.emit('cart.update.complete', {});
  orders.orderInEdit = { id: 4 };
  await how(started);
  cart.editOrderId = null;
  events.emit('cart.editOrderId.change', null);
  await settle();
  expect([done, orders.orderInEdit?.id ?? null]).toEqual([expected, left]);
  localStorage.clear();
});

it('finds out what the cart says of an edit that isn’t known here, before anything is ordered', async () => {
  const { events, orders, cart, done } = start({ editOrderId: 4 });
  events.emit('cart.update.complete', {});
  // Another device has gone over from one order to another, of which no event tells.
  orders.orderInEdit = { id: 5 };
  expect([await orders.catchUp(), done]).toEqual([true, ['asks about 4']]);
  cart.editOrderId = 5;
  expect(await orders.catchUp()).toBe(false);
});

it('follows nothing for a guest', async () => {
  const { events, done, settle } = start({ isLoggedIn: false, editOrderId: 4 });
  events.emit('cart.editOrderId.change', 4);
  await settle();
  expect(done).toEqual([]);
});

it('ends an edit only when there is one and the server has the cart', async () => {
  const { orders, cart, done } = start();
  await orders.cancelEdit();
  orders.orderInEdit = { id: 4 };
  cart.serverCartId = 0;
  await orders.cancelEdit();
  expect(done).toEqual([]);
  cart.serverCartId = 9;
  await orders.cancelEdit();
  expect(done).toEqual([detached]);
  expect(orders.orderInEdit).toBeNull();
  // The next cart isn't priced for the day of the order.
  expect(cart.setTimeTravel.mock.calls).toEqual([[]]);
});

it.each([
  ['was cancelled though the answer was lost', 4, false],
  ['still stands', 1, true],
])('tells a failed cancellation of an order that %s', async (_name, statusId, isTold) => {
  const { orders, events } = start();
  const [told, cancelled] = [vi.fn(), vi.fn()];
  events.on('qvApi.error', told);
  events.on('orderCanceled', cancelled);
  const request = ({ url }: { url: string }) => (url.endsWith('/_cancel') ? Promise.reject({}) : { statusId });
  const dialog = ({ inputs }: { inputs: { cancel: () => Promise<void> } }) => inputs.cancel();
  Object.assign(TestBed.inject(Api), { request: async (options: { url: string }) => request(options) });
  Object.assign(TestBed.inject(MDesign), { dialog });
  await orders.cancelOrder({ id: 4 } as Order).catch(() => undefined);
  expect([told.mock.calls.length, cancelled.mock.calls.length]).toEqual(isTold ? [1, 0] : [0, 1]);
});
