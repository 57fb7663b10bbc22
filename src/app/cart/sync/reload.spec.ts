import { CartRequest, createCart, product } from '../../../testing/cart';
import { openPage } from '../../../testing/page';
import type { ServerCartAnswer } from '../types';

const server = (id: number, quantities: Record<number, number>): ServerCartAnswer => {
  const lines = Object.entries(quantities).map(([key, quantity]) => {
    return { retailerProductId: Number(key), quantity, product: product(Number(key)) };
  });
  return { cart: { id, lines } };
};

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** What a page opened now tells the server's cart, which is as given. */
async function linesSent(answer: ServerCartAnswer) {
  const { requests } = createCart({ answer: async () => answer });
  await pass(1000);
  return requests.flatMap(({ url, data }: CartRequest) => data!.lines.map(line => ({ ...line, url })));
}

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

it('what was just put in isn’t lost, although another tab has begun the next cart since', async () => {
  const close = openPage();
  const { cart } = createCart({ answer: async () => server(7, { 1: 1 }) });
  await pass(0);
  cart.plusQuantity(cart.lines['10']);
  await cart.addLine({ product: product(2) });
  localStorage.setItem('serverCartId', '8');
  close();
  const url = expect.stringMatching('/8$');
  expect(await linesSent(server(8, { 2: 3 }))).toMatchObject([
    { url, retailerProductId: 2, quantity: 4 },
    { url, retailerProductId: 1, quantity: 1 },
  ]);
});

it('what was put in and never sent begins the next cart when another device has ordered this one', async () => {
  const lines = {
    10: { retailerProductId: 1, quantity: 3, type: 1 },
    20: { retailerProductId: 2, quantity: 1, type: 1 },
  };
  localStorage.setItem('unsentCartLines', JSON.stringify({ cartId: 7, lines, there: { 10: 2 } }));
  const answers = [() => Promise.reject({ statusCode: 404, response: { error: 'Cart not found' } })];
  const { findOrder, requests } = createCart({ answer: async () => (answers.shift() ?? (() => server(8, {})))() });
  findOrder.mockResolvedValue({ orderId: 70, quantities: { 10: 2 } });
  await pass(2000);
  expect(requests.find(({ method }) => method === 'POST')!.data!.lines).toMatchObject([
    { retailerProductId: 1, quantity: 1 },
    { retailerProductId: 2, quantity: 1 },
  ]);
});

it('an order’s products still leave the shopper’s own cart, and nothing else does', async () => {
  const close = openPage();
  const { sync } = createCart({ answer: async () => server(7, { 1: 1 }) });
  await pass(0);
  sync.stayApart({ 20: 1 });
  close();
  const deleted = (await linesSent(server(7, { 1: 1, 2: 1, 3: 1 }))).filter(line => 'delete' in line);
  expect(deleted).toMatchObject([{ retailerProductId: 2 }]);
});

it('leads to the cart to which another tab has gone over, whatever this one still asks of its own', async () => {
  const { cart } = createCart({ answer: async () => server(7, {}) });
  await pass(0);
  localStorage.setItem('serverCartId', '8');
  await cart.addLine({ product: product(1) });
  await pass(1000);
  expect(localStorage.getItem('serverCartId')).toBe('8');
});
