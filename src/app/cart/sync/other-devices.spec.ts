import { type CartRequest, createCart, product } from '../../../testing/cart';
import { openPage } from '../../../testing/page';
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
  cart.preview(line, true);
  cart.quantityChanged(line);
};

/** A server whose cart holds one product at most, and a device that knows how much of it there is. */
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
  ['after a while', () => pass(MINUTE)],
  [
    'by a tap before the shop has answered who comes back to it',
    async () => void document.dispatchEvent(new Event('visibilitychange')),
  ],
])('what the shopper changes %s counts together with what another device has made of it', (_name, wait) => {
  it.each([
    ['one is put in', 0, add, 5, 6],
    ['one more', 2, more, 5, 6],
    ['one less', 2, less, 5, 4],
    ['both take out one', 2, less, 1, 1],
    ['it is taken out', 2, remove, 5, 3],
    ['all is taken out', 2, clear, 5, 3],
    ['one more of what was taken out there', 2, more, 0, 1],
    ['nobody else changes it', 2, more, 2, 3],
    ['six are typed', 2, type(6), 5, 6],
    ['one is typed', 2, type(1), 5, 1],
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
  ['what was put in still counts', 0, add, 5, 6],
  ['an amount doesn’t', 2, more, 5, 5],
  ['nor does a typed one', 2, type(6), 5, 5],
  ['nor does a removal', 2, remove, 5, 5],
  ['an amount does if nobody else has changed it', 2, more, 2, 3],
  ['and so does a removal', 2, remove, 2, 0],
])('of what couldn’t be sent for an hour %s', async (_name, before, change, elsewhere, after) => {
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

it('who empties a cart that can’t be read for minutes takes out what they saw, and nothing of other devices', async () => {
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
  ['one more', more, { quantity: 3, comments: 'Ripe ones', productPropertyValueId: 8 }],
  [
    'another comment',
    (cart: Device) => cart.commentsChanged(Object.assign(cart.lines['10'], { comments: 'Green ones' })),
    { quantity: 2, comments: 'Green ones', productPropertyValueId: 8 },
  ],
])('%s leaves alone what else another device has wished for the product', async (_change, change, after) => {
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
  ['', false],
  [', also if the app was closed before it was sent', true],
])('one more piece of what another device weighs by now is a piece%s', async (_, isClosed) => {
  const pears = product(1, {}, { isWeighable: true, weight: 0.5, productDisplayModeId: 3 });
  const there = { retailerProductId: 1, quantity: 1.5, weighableProductUnits: 3, product: pears };
  let isDown = false;
  const answer = async () => (isDown ? Promise.reject({ statusCode: 0 }) : { cart: { id: 7, lines: [{ ...there }] } });
  const close = openPage();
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
  ['one more', 2, 2, 1],
  ['two more than it knew there, of which the other has put in one', 1, 2, 2],
  ['one more, of which the other has taken out one', 2, 1, 1],
])(
  'what a device puts into a cart that another has ordered meanwhile begins the next: %s',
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
