import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import {
  type Amounts,
  APPLES,
  BREAD,
  BackEnd,
  EGGS,
  MILK,
  RICE,
  openDevice,
  startWithCart,
} from '../../../testing/order-edit';
import { Session } from '../../account/session';
import { HeavyLimits } from '../../cart/heavy-limits';
import { wait } from '../../frame/wait';
import { OrderAttempt } from '../../payments/order-attempt';
import type { Attempt } from '../../payments/pending-orders';
import { CartSwap } from './cart-swap';
import { changeNote } from './edit-note';

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it.each<[name: string, end: (device: ReturnType<typeof openDevice>) => Promise<unknown>, amounts: Amounts]>([
  ['is cancelled', ({ edit }) => edit.endEdit('givenUp'), { [RICE]: 10 }],
  [
    'is saved',
    ({ backEnd, cart }) => {
      const { serverCartId: cartId } = cart;
      backEnd.carts.delete(cartId!);
      const quantities = { [`${MILK}0`]: 2, [`${BREAD}0`]: 1 };
      cart.plusQuantity(cart.lines[`${MILK}0`]);
      return TestBed.inject(CartSwap).finishSavedEdit({ cartId, quantities } as Attempt);
    },
    { [RICE]: 10, [MILK]: 1 },
  ],
  [
    'ends on another device',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.set(cart.serverCartId!, { amounts: { [APPLES]: 1 } });
      void cart.init();
      return vi.waitFor(() => expect(edit.isOn).toBe(false));
    },
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'is cancelled after another tab has deleted the order’s cart',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.delete(cart.serverCartId!);
      return edit.endEdit('givenUp');
    },
    { [RICE]: 10 },
  ],
  [
    'ends because it is too late to change the order',
    ({ backEnd, edit }) => {
      backEnd.failing['cancelEdit'] = [500];
      return edit.endEdit('tooLate');
    },
    { [RICE]: 10 },
  ],
  [
    'ends because the shopper has closed its dialog',
    ({ cart, edit }) => cart.addLine({ product: product(APPLES), quantity: 1 }).then(() => edit.endEdit('closed')),
    { [RICE]: 10 },
  ],
])('brings back the shopper’s own cart when the edit of an order %s', async (_name, end, amounts) => {
  const device = await startWithCart();
  await device.edit.beginEdit(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await end(device);
  await vi.waitFor(async () => expect(await device.settled()).toMatchObject({ amounts }));
  expect(device.edit.isOn).toBe(false);
});

it('brings back the shopper’s own cart if the request to end an order’s edit gets no response', async () => {
  const device = await startWithCart();
  await device.edit.beginEdit(4);
  await device.settled();
  device.backEnd.failing['cancelEdit'] = [-1];
  await device.edit.endEdit('tooLate');
  expect(await device.settled()).toMatchObject({ amounts: { [RICE]: 10 } });
  expect([...device.backEnd.carts.keys()]).toEqual([7]);
});

it('after the edit of an order, the cart is empty if another device has ordered the shopper’s own cart', async () => {
  const device = await startWithCart();
  await device.edit.beginEdit(4);
  await device.settled();
  device.backEnd.carts.delete(7);
  device.findOrder.mockResolvedValue({ orderId: 5, quantities: { [`${RICE}0`]: 10 } });
  await device.edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  expect([...device.backEnd.carts.values()].flatMap(({ amounts }) => Object.keys(amounts))).toEqual([]);
});

it('an order keeps its products during the edit, even if they exceed a limit for heavy packages', async () => {
  const device = await startWithCart();
  TestBed.inject(HeavyLimits).setLimits({
    heavyPackageLimits: [{ productTagId: 30, maxQuantity: 1 }],
    mapOfRetailerProductTagProducts: { 30: [MILK] },
  });
  await device.edit.beginEdit(4);
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
});

it('the shopper continues to edit an order if the back end refuses to end the edit', async () => {
  const device = await startWithCart();
  await device.edit.beginEdit(4);
  device.backEnd.failing['cancelEdit'] = [409];
  await expect(device.edit.endEdit('givenUp')).rejects.toBeDefined();
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  expect(device.edit.order?.id).toBe(4);
});

it.each<[name: string, failing: Record<string, number[]>, amounts: Amounts, editOrderId?: number]>([
  ['the shopper’s own cart comes back (request refused)', { reopen: [409] }, { [RICE]: 10 }],
  ['the shopper’s own cart comes back (no response)', { reopen: [-1] }, { [RICE]: 10 }],
  ['the shopper’s own cart comes back (order not loaded)', { 'users/:uid/orders/4': [0, 500] }, { [RICE]: 10 }],
  // The back end has begun the edit, although its response was lost.
  [
    'the order stays in the cart if the edit can’t be cancelled',
    { reopen: [-1], cancelEdit: [500] },
    { [MILK]: 2, [BREAD]: 1 },
    4,
  ],
])('after a failed attempt to begin the edit of an order, %s', async (_name, failing, amounts, editOrderId) => {
  const device = await startWithCart();
  Object.assign(device.backEnd.failing, failing);
  await expect(device.edit.askAndBeginEdit(device.backEnd.order)).rejects.toBeDefined();
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] }));
  expect(device.edit.order?.id).toBe(editOrderId);
});

it('if the login expires during an edit, products added as a guest are in the cart after the next login', async () => {
  const first = await startWithCart();
  const { backEnd } = first;
  await first.edit.beginEdit(4);
  await first.settled();
  for (const id of backEnd.carts.keys()) backEnd.failing[`carts/${id}`] = [403];
  TestBed.resetTestingModule();
  const device = openDevice(backEnd);
  const { cart, getLocals } = device;
  const session = TestBed.inject(Session);
  const { getUserLoginData } = session;
  session.getUserLoginData = () => undefined;
  getLocals.mockResolvedValue({ loyaltyClubIds: null, userId: null, languageId: 2 });
  await device.inStep();
  await device.settled();
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  await device.settled();
  session.getUserLoginData = getUserLoginData;
  getLocals.mockResolvedValue({ loyaltyClubIds: null, userId: 3, languageId: 2 });
  device.events.emit('login');
  expect(await device.settled()).toMatchObject({ amounts: { [APPLES]: 1 } });
  expect(await device.settled()).toMatchObject({ amounts: { [APPLES]: 1 } });
});

it.each<[name: string, note: object, carts: [number, Amounts][], amounts: Amounts]>([
  [
    'keeps its products if the shopper had no other cart before',
    { isEndedHere: true },
    [[8, { [MILK]: 2 }]],
    { [MILK]: 2 },
  ],
  [
    'keeps its products if the shopper’s own cart no longer exists',
    { ownCartId: 7 },
    [[8, { [RICE]: 9 }]],
    { [RICE]: 9 },
  ],
  [
    'also gets the products of the shopper’s own cart',
    { ownCartId: 7 },
    [
      [7, { [RICE]: 10 }],
      [8, { [RICE]: 1, [APPLES]: 3 }],
    ],
    { [RICE]: 11, [APPLES]: 3 },
  ],
])('when the app opens after the edit of an order, the cart %s', async (_name, note, carts, amounts) => {
  const backEnd = new BackEnd();
  for (const [id, held] of carts) backEnd.carts.set(id, { amounts: held });
  localStorage.setItem('serverCartId', '8');
  localStorage.setItem('zentaroOrderEdit', JSON.stringify({ orderId: 4, ...note }));
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, said: [] }));
  expect(backEnd.carts.size).toBe(1);
});

it.each<[how: string, begin: (device: ReturnType<typeof openDevice>) => Promise<void>]>([
  ['the edit began without a dialog', ({ edit }) => edit.beginEdit(4)],
  ['the edit began with a dialog', ({ backEnd, edit }) => edit.askAndBeginEdit(backEnd.order)],
])(
  'after the edit of an order, the cart has what another device has added to it meanwhile (%s)',
  async (_how, begin) => {
    const device = await startWithCart({ amounts: {} });
    await begin(device);
    device.backEnd.carts.get(7)!.amounts[EGGS] = 1;
    await device.settled();
    await device.edit.endEdit('givenUp');
    expect(await device.settled()).toEqual({ amounts: { [EGGS]: 1 }, said: [] });
  },
);

it('after an edit, the cart lacks the products that the shopper agreed to remove when the edit began', async () => {
  const device = await startWithCart();
  const { carts, order } = device.backEnd;
  await device.edit.askAndBeginEdit(order);
  await vi.waitFor(() => expect(carts.get(7)!.amounts).toEqual({}));
  carts.get(7)!.amounts[EGGS] = 1;
  await device.settled();
  await device.edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 1 }, said: [] });
});

it.each<[how: string, answers: number[]]>([
  ['the edit of an order is being cancelled', []],
  ['a request to cancel the edit of an order gets no response', [-1]],
])('keeps products that the shopper adds while %s', async (_how, answers) => {
  const device = await startWithCart({ amounts: { [RICE]: 10, [APPLES]: 1 } });
  await device.edit.beginEdit(4);
  await device.settled();
  const { backEnd } = device;
  const { respond } = backEnd;
  backEnd.failing['cancelEdit'] = answers;
  backEnd.respond = async request => {
    if (request.url.includes('cancelEdit')) await device.cart.addLine({ product: product(APPLES), quantity: 2 });
    return respond.call(backEnd, request);
  };
  await device.edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 3 }, said: [] });
});

it('a product that the shopper adds while an order opens for editing is still there after the edit', async () => {
  const device = await startWithCart();
  const { backEnd, cart, edit } = device;
  const { respond } = backEnd;
  backEnd.respond = async request => {
    if (request.url.endsWith('orders/4')) await cart.addLine({ product: product(APPLES), quantity: 1 });
    return respond.call(backEnd, request);
  };
  await edit.beginEdit(4);
  const amounts = { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 };
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  await cart.addLine({ product: product(EGGS), quantity: 1 });
  await edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('if the page reloads while an order opens for editing, the cart still gets the order’s products', async () => {
  const first = await startWithCart({ amounts: {} });
  first.backEnd.failing['reopen'] = [-2];
  void first.edit.beginEdit(4);
  const { backEnd } = first;
  await vi.waitFor(() => expect([...backEnd.carts.values()].at(-1)!.editOrderId).toBe(4));
  TestBed.resetTestingModule();
  const device = openDevice(backEnd);
  await vi.waitFor(async () =>
    expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] }),
  );
});

it('if the shopper removes all products from an order being edited, it is still empty after a reload', async () => {
  const first = await startWithCart();
  await first.edit.beginEdit(4);
  await first.cart.clear();
  TestBed.resetTestingModule();
  const device = openDevice(first.backEnd);
  await vi.waitFor(() => expect(device.edit.order).toBeTruthy());
  expect(await device.settled()).toEqual({ amounts: {}, editOrderId: 4, said: [] });
});

it.each([
  ['is already being packed', ({ order }: BackEnd) => (order.statusId = 6), ['Your order can no longer be changed']],
  ['no longer exists', ({ failing }: BackEnd) => (failing['users/:uid/orders/4'] = [404]), []],
])('a reload ends the edit of an order that %s', async (_name, change, said) => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  localStorage.setItem('serverCartId', '7');
  change(backEnd);
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts: {}, said }));
  expect(device.edit.isOn).toBe(false);
});

it.each([
  ['counts if the shopper’s own cart is already shown', { ownCartId: 7 }, undefined, false],
  ['is ignored if another cart replaces the one shown', { ownCartId: 8 }, undefined, true],
  ['is ignored if an order turns out to be edited in the cart', { orderId: 4 }, 4, true],
])('right after a reload, a tap on “Checkout” %s', async (_, note, editOrderId, isIgnored) => {
  changeNote(note);
  localStorage.setItem('serverCartId', '7');
  const backEnd = new BackEnd();
  for (const id of [7, 8]) backEnd.carts.set(id, { amounts: { [RICE]: 10 }, editOrderId });
  const { edit, events } = openDevice(backEnd);
  await events.next('cart.update.complete');
  expect(await edit.catchUpWithCart()).toBe(isIgnored);
});

it('a tap on “Checkout” is ignored if the shopper’s own cart is just about to replace the one shown', async () => {
  changeNote({ ownCartId: 8 });
  localStorage.setItem('serverCartId', '7');
  const backEnd = new BackEnd();
  for (const id of [7, 8]) backEnd.carts.set(id, { amounts: { [RICE]: 10 } });
  const { cart, edit, requests } = openDevice(backEnd, async request => {
    if (request.url.endsWith('/8')) await wait(200);
    return backEnd.respond(request);
  });
  await vi.waitFor(() => expect(requests.at(-1)!.url).toMatch(/8$/));
  expect([await edit.catchUpWithCart(), cart.serverCartId]).toEqual([true, 8]);
});

it('the cart keeps its products if another tab ends the edit of an order while this tab loads', async () => {
  changeNote({ orderId: 4, ownCartId: 7 });
  const starting = startWithCart();
  changeNote({ ownCartId: undefined });
  dispatchEvent(new StorageEvent('storage'));
  expect(await (await starting).settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});

it('the shopper can’t edit an order until the app knows whether their last order was placed', async () => {
  const device = await startWithCart();
  Object.assign(TestBed.inject(OrderAttempt), { settleOrShowPending: async () => false });
  await expect(device.edit.beginEdit(4)).rejects.toBeUndefined();
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});
