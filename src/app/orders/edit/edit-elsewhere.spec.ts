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

it.each<[label: string, screen: string, answers: unknown[], amounts: Amounts, editOrderId?: number]>([
  ['keeps its products if the shopper declines to join the edit', 'app.home', [false], { [RICE]: 10, [APPLES]: 1 }],
  [
    'keeps its products without a dialog if the shopper is in the checkout',
    'app.cart.checkout',
    [],
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'keeps its products if the shopper closes the dialog, and declines the second time',
    'app.home',
    ['closed', false],
    { [RICE]: 10, [APPLES]: 1 },
  ],
  [
    'gets the order’s products if the shopper joins the edit',
    'app.home',
    [true],
    { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 },
    4,
  ],
])(
  'while another device is editing an order, the cart on this device %s',
  async (_, screen, answers, amounts, editOrderId) => {
    const device = await startWithCart();
    Object.assign(device.state, { includes: (name: string) => screen.startsWith(name), is: () => false });
    device.answers.push(...answers);
    editElsewhere(device);
    await device.cart.addLine({ product: product(APPLES), quantity: 1 });
    expect(await device.settled()).toEqual({ amounts, editOrderId, said: [] });
    expect(device.edit.order?.id).toBe(editOrderId);
  },
);

it('products that another device adds to an order stay in the cart if the shopper doesn’t join the edit', async () => {
  const device = await startWithCart();
  device.answers.push(false);
  device.backEnd.carts.set(7, { amounts: { [MILK]: 3, [BREAD]: 1, [EGGS]: 2 }, editOrderId: 4 });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1, [EGGS]: 2 }, said: [] });
});

it('if the shopper doesn’t join another device’s edit, the order’s products disappear from the cart', async () => {
  const device = await startWithCart();
  const { answers, backEnd, cart } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const isAnswered = vi.waitFor(() => expect(backEnd.carts.get(7)!.amounts).toHaveProperty([APPLES]));
  answers.push(isAnswered.then(() => (editElsewhere(device), false)));
  await cart.addLine({ product: product(APPLES), quantity: 1 });
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('keeps the changes of another device when the shopper begins to edit the same order here', async () => {
  const device = await startWithCart();
  const amounts = { [MILK]: 2, [BREAD]: 1, [APPLES]: 1 };
  device.backEnd.carts.set(7, { amounts, editOrderId: 4 });
  await device.edit.askAndBeginEdit(device.backEnd.order);
  expect(await device.settled()).toEqual({ amounts, editOrderId: 4, said: [] });
  expect(device.edit.order?.id).toBe(4);
});

it('doesn’t mix the products of two orders if two devices begin to edit them at the same time', async () => {
  const device = await startWithCart();
  const { backEnd, edit } = device;
  backEnd.carts.get(7)!.editOrderId = 4;
  const { respond } = backEnd;
  let isRead = false;
  // The other device adds its order's products only after this device has read the cart.
  backEnd.respond = async request => {
    const answered = await respond.call(backEnd, request);
    if (!isRead && !request.url.includes('/orders')) editElsewhere(device);
    isRead = true;
    return answered;
  };
  await edit.askAndBeginEdit(backEnd.other);
  expect(await device.settled()).toEqual({ amounts: { [EGGS]: 6 }, editOrderId: 5, said: [] });
  await edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: {}, said: [] });
});

it('the first product in a new cart doesn’t go into the order that another device is editing', async () => {
  const device = await startWithCart();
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

it.each<[name: string, left: Amounts]>([
  ['empty', {}],
  ['with a new product', { [APPLES]: 1 }],
  ['with the order’s products', { [MILK]: 2, [BREAD]: 1 }],
])('when another device ends the edit of an order, this device shows the updated cart (%s)', async (_name, left) => {
  const device = await startWithCart({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: left });
  void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  const said = [expect.stringContaining('finished editing your order on a different device')];
  expect(await device.settled()).toEqual({ amounts: left, said });
});

it('keeps products that the shopper adds while another device ends the edit of an order', async () => {
  const device = await startWithCart({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: {} });
  await device.cart.addLine({ product: product(APPLES), quantity: 1 });
  device.cart.plusQuantity(device.cart.lines[`${MILK}0`]);
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1, [MILK]: 1 }));
});

it('a newly added product stays in the cart if two devices end the edit of an order at once', async () => {
  const device = await startWithCart({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  const isHeard = device.events.next('cart.editOrderId.change');
  // This device reacts to the end of the edit only once no more cart requests are in progress.
  for (let times = 0; times < 2; times++) void device.cart.init();
  await isHeard;
  await device.edit.endEdit('givenUp');
  expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 });
});

it.each([
  ['although its quantity was just lowered here', 0],
  ['although its quantity was just lowered here, and the cart is being read', 2],
])('when an edit ends on another device, a product of the order leaves the cart, %s', async (_name, requests) => {
  const device = await startWithCart({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4 });
  await vi.waitFor(() => expect(device.edit.order?.id).toBe(4));
  device.backEnd.carts.set(7, { amounts: { [APPLES]: 1 } });
  device.cart.minusQuantity(device.cart.lines[`${MILK}0`]);
  for (let times = 0; times < requests; times++) void device.cart.init();
  await vi.waitFor(() => expect(device.edit.isOn).toBe(false));
  await vi.waitFor(async () => expect((await device.settled()).amounts).toEqual({ [APPLES]: 1 }));
});

it.each([
  ['no response to the request that ends the edit', -2],
  ['error in the request that ends the edit', 500],
])('after a reload, an order that the shopper declined to edit stays out of the cart (%s)', async (_name, status) => {
  const first = await startWithCart();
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

it('the shopper can still edit an order that they declined to edit before', async () => {
  const device = await startWithCart();
  const { backEnd, cart, edit } = device;
  device.answers.push(false);
  backEnd.failing['cancelEdit'] = [500];
  editElsewhere(device);
  cart.addLine({ product: product(APPLES), quantity: 1 }).catch(() => undefined);
  await vi.waitFor(() => expect(backEnd.failing['cancelEdit']).toEqual([]));
  await edit.beginEdit(4);
  expect(await device.settled()).toEqual({ amounts: { [MILK]: 2, [BREAD]: 1 }, editOrderId: 4, said: [] });
  await edit.endEdit('givenUp');
  expect(await device.settled()).toEqual({ amounts: { [RICE]: 10, [APPLES]: 1 }, said: [] });
});

it('reports an error if the order that the shopper wants to edit can’t be loaded', async () => {
  const device = await startWithCart({ amounts: { [MILK]: 2, [BREAD]: 1 } });
  device.backEnd.failing['users/:uid/orders/4'] = [500];
  editElsewhere(device);
  await expect(device.edit.beginEdit(4)).rejects.toEqual({ statusCode: 500 });
});
