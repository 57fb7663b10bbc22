import { type CartRequest, createCart, product } from '../../../testing/cart';
import { trackPage } from '../../../testing/page';
import type { ServerCartAnswer } from '../types';

const MINUTE = 60_000;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

type Device = ReturnType<typeof createCart>['cart'];

const add = (cart: Device) => void cart.addLine({ product: product(1) });
const more = (cart: Device) => cart.plusQuantity(cart.lines['10']);
const less = (cart: Device) => cart.minusQuantity(cart.lines['10']);
const remove = (cart: Device) => cart.removeLine(cart.lines['10'], true);
const clear = (cart: Device) => void cart.clear();
const type = (quantity: number) => (cart: Device) => {
  const line = Object.assign(cart.lines['10'], { quantity });
  cart.previewQuantity(line, true);
  cart.quantityChanged(line);
};

/** A server whose cart has at most one product, and a device that has read that cart. */
async function started(there: number) {
  const shop = { there, isDown: false };
  const answer = async ({ data }: CartRequest): Promise<ServerCartAnswer> => {
    if (shop.isDown) throw { statusCode: 0 };
    for (const line of data?.lines ?? []) shop.there = 'quantity' in line ? line.quantity : 0;
    const lines = [{ retailerProductId: 1, quantity: shop.there, product: product(1) }];
    return { cart: { id: 7, lines: shop.there ? lines : [] } };
  };
  localStorage.setItem('serverCartId', '7');
  const { cart } = createCart({ answer });
  await pass(0);
  return { shop, cart };
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

describe.each([
  ['a minute after the cart was read', () => pass(MINUTE)],
  [
    'right after the shopper returns to the app',
    async () => void document.dispatchEvent(new Event('visibilitychange')),
  ],
])('when another device uses the same cart (%s)', (_name, wait) => {
  it.each([
    ['adding a new product makes six if the other device has just added five of it', 0, add, 5, 6],
    ['adding one makes six if the other device has changed two to five', 2, more, 5, 6],
    ['removing one leaves four if the other device has changed two to five', 2, less, 5, 4],
    ['removing one of two leaves one if the other device has done the same', 2, less, 1, 1],
    ['removing both pieces leaves three if the other device has changed two to five', 2, remove, 5, 3],
    ['emptying the cart leaves three if the other device has changed two to five', 2, clear, 5, 3],
    ['adding one leaves one if the other device has removed the product', 2, more, 0, 1],
    ['adding one to two makes three if the other device has changed nothing', 2, more, 2, 3],
    ['typing six makes six, even if the other device has changed two to five', 2, type(6), 5, 6],
    ['typing one leaves one, even if the other device has changed two to five', 2, type(1), 5, 1],
  ])('%s', async (_change, before, change, elsewhere, after) => {
    const { shop, cart } = await started(before);
    shop.there = elsewhere;
    await wait();
    change(cart);
    await pass(2000);
    expect(shop.there).toBe(after);
    expect(cart.getLines().map(({ quantity }) => quantity)).toEqual(after ? [after] : []);
  });
});

it.each([
  ['a product added offline is sent, even if another device has added it, too', 0, add, 5, 6],
  ['an increase is dropped if another device has changed the line', 2, more, 5, 5],
  ['a typed quantity is dropped if another device has changed the line', 2, type(6), 5, 5],
  ['a removal is dropped if another device has changed the line', 2, remove, 5, 5],
  ['an increase is sent if no other device has changed the line', 2, more, 2, 3],
  ['a removal is sent if no other device has changed the line', 2, remove, 2, 0],
])('after an hour without a connection, %s', async (_name, before, change, elsewhere, after) => {
  const { shop, cart } = await started(before);
  shop.isDown = true;
  change(cart);
  await pass(61 * MINUTE);
  Object.assign(shop, { isDown: false, there: elsewhere });
  dispatchEvent(new Event('online'));
  await pass(2000);
  expect(shop.there).toBe(after);
  expect(cart.lines['10']?.quantity ?? 0).toBe(after);
});

it('emptying the cart keeps other devices’ products if the server can’t be reached for minutes', async () => {
  const shop = { isDown: true };
  const there = { retailerProductId: 2, quantity: 4, product: product(2) };
  const answer = async (): Promise<ServerCartAnswer> => {
    if (shop.isDown) throw { statusCode: 0 };
    return { cart: { id: 7, lines: [there] } };
  };
  localStorage.setItem('serverCartId', '7');
  const { cart } = createCart({ answer });
  add(cart);
  await pass(1000);
  clear(cart);
  await pass(2 * MINUTE);
  shop.isDown = false;
  await pass(2 * MINUTE);
  expect(Object.keys(cart.lines)).toEqual(['20']);
});

it.each([
  ['quantity', more, { quantity: 3, comments: 'Ripe ones', productPropertyValueId: 8 }],
  [
    'comment',
    (cart: Device) => cart.commentsChanged(Object.assign(cart.lines['10'], { comments: 'Green ones' })),
    { quantity: 2, comments: 'Green ones', productPropertyValueId: 8 },
  ],
])('changing the %s of a line keeps its other fields as another device set them', async (_change, change, after) => {
  const there = { retailerProductId: 1, quantity: 2, comments: 'Big ones', product: product(1) };
  const { cart, requests } = createCart({ answer: async () => ({ cart: { id: 7, lines: [{ ...there }] } }) });
  await cart.init({ forceCreation: true });
  Object.assign(there, { comments: 'Ripe ones', productPropertyValue: { id: 8 } });
  await pass(MINUTE);
  change(cart);
  await pass(1000);
  expect(requests.at(-1)!.data!.lines).toMatchObject([after]);
});

it.each([
  ['the app stays open', false],
  ['the app restarts before this is sent', true],
])('“+” adds a piece, even after another device has switched the product to weight (%s)', async (_, isClosed) => {
  const pears = product(1, {}, { isWeighable: true, weight: 0.5, productDisplayModeId: 3 });
  const there = { retailerProductId: 1, quantity: 1.5, weighableProductUnits: 3, product: pears };
  let isDown = false;
  const answer = async () => (isDown ? Promise.reject({ statusCode: 0 }) : { cart: { id: 7, lines: [{ ...there }] } });
  const close = trackPage();
  let { cart, requests } = createCart({ answer });
  await cart.init({ forceCreation: true });
  Object.assign(there, { quantity: 2, weighableProductUnits: 0 });
  await pass(MINUTE);
  isDown = isClosed;
  more(cart);
  await pass(1000);
  if (isClosed) {
    close();
    isDown = false;
    ({ cart, requests } = createCart({ answer }));
    await pass(1000);
  }
  close();
  expect(requests.at(-1)!.data!.lines).toMatchObject([{ quantity: 5, soldBy: 'Unit' }]);
});

it.each([
  ['the order has as many pieces as the cart showed', 2, 2, 1],
  ['the order has one piece more than the cart showed', 1, 2, 2],
  ['the order has one piece less than the cart showed', 2, 1, 1],
])(
  'products that are added after another device has ordered the cart go into the next cart (%s)',
  async (_what, ...amounts) => {
    const [known, ordered, taps] = amounts;
    const line = { retailerProductId: 1, quantity: known, product: product(1) };
    let isOrdered = false;
    const answer = async ({ url, method, data }: CartRequest): Promise<ServerCartAnswer> => {
      if (!isOrdered) return { cart: { id: 7, lines: [line] } };
      if (url.endsWith('/7')) throw { statusCode: 404, response: { error: 'Cart not found' } };
      return method ? { cart: { id: 8, lines: data!.lines as (typeof line)[] } } : {};
    };
    localStorage.setItem('serverCartId', '7');
    const { cart, findOrder, requests } = createCart({ locals: { userId: 3 }, answer });
    findOrder.mockResolvedValue({ orderId: 70, quantities: { 10: ordered } });
    await pass(MINUTE);
    isOrdered = true;
    for (let tap = 0; tap < taps; tap++) more(cart);
    await pass(5000);
    expect(requests.find(({ method }) => method === 'POST')?.data!.lines).toMatchObject([{ quantity: taps }]);
  },
);
