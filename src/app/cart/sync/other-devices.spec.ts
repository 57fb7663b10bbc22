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

/** A back end whose cart has at most one product, and a device that has read that cart. */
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
  ['a minute after the last request', () => pass(MINUTE)],
  [
    'right after the shopper returns to the app',
    async () => void document.dispatchEvent(new Event('visibilitychange')),
  ],
])('when two devices use the same cart (%s)', (_name, wait) => {
  it.each([
    ['adding 1 piece of a product makes 6 if the other device has added 5', 0, add, 5, 6],
    ['a tap on “+” makes 6 if the other device has changed 2 to 5', 2, more, 5, 6],
    ['a tap on “-” makes 4 if the other device has changed 2 to 5', 2, less, 5, 4],
    ['a tap on “-” leaves 1 if the other device has already changed 2 to 1', 2, less, 1, 1],
    ['removing a product with 2 pieces leaves 3 if the other device has added 3', 2, remove, 5, 3],
    ['emptying a cart with 2 pieces leaves 3 if the other device has added 3', 2, clear, 5, 3],
    ['a tap on “+” makes 1 if the other device has removed the product', 2, more, 0, 1],
    ['a tap on “+” changes 2 to 3 if the other device has changed nothing', 2, more, 2, 3],
    ['typing 6 makes 6, even if the other device has changed 2 to 5', 2, type(6), 5, 6],
    ['typing 1 makes 1, even if the other device has changed 2 to 5', 2, type(1), 5, 1],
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
  ['a tap on “+” is dropped if another device has changed the quantity', 2, more, 5, 5],
  ['a typed quantity is dropped if another device has changed the quantity', 2, type(6), 5, 5],
  ['the removal of a product is dropped if another device has changed its quantity', 2, remove, 5, 5],
  ['a tap on “+” is sent if no other device has changed the quantity', 2, more, 2, 3],
  ['the removal of a product is sent if no other device has changed its quantity', 2, remove, 2, 0],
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

it('emptying a cart that hasn’t loaded yet deletes nothing if the cart loads only minutes later', async () => {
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
])('changing the %s of a line keeps what another device has changed in it', async (_change, change, after) => {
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
  ['online', false],
  ['offline, before a restart of the app', true],
])('if another device has switched a product to weight, “+” switches it back to pieces (%s)', async (_, isClosed) => {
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
  ['one tap, with 2 pieces ordered and 2 shown here', 2, 2, 1],
  ['two taps, with 2 pieces ordered and 1 shown here', 1, 2, 2],
  ['one tap, with 1 piece ordered and 2 shown here', 2, 1, 1],
])(
  'if another device has ordered the cart, the next cart gets one piece for each tap on “+” (%s)',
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
