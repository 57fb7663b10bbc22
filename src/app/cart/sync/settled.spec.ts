import { createCart, product } from '../../../testing/cart';
import { waitUntilSynced, waitUntilSyncedOrLate } from './settled';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const failure = (statusCode: number, error?: string) => Promise.reject({ statusCode, response: { error } });

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('waitUntilSynced sends the last change at once, and waits until the back end has it', async () => {
  const { cart, events, requests } = createCart({ answer: async () => ({ cart: { id: 7, lines: [] } }) });
  await pass(1000);
  await cart.addLine({ product: product(2) });
  expect(cart).toMatchObject({ isSynced: false, sendingSucceeded: true });
  const settled = waitUntilSynced(cart, events);
  await pass(100);
  await settled;
  expect(requests.at(-1)!.data!.lines).toMatchObject([{ retailerProductId: 2 }]);
  // No other request follows.
  await pass(2000);
  expect(requests).toHaveLength(2);
});

it('waitUntilSynced requests the cart again if the back end has refused the first request', async () => {
  const answers = [() => failure(400)];
  const { cart, events } = createCart({
    answer: async () => (answers.pop() ?? (() => ({ cart: { id: 7, lines: [] } })))(),
  });
  await pass(1000);
  expect(cart.isSynced).toBe(false);
  const settled = waitUntilSynced(cart, events);
  await pass(100);
  await settled;
  expect(cart.isSynced).toBe(true);
});

it('waitUntilSyncedOrLate waits until forceUpdate has read the cart, and then sent all its lines', async () => {
  const { cart, events, requests } = createCart({
    answer: () => new Promise(resolve => setTimeout(resolve, 100, { cart: { id: 7, lines: [] } })),
  });
  await pass(1000);
  void cart.forceUpdate();
  const isSynced = waitUntilSyncedOrLate(cart, events).then(() => cart.isSynced);
  await pass(2000);
  expect(await isSynced).toBe(true);
  expect(requests).toHaveLength(3);
});

it('if the cart no longer exists after an outage, switches at once to the shopper’s new cart', async () => {
  const answers = [...Array(6).fill(() => failure(0)), () => failure(404, 'Cart not found')];
  const locals = { userId: 3 };
  const { cart } = createCart({
    locals,
    answer: async () => (answers.shift() ?? (() => ({ cart: { id: 8, lines: [] } })))(),
  });
  await pass(200_000);
  dispatchEvent(new Event('online'));
  await pass(1000);
  expect(cart.serverCartId).toBe(8);
});
