import { createCart } from '../../../testing/cart';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it('a branch that is only looked at takes nothing out of the cart that it doesn’t sell, until the shopper orders there', async () => {
  const { cart, requests, state } = createCart({
    config: { isVisiting: true },
    answer: async () => ({ cart: { id: 7, lines: [] } }),
  });
  await pass(1000);
  state.includes.mockReturnValue(true);
  await cart.init();
  const checked = requests.map(({ data }) => !data!.skipActiveProductsValidation && !data!.excludeCouponValidation);
  expect(checked).toEqual([false, true]);
});
