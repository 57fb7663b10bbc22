import { createCart, product } from '../../../testing/cart';
import type { ServerCartAnswer } from '../types';

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
});
afterEach(() => vi.useRealTimers());

it('if a product is now sold by weight, the weight of its former pack no longer affects the price', async () => {
  const pack = product(1, {}, { weight: 250 });
  const sold = [pack, product(1, {}, { isWeighable: true })];
  const answer = async () => ({
    cart: { id: 7, lines: [{ retailerProductId: 1, quantity: 4, product: sold.shift() }] },
  });
  const { cart } = createCart({ answer });
  await vi.advanceTimersByTimeAsync(0);
  const line = cart.lines['10'];
  const shown = Object.assign(line.product, { isCaseMode: true });
  await cart.init();
  expect(line.finalPriceForView).toBe(40);
  expect(line.product).toBe(shown);
  expect(shown.isCaseMode).toBe(true);
});

it('shows a product’s price as soon as the back end returns it, even if the line has to be sent again', async () => {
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

it.each([
  ['300 g', 0.3, undefined, 1],
  ['three pieces of 300 g', 0.9, 3, 3],
])(
  'if a weighed product is now sold by the piece, the cart gets whole pieces instead of its weight (%s)',
  async (_, quantity, units, pieces) => {
    const weighed = { retailerProductId: 1, quantity, weighableProductUnits: units, product: product(1) };
    const { cart, requests } = createCart({ answer: async () => ({ cart: { id: 7, lines: [weighed] } }) });
    await vi.advanceTimersByTimeAsync(0);
    expect(cart.lines['10'].quantity).toBe(pieces);
    await cart.init();
    expect(requests[1].data!.lines).toMatchObject([{ retailerProductId: 1, quantity: pieces }]);
  },
);

it('converts a weight from the back end to units if the shopper buys the product by unit', async () => {
  const grapes = product(1, {}, { isWeighable: true, weight: 0.3, productDisplayModeId: 3 });
  const line = { retailerProductId: 1, quantity: 0.9, weighableProductUnits: 3, product: grapes };
  const { cart } = createCart({ answer: async () => ({ cart: { id: 7, lines: [line] } }) });
  await vi.advanceTimersByTimeAsync(0);
  expect(cart.lines['10']).toMatchObject({ quantity: 3, soldBy: 'Unit', finalPriceWithTax: 9 });
});
