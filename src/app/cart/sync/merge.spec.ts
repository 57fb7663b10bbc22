import { createCart, product } from '../../../testing/cart';
import type { ServerCartAnswer } from '../types';

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

it('what only the server knows the price of costs that at once, though the line is to be sent anew', async () => {
  let answer!: (answer: ServerCartAnswer) => void;
  const answers = [{ cart: { id: 7, lines: [] } }, new Promise<ServerCartAnswer>(resolve => (answer = resolve))];
  const { cart } = createCart({ answer: async () => answers.shift()! });
  await vi.advanceTimersByTimeAsync(0);
  void cart.addLine({ product: { id: 1 }, type: 2 });
  await vi.advanceTimersByTimeAsync(500);
  void cart.save({ affectedLines: cart.getLines() });
  answer({ cart: { id: 7, lines: [{ retailerProductId: 1, quantity: 1, type: 2, product: product(1) }] } });
  await vi.advanceTimersByTimeAsync(0);
  expect(cart.lines['10'].finalPriceForView).toBe(10);
});
