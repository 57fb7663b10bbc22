import { createCart, product } from '../../../testing/cart';
import { cartSettled, cartSettledWithin } from './settled';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const failure = (statusCode: number, error?: string) => Promise.reject({ statusCode, response: { error } });

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('a cart is settled only once the server knows the last change, which doesn’t wait for more', async () => {
  const { cart, events, requests } = createCart({ answer: async () => ({ cart: { id: 7, lines: [] } }) });
  await pass(1000);
  await cart.addLine({ product: product(2) });
  expect(cart).toMatchObject({ isInStep: false, sendingSucceeded: true });
  const settled = cartSettled(cart, events);
  await pass(100);
  await settled;
  expect(requests.at(-1)!.data!.lines).toMatchObject([{ retailerProductId: 2 }]);
  // Nothing is left to be sent.
  await pass(2000);
  expect(requests).toHaveLength(2);
});

it('a cart that was refused once is asked for again by whoever waits for it', async () => {
  const answers = [() => failure(400)];
  const { cart, events } = createCart({
    answer: async () => (answers.pop() ?? (() => ({ cart: { id: 7, lines: [] } })))(),
  });
  await pass(1000);
  expect(cart.isInStep).toBe(false);
  const settled = cartSettled(cart, events);
  await pass(100);
  await settled;
  expect(cart.isInStep).toBe(true);
});

it('a cart that is sent once more when it has been read is settled only after that', async () => {
  const { cart, events, requests } = createCart({
    answer: () => new Promise(resolve => setTimeout(resolve, 100, { cart: { id: 7, lines: [] } })),
  });
  await pass(1000);
  void cart.forceUpdate();
  const isInStep = cartSettledWithin(cart, events).then(() => cart.isInStep);
  await pass(2000);
  expect(await isInStep).toBe(true);
  expect(requests).toHaveLength(3);
});

it('a cart that was lost during an outage gives way as soon as there are answers again', async () => {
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
