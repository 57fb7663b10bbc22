import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import { type Amounts, APPLES, BREAD, BackEnd, EGGS, MILK, RICE, openDevice, start } from '../../../testing/order-edit';
import { Session } from '../../account/session';
import { OrderAttempt } from '../../payments/order-attempt';
import type { Attempt } from '../../payments/pending-orders';
import { CartSwap } from './cart-swap';
import { changeNote } from './edit-note';

/**
 * Simulates that another device edits the order in the shared cart, and has replaced the cart's products with the
 * order's.
 */
const editElsewhere = ({ backEnd }: { backEnd: BackEnd }) =>
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it.each<[name: string, screen: string, answer: boolean | undefined, amounts: Amounts, editOrderId?: number]>([
  ['goes into the shopper’s own cart if they decline to join', 'app.home', false, { [RICE]: 10, [APPLES]: 1 }],
  [
    'goes into the shopper’s own cart without a question in the checkout',
    'app.cart.checkout',
    undefined,
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'goes into the shopper’s own cart if they decline to join the second time',
    'app.home',
    false,
    { [RICE]: 10, [APPLES]: 1 },
  ],
  ['goes into the order if the shopper agrees to join', 'app.home', true, { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 }, 4],
])('a product added while another device edits an order %s', async (name, screen, answer, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.state, { includes: (name: string) => screen.startsWith(name), is: () => false });
  if (name.endsWith('second time')) device.answers.push('closed');
  device.answers.push(answer);
  editElsewhere(device);
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] });
  expect(device.edit.order?.id).toBe(editOrderId);
});

it('declining to join another device’s edit keeps what another tab has added to the cart', async () => {
  const device = await start();
  device.answers.push(false);
  device.backEnd.carts.set(7, { amounts: { [MILK]: 3, [BREAD]: 1, [EGGS]: 2 }, editOrderId: 4 });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1, [EGGS]: 2 }, said: [] });
});

it('declining to join another device’s edit removes the order’s products, even if they arrive during the question', async () => {
  const device = await start();
  const { answers, backEnd, cart } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const isAnswered = vi.waitFor(() => expect(backEnd.carts.get(7)!.amounts).toHaveProperty([APPLES]));
  answers.push(isAnswered.then(() => (editElsewhere(device), false)));
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('beginning to edit an order that another device is editing keeps the changes of that device', async () => {
  const device = await start();
  const amounts = { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 };
  device.backEnd.carts.set(7, { amounts, editOrderId: 4 });
  await device.edit.offer(device.backEnd.order);
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  expect(device.edit.order?.id).toBe(4);
});

it('beginning to edit an order removes the products of a different order that another device begins to edit', async () => {
  const device = await start();
  const { backEnd, edit } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const { answer } = backEnd;
  let isRead = false;
  // The other device adds its order's products only after this device has read the cart.
  backEnd.answer = async request => {
    const answered = await answer.call(backEnd, request);
    if (!isRead && !request.url.includes('/orders')) editElsewhere(device);
    isRead = true;
    return answered;
  };
  await edit.offer(backEnd.other);
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 6 }, editOrderId: 5, said: [] });
  await edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
});

it('a device without a cart begins a new one, and leaves the cart in which another device edits an order alone', async () => {
  const device = await start();
  const { backEnd, cart } = device;
  // The shopper's own cart has just been ordered.
  backEnd.carts.delete(7);
  backEnd.carts.set(8, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  void cart.clear(true);
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [APPLES]: 1 }, said: [] });
  expect(backEnd.carts.get(8)).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
});

it.each<[name: string, end: (device: ReturnType<typeof openDevice>) => Promise<unknown>, amounts: Amounts]>([
  ['is given up', ({ edit }) => edit.end('givenUp'), { [RICE]: 10 }],
  [
    'is saved, with what was added after the order was sent',
    ({ backEnd, cart }) => {
      const { serverCartId: cartId } = cart;
      backEnd.carts.delete(cartId!);
      const quantities = { [`${MILK}0`]: 2, [`${BREAD}0`]: 1 };
      cart.plusQuantity(cart.lines[`${MILK}0`]);
      return TestBed.inject(CartSwap).save({ cartId, quantities } as Attempt);
    },
    { [RICE]: 10, [MILK]: 1 },
  ],
  [
    'ends on another device, with what that device has added to the cart since',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.set(cart.serverCartId!, { amounts: { [APPLES]: 1 } });
      void cart.init();
      return vi.waitFor(() => expect(edit.isOn).toBe(false));
    },
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'is given up after another tab has deleted its cart',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.delete(cart.serverCartId!);
      return edit.end('givenUp');
    },
    { [RICE]: 10 },
  ],
  [
    'ends because it is too late, even if the back end can’t be notified',
    ({ backEnd, edit }) => {
      backEnd.failing['cancelEdit'] = [500];
      return edit.end('tooLate');
    },
    { [RICE]: 10 },
  ],
  [
    'ends with its dialog, without what was added in the dialog',
    ({ cart, edit }) => cart.addLine({ product: product(APPLES), quantity: 1 }).then(() => edit.end('closed')),
    { [RICE]: 10 },
  ],
])('brings back the shopper’s own cart when an edit %s', async (_name, end, amounts) => {
  const device = await start();
  await device.edit.open(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await end(device);
  await vi.waitFor(async () => expect(await device.settled()).toMatchObject({ amounts }));
  expect(device.edit.isOn).toBe(false);
});

it('brings back the shopper’s own cart if the request to end an edit gets no response', async () => {
  const device = await start();
  await device.edit.open(4);
  await device.settled();
  device.backEnd.failing['cancelEdit'] = [-1];
  await device.edit.end('tooLate');
  expect(await device.settled()).toMatchObject({ amounts: { [RICE]: 10 } });
  expect([...device.backEnd.carts.keys()]).toEqual([7]);
});

it('the cart is empty after an edit if another device has ordered the shopper’s own cart meanwhile', async () => {
  const device = await start();
  await device.edit.open(4);
  await device.settled();
  device.backEnd.carts.delete(7);
  device.findOrder.mockResolvedValue({ orderId: 5, quantities: { [`${RICE}0`]: 10 } });
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  expect([...device.backEnd.carts.values()].flatMap(({ amounts }) => Object.keys(amounts))).toEqual([]);
});

it('an edit goes on if the back end refuses to end it', async () => {
  const device = await start();
  await device.edit.open(4);
  device.backEnd.failing['cancelEdit'] = [409];
  await expect(device.edit.end('givenUp')).rejects.toBeDefined();
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  expect(device.edit.order?.id).toBe(4);
});

it.each<[name: string, failing: Record<string, number[]>, amounts: Amounts, editOrderId?: number]>([
  ['is refused, the shopper’s own cart comes back', { reopen: [409] }, { [RICE]: 10 }],
  ['gets no response, the shopper’s own cart comes back', { reopen: [-1] }, { [RICE]: 10 }],
  [
    'succeeds, but the order can’t be loaded, the shopper’s own cart comes back',
    { 'users/:uid/orders/4': [0, 500] },
    { [RICE]: 10 },
  ],
  // The back end has begun the edit, although its response was lost.
  [
    'gets no response and can’t be cancelled, the edit goes on',
    { reopen: [-1], cancelEdit: [500] },
    { [MILK]: 2, [BREAD]: 1 },
    4,
  ],
])('if the request to edit an order %s', async (_name, failing, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.backEnd.failing, failing);
  await expect(device.edit.offer(device.backEnd.order)).rejects.toBeDefined();
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] }));
  expect(device.edit.order?.id).toBe(editOrderId);
});

it.each<[name: string, left: Amounts]>([
  ['nothing', {}],
  ['a product that the order didn’t have', { [APPLES]: 1 }],
  ['the products of the order in the same quantities', { [MILK]: 2, [BREAD]: 1 }],
])('keeps what another device has put into the cart after it ended the edit: %s', async (_name, left) => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: left });
  void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  const said = [expect.stringContaining('finished editing your order on a different device')];
  expect(await device.settled()).toEqual({ amounts: left, said });
});

it('products that are added while another device ends the edit stay in the cart', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: {} });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  device.cart.plusQuantity(device.cart.lines[`${MILK}0`]);
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1, [MILK]: 1 }));
});

it('giving up an edit that another device has just ended keeps the products for the next order', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  const isHeard = device.events.next('cart.editOrderId.change');
  // This device reacts to the end of the edit only once no more cart requests are in progress.
  for (let times = 0; times < 2; times++) void device.cart.init();
  await isHeard;
  await device.edit.end('givenUp');
  expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 });
});

it.each([
  ['without other requests', 0],
  ['with other requests in progress', 2],
])('a product that is reduced while another device ends the edit leaves the cart, %s', async (_name, requests) => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  device.cart.minusQuantity(device.cart.lines[`${MILK}0`]);
  for (let times = 0; times < requests; times++) void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 }));
});

it.each([
  ['gets no response', -2],
  ['fails', 500],
])('declining another device’s edit still holds after a reload if the request to end it %s', async (_name, status) => {
  const first = await start();
  const { backEnd } = first;
  first.answers.push(false);
  backEnd.failing['cancelEdit'] = [status];
  editElsewhere(first);
  void first.cart.addLine({ product: product(APPLES), quantity: 1 });
  await vi.waitFor(() => expect(backEnd.failing['cancelEdit']).toEqual([]));
  TestBed.resetTestingModule();
  const device = openDevice(backEnd);
  await vi.waitFor(async () =>
    expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] }),
  );
  expect(device.edit.isOn).toBe(false);
});

it('editing an order after declining another device’s edit of it shows the order’s products, not the shopper’s own', async () => {
  const device = await start();
  const { backEnd, cart, edit } = device;
  device.answers.push(false);
  backEnd.failing['cancelEdit'] = [500];
  editElsewhere(device);
  cart.addLine({ product: product(APPLES), quantity: 1 }).catch(() => undefined);
  await vi.waitFor(() => expect(backEnd.failing['cancelEdit']).toEqual([]));
  await edit.open(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('what a guest adds after the login has expired during an edit stays in the cart after the next login', async () => {
  const first = await start();
  const { backEnd } = first;
  await first.edit.open(4);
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

it('beginning to edit an order that another device is editing fails at once if the order can’t be loaded', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 } });
  device.backEnd.failing['users/:uid/orders/4'] = [500];
  editElsewhere(device);
  await expect(device.edit.open(4)).rejects.toEqual({ statusCode: 500 });
});

it.each<[name: string, note: object, carts: [number, Amounts][], amounts: Amounts]>([
  ['gave up an edit', { isEndedHere: true }, [[8, { [MILK]: 2 }]], { [MILK]: 2 }],
  ['began an edit, even if that cart was merged since', { ownCartId: 7 }, [[8, { [RICE]: 9 }]], { [RICE]: 9 }],
  [
    'began an edit, and adds it to the shopper’s own cart',
    { ownCartId: 7 },
    [
      [7, { [RICE]: 10 }],
      [8, { [RICE]: 1, [APPLES]: 3 }],
    ],
    { [RICE]: 11, [APPLES]: 3 },
  ],
])('after a start, keeps what was added to the cart since this device %s', async (_name, note, carts, amounts) => {
  const backEnd = new BackEnd();
  for (const [id, held] of carts) backEnd.carts.set(id, { amounts: held });
  localStorage.setItem('serverCartId', '8');
  localStorage.setItem('zentaroOrderEdit', JSON.stringify({ orderId: 4, ...note }));
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, said: [] }));
  expect(backEnd.carts.size).toBe(1);
});

it.each<[how: string, begin: (device: ReturnType<typeof openDevice>) => Promise<void>]>([
  ['without a question', ({ edit }) => edit.open(4)],
  ['with a question', ({ backEnd, edit }) => edit.offer(backEnd.order)],
])('after an edit that began %s, the shopper’s own cart has what another device has added', async (_how, begin) => {
  const device = await start({ amounts: {} });
  await begin(device);
  device.backEnd.carts.get(7)!.amounts[EGGS] = 1;
  await device.settled();
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 1 }, said: [] });
});

it('what the shopper has agreed to lose for an edit doesn’t come back, but what another device has added does', async () => {
  const device = await start();
  const { carts, order } = device.backEnd;
  await device.edit.offer(order);
  await vi.waitFor(() => expect(carts.get(7)!.amounts).toEqual({}));
  carts.get(7)!.amounts[EGGS] = 1;
  await device.settled();
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 1 }, said: [] });
});

it.each<[how: string, answers: number[]]>([
  ['gets a response', []],
  ['gets no response', [-1]],
])('what is added during the request to end an edit stays for the next order, if it %s', async (_how, answers) => {
  const device = await start({ amounts: { [RICE]: 10, [APPLES]: 1 } });
  await device.edit.open(4);
  await device.settled();
  const { backEnd } = device;
  const { answer } = backEnd;
  backEnd.failing['cancelEdit'] = answers;
  backEnd.answer = async request => {
    if (request.url.includes('cancelEdit')) await device.cart.addLine({ product: product(APPLES), quantity: 2 });
    return answer.call(backEnd, request);
  };
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 3 }, said: [] });
});

it('what is added while an edit begins stays in the cart when the edit is given up', async () => {
  const device = await start();
  const { backEnd, cart, edit } = device;
  const { answer } = backEnd;
  backEnd.answer = async request => {
    if (request.url.endsWith('orders/4')) await cart.addLine({ product: product(APPLES), quantity: 1 });
    return answer.call(backEnd, request);
  };
  await edit.open(4);
  const amounts = { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 };
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  await cart.addLine({ product: product(EGGS), quantity: 1 });
  await edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('a reload while an edit begins still puts the order’s products into the cart', async () => {
  const first = await start({ amounts: {} });
  first.backEnd.failing['reopen'] = [-2];
  void first.edit.open(4);
  const { backEnd } = first;
  await vi.waitFor(() => expect([...backEnd.carts.values()].at(-1)!.editOrderId).toBe(4));
  TestBed.resetTestingModule();
  const device = openDevice(backEnd);
  await vi.waitFor(async () =>
    expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] }),
  );
});

it('the order being edited stays empty after a reload if the shopper has removed all its products', async () => {
  const first = await start();
  await first.edit.open(4);
  await first.cart.clear();
  TestBed.resetTestingModule();
  const device = openDevice(first.backEnd);
  await vi.waitFor(() => expect(device.edit.order).toBeTruthy());
  expect(await device.settled()).toEqual({ amounts: {}, editOrderId: 4, said: [] });
});

it.each([
  ['is already being collected', ({ order }: BackEnd) => (order.statusId = 6), ['Your order can no longer be changed']],
  ['no longer exists', ({ failing }: BackEnd) => (failing['users/:uid/orders/4'] = [404]), []],
])('a reload during an edit empties the cart if the order %s', async (_name, change, said) => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  localStorage.setItem('serverCartId', '7');
  change(backEnd);
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts: {}, said }));
  expect(device.edit.isOn).toBe(false);
});

it('the shopper’s own cart stays complete if another tab ends an edit while this tab starts', async () => {
  changeNote({ orderId: 4, ownCartId: 7 });
  const starting = start();
  changeNote({ ownCartId: undefined });
  dispatchEvent(new StorageEvent('storage'));
  expect(await (await starting).settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});

it('an edit can’t begin, and the cart stays as it is, while it is unknown whether the cart was ordered', async () => {
  const device = await start();
  Object.assign(TestBed.inject(OrderAttempt), { isFree: async () => false });
  await expect(device.edit.open(4)).rejects.toBeUndefined();
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});
