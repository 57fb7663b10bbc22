import { TestBed } from '@angular/core/testing';
import { product } from '../../../testing/cart';
import { type Amounts, APPLES, BREAD, BackEnd, EGGS, MILK, RICE, openDevice, start } from '../../../testing/order-edit';
import { Session } from '../../account/session';
import { OrderAttempt } from '../../payments/order-attempt';
import type { Attempt } from '../../payments/pending-orders';
import { CartSwap } from './cart-swap';
import { changeNote } from './edit-note';

/** Another device has emptied the cart that both share, and put the order into it. */
const editElsewhere = ({ backEnd }: { backEnd: BackEnd }) =>
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });

beforeEach(() => {
  localStorage.clear();
  sessionStorage.clear();
});

it.each<[name: string, screen: string, answer: boolean | undefined, amounts: Amounts, editOrderId?: number]>([
  ['stays apart when the shopper says so', 'app.home', false, { [RICE]: 10, [APPLES]: 1 }],
  [
    'is ordered without a question by who is in the checkout',
    'app.cart.checkout',
    undefined,
    { [RICE]: 10, [APPLES]: 1 },
  ],
  ['stays apart when the shopper says so at the second time', 'app.home', false, { [RICE]: 10, [APPLES]: 1 }],
  ['goes into the order when the shopper says so', 'app.home', true, { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 }, 4],
])('what is added while another device edits an order %s', async (name, screen, answer, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.state, { includes: (name: string) => screen.startsWith(name), is: () => false });
  if (name.endsWith('second time')) device.answers.push('closed');
  device.answers.push(answer);
  editElsewhere(device);
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] });
  expect(device.edit.order?.id).toBe(editOrderId);
});

it('what another tab has put in stays when one stays apart from the order that another device edits', async () => {
  const device = await start();
  device.answers.push(false);
  device.backEnd.carts.set(7, { amounts: { [MILK]: 3, [BREAD]: 1, [EGGS]: 2 }, editOrderId: 4 });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1, [EGGS]: 2 }, said: [] });
});

it('nor does an order’s product stay that the other device has put in only while the shopper was asked', async () => {
  const device = await start();
  const { answers, backEnd, cart } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const isAnswered = vi.waitFor(() => expect(backEnd.carts.get(7)!.amounts).toHaveProperty([APPLES]));
  answers.push(isAnswered.then(() => (editElsewhere(device), false)));
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('whoever begins to edit an order with which another device has begun takes over what it has changed', async () => {
  const device = await start();
  const amounts = { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 };
  device.backEnd.carts.set(7, { amounts, editOrderId: 4 });
  await device.edit.offer(device.backEnd.order);
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  expect(device.edit.order?.id).toBe(4);
});

it('whoever edits another order than a device that is just beginning leaves nothing of that order in the cart', async () => {
  const device = await start();
  const { backEnd, edit } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const { answer } = backEnd;
  let isRead = false;
  // The other device's order gets there only once the cart was read here.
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

it('whoever has no cart leaves that of another device’s edit alone', async () => {
  const device = await start();
  const { backEnd, cart } = device;
  // The shopper’s own has just been ordered.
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
    'is saved, though more is in the cart by now',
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
    'ends on another device, which has gone on with the cart',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.set(cart.serverCartId!, { amounts: { [APPLES]: 1 } });
      void cart.init();
      return vi.waitFor(() => expect(edit.isOn).toBe(false));
    },
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'is given up, as it was in another tab, and its cart is gone',
    ({ backEnd, cart, edit }) => {
      backEnd.carts.delete(cart.serverCartId!);
      return edit.end('givenUp');
    },
    { [RICE]: 10 },
  ],
  [
    'comes too late, which the back end doesn’t hear',
    ({ backEnd, edit }) => {
      backEnd.failing['cancelEdit'] = [500];
      return edit.end('tooLate');
    },
    { [RICE]: 10 },
  ],
  [
    'closes with its dialog, in which another product was tried',
    ({ cart, edit }) => cart.addLine({ product: product(APPLES), quantity: 1 }).then(() => edit.end('closed')),
    { [RICE]: 10 },
  ],
])('the shopper goes on with the cart from before when the edit %s', async (_name, end, amounts) => {
  const device = await start();
  await device.edit.open(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await end(device);
  await vi.waitFor(async () => expect(await device.settled()).toMatchObject({ amounts }));
  expect(device.edit.isOn).toBe(false);
});

it('no cart keeps the products of an order whose edit ends unheard', async () => {
  const device = await start();
  await device.edit.open(4);
  await device.settled();
  device.backEnd.failing['cancelEdit'] = [-1];
  await device.edit.end('tooLate');
  expect(await device.settled()).toMatchObject({ amounts: { [RICE]: 10 } });
  expect([...device.backEnd.carts.keys()]).toEqual([7]);
});

it('nor does the order’s cart take the place of one that was ordered meanwhile', async () => {
  const device = await start();
  await device.edit.open(4);
  await device.settled();
  device.backEnd.carts.delete(7);
  device.findOrder.mockResolvedValue({ orderId: 5, quantities: { [`${RICE}0`]: 10 } });
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
  expect([...device.backEnd.carts.values()].flatMap(({ amounts }) => Object.keys(amounts))).toEqual([]);
});

it('an edit stays on when the back end can’t be told that it is given up', async () => {
  const device = await start();
  await device.edit.open(4);
  device.backEnd.failing['cancelEdit'] = [409];
  await expect(device.edit.end('givenUp')).rejects.toBeDefined();
  expect(await device.settled()).toMatchObject({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  expect(device.edit.order?.id).toBe(4);
});

it.each<[name: string, failing: Record<string, number[]>, amounts: Amounts, editOrderId?: number]>([
  ['is refused', { reopen: [409] }, { [RICE]: 10 }],
  ['is never answered', { reopen: [-1] }, { [RICE]: 10 }],
  ['can’t be read', { 'users/:uid/orders/4': [0, 500] }, { [RICE]: 10 }],
  // It is on then, though nobody heard of it.
  ['is neither answered nor ended', { reopen: [-1], cancelEdit: [500] }, { [MILK]: 2, [BREAD]: 1 }, 4],
])('an order that is to be edited and %s', async (_name, failing, amounts, editOrderId) => {
  const device = await start();
  Object.assign(device.backEnd.failing, failing);
  await expect(device.edit.offer(device.backEnd.order)).rejects.toBeDefined();
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] }));
  expect(device.edit.order?.id).toBe(editOrderId);
});

it.each<[name: string, left: Amounts]>([
  ['nothing', {}],
  ['others', { [APPLES]: 1 }],
  ['the same, be it as much', { [MILK]: 2, [BREAD]: 1 }],
])('after an edit that ends elsewhere, the cart has what was put in since: %s', async (_name, left) => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: left });
  void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  const said = [expect.stringContaining('finished editing your order on a different device')];
  expect(await device.settled()).toEqual({ amounts: left, said });
});

it('what is put in while an edit ends elsewhere stays', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: {} });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  device.cart.plusQuantity(device.cart.lines[`${MILK}0`]);
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1, [MILK]: 1 }));
});

it('who gives up an edit that has just ended elsewhere keeps what is there for the next order', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  const isHeard = device.events.next('cart.editOrderId.change');
  // The edit is followed only once the cart is at rest.
  for (let times = 0; times < 2; times++) void device.cart.init();
  await isHeard;
  await device.edit.end('givenUp');
  expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 });
});

it.each([
  ['asked for while an edit ends elsewhere', 0],
  ['asked for then, with more requests after that,', 2],
])('less of a product that is %s isn’t left for the next order', async (_name, requests) => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  device.cart.minusQuantity(device.cart.lines[`${MILK}0`]);
  for (let times = 0; times < requests; times++) void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 }));
});

it.each([
  ['ends', -2],
  ['goes on', 500],
])('what stays apart from another device’s edit does so after a reload, whether that %s', async (_name, status) => {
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

it('whoever stays apart from another device’s edit and then edits that order finds its products, not their own', async () => {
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

it('what a guest puts in after an edit broke off with the login stays after the next one', async () => {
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

it('whoever begins to edit an order that another device has in edit hears at once when it can’t be read', async () => {
  const device = await start({ amounts: { [MILK]: 2, [BREAD]: 1 } });
  device.backEnd.failing['users/:uid/orders/4'] = [500];
  editElsewhere(device);
  await expect(device.edit.open(4)).rejects.toEqual({ statusCode: 500 });
});

it.each<[name: string, note: object, carts: [number, Amounts][], amounts: Amounts]>([
  ['gave it up', { isEndedHere: true }, [[8, { [MILK]: 2 }]], { [MILK]: 2 }],
  ['began it, and the cart from before was merged since', { ownCartId: 7 }, [[8, { [RICE]: 9 }]], { [RICE]: 9 }],
  [
    'began it, and the cart from before is still there',
    { ownCartId: 7 },
    [
      [7, { [RICE]: 10 }],
      [8, { [RICE]: 1, [APPLES]: 3 }],
    ],
    { [RICE]: 11, [APPLES]: 3 },
  ],
])('a cart that was filled after an edit stays when a device opens that %s', async (_name, note, carts, amounts) => {
  const backEnd = new BackEnd();
  for (const [id, held] of carts) backEnd.carts.set(id, { amounts: held });
  localStorage.setItem('serverCartId', '8');
  localStorage.setItem('zentaroOrderEdit', JSON.stringify({ orderId: 4, ...note }));
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts, said: [] }));
  expect(backEnd.carts.size).toBe(1);
});

it.each<[how: string, begin: (device: ReturnType<typeof openDevice>) => Promise<void>]>([
  ['begins', ({ edit }) => edit.open(4)],
  ['is offered', ({ backEnd, edit }) => edit.offer(backEnd.order)],
])('what another device puts into the empty cart as an edit %s is there after it', async (_how, begin) => {
  const device = await start({ amounts: {} });
  await begin(device);
  device.backEnd.carts.get(7)!.amounts[EGGS] = 1;
  await device.settled();
  await device.edit.end('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 1 }, said: [] });
});

it('what the shopper gives up for an edit doesn’t come back, unlike what others put in meanwhile', async () => {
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
  ['ends', []],
  ['ends unheard', [-1]],
])('what is put in while an edit %s is for the next order', async (_how, answers) => {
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

it('what is put in while an edit begins stays when that is given up', async () => {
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

it('an order on its way into the cart gets there after a reload', async () => {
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

it('who has taken all products out of an order finds none of them after a reload', async () => {
  const first = await start();
  await first.edit.open(4);
  await first.cart.clear();
  TestBed.resetTestingModule();
  const device = openDevice(first.backEnd);
  await vi.waitFor(() => expect(device.edit.order).toBeTruthy());
  expect(await device.settled()).toEqual({ amounts: {}, editOrderId: 4, said: [] });
});

it.each([
  ['is packed already', ({ order }: BackEnd) => (order.statusId = 6), ['Your order can no longer be changed']],
  ['is gone', ({ failing }: BackEnd) => (failing['users/:uid/orders/4'] = [404]), []],
])('an order that was in edit before a reload and %s isn’t ordered a second time', async (_name, change, said) => {
  const backEnd = new BackEnd();
  backEnd.carts.set(7, { amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  localStorage.setItem('serverCartId', '7');
  change(backEnd);
  const device = openDevice(backEnd);
  await vi.waitFor(async () => expect(await device.settled()).toEqual({ amounts: {}, said }));
  expect(device.edit.isOn).toBe(false);
});

it('an edit that another tab ends while this one starts costs nothing of the cart from before', async () => {
  changeNote({ orderId: 4, ownCartId: 7 });
  const starting = start();
  changeNote({ ownCartId: undefined });
  dispatchEvent(new StorageEvent('storage'));
  expect(await (await starting).settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});

it('the cart isn’t touched as long as nobody knows whether it has become an order', async () => {
  const device = await start();
  Object.assign(TestBed.inject(OrderAttempt), { isFree: async () => false });
  await expect(device.edit.open(4)).rejects.toBeUndefined();
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10 }, said: [] });
});
