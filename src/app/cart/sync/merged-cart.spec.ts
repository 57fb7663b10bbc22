import { createCart, product } from '../../../testing/cart';
import type { AppEvents } from '../../frame/events';
import type { ServerCartAnswer } from '../types';

/** A response with a cart of these products, each given as an id or as `[id, quantity]`. */
const server = (id: number, ...products: (number | number[])[]): ServerCartAnswer => {
  const lines = products.map(each => {
    const [retailerProductId, quantity = 1] = [each].flat();
    return { retailerProductId, quantity, product: product(retailerProductId) };
  });
  return { cart: { id, lines } };
};

const lost = () => Promise.reject({ statusCode: 404, response: { error: 'Cart not found' } });

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

it.each([
  ['as a new line', [], 1],
  ['to the five pieces that are already there', [[2, 5]], 6],
])('if another device has merged two carts, adds a product to the merged cart (%s)', async (_, more, quantity) => {
  const merged = () => server(8, 1, 3, ...more);
  const answers = [() => server(7, 1), lost, merged, () => server(8, 1, 3, [2, quantity])];
  // The checkout sets `withDeliveryProduct`.
  const locals = { userId: 3, withDeliveryProduct: true };
  const { cart, requests, told } = createCart({ locals, answer: async () => answers.shift()!() });
  await vi.advanceTimersByTimeAsync(0);
  await cart.addLine({ product: product(2) });
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests.slice(2).map(({ method, url }) => [method, url.split('/').at(-1)])).toEqual([
    [undefined, 'carts'],
    ['PATCH', '8'],
  ]);
  expect(requests[3].data!.lines).toMatchObject([{ quantity, retailerProductId: 2 }]);
  expect(Object.keys(cart.lines)).toEqual(['10', '20', '30']);
  expect(told.filter(([name]) => name === 'cart.otherCart')).toEqual([]);
});

it('if the shopper keeps one of two carts, but that cart no longer exists, the other one isn’t deleted', async () => {
  const answers = [() => ({ ...server(7, 1), otherCart: { id: 8, linesCount: 1 } }), lost, () => server(8, 1, 3)];
  const { cart, requests, told } = createCart({ locals: { userId: 3 }, answer: async () => answers.shift()!() });
  await vi.advanceTimersByTimeAsync(0);
  const [, question] = told.find(([name]) => name === 'cart.otherCart')!;
  const { next } = question as AppEvents['cart.otherCart'];
  next(8, false).catch(() => undefined);
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests.map(({ data }) => data?.deleteCart)).toEqual([undefined, 8, undefined]);
  expect(Object.keys(cart.lines)).toEqual(['10', '30']);
});

it('replaceCart keeps the current cart if the new one no longer exists', async () => {
  const answers = [() => server(7, 1), lost, () => server(7, 1)];
  const { cart, requests } = createCart({ locals: { userId: 3 }, answer: async () => answers.shift()!() });
  await vi.advanceTimersByTimeAsync(0);
  void cart.replaceCart(9);
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests.map(({ data }) => data?.deleteCart)).toEqual([undefined, 7, undefined]);
  expect(Object.keys(cart.lines)).toEqual(['10']);
});

it('doesn’t offer to merge carts while the app is already switching to another cart', async () => {
  const answers = [server(7, 1), { ...server(7), otherCart: { id: 8, linesCount: 1 } }, server(9, 1)];
  const { cart, requests, told } = createCart({ locals: { userId: 3 }, answer: async () => answers.shift()! });
  await vi.advanceTimersByTimeAsync(0);
  void cart.clear();
  void cart.replaceCart(9);
  await vi.advanceTimersByTimeAsync(1000);
  expect(requests.flatMap(({ data }) => data?.deleteCart ?? [])).toEqual([7]);
  expect(told.filter(([name]) => name === 'cart.otherCart')).toEqual([]);
});

it('replaceCart stores the id of the new cart at once, even during an outage', async () => {
  const answers = [server(7, 1)];
  const { cart } = createCart({ answer: async () => answers.shift() ?? Promise.reject({ statusCode: 503 }) });
  await vi.advanceTimersByTimeAsync(0);
  cart.replaceCart(9).catch(() => undefined);
  await vi.advanceTimersByTimeAsync(0);
  expect(localStorage.getItem('serverCartId')).toBe('9');
});

it('updates `editOrderId` if another device has begun to edit a different order in the cart', async () => {
  const answers = [4, 5].map(editOrderId => ({ cart: { id: 7, lines: [], editOrderId } }));
  const { cart, told } = createCart({ answer: async () => answers.shift()! });
  await vi.advanceTimersByTimeAsync(0);
  await cart.init();
  expect(cart.editOrderId).toBe(5);
  expect(told.filter(([name]) => name === 'cart.editOrderId.change')).toHaveLength(1);
});

it('replaceCart merges the current cart into the new one, even if the first request for that fails', async () => {
  const answers = [() => server(7, 1), () => Promise.reject({ statusCode: 503 }), () => server(9, 1)];
  const { cart, requests } = createCart({ answer: async () => answers.shift()!() });
  await vi.advanceTimersByTimeAsync(0);
  cart.replaceCart(9, true).catch(() => undefined);
  await vi.advanceTimersByTimeAsync(600);
  const merging = { url: expect.stringMatching('/9$'), data: { deleteCart: 7, merge: true } };
  expect(requests.slice(1)).toMatchObject([merging, merging]);
});

it('replaceCart keeps the current cart if its changes can’t be sent', async () => {
  const answers = [() => server(7), () => Promise.reject({ statusCode: 0 }), () => server(7, 1)];
  const { cart, requests } = createCart({ answer: async () => answers.shift()!() });
  await vi.advanceTimersByTimeAsync(0);
  void cart.addLine({ product: product(1) });
  void cart.replaceCart(9, true);
  await vi.advanceTimersByTimeAsync(3000);
  expect(requests.at(-1)).toMatchObject({ url: expect.stringMatching('/7$'), data: { lines: [{ quantity: 1 }] } });
});
