import { createCart } from '../../../testing/cart';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

beforeEach(() => {
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it.each([
  ['is only looked at', { isVisiting: true }],
  ['the shop has taken for who has yet to choose an area', { branchAreaId: 0 }],
])(
  'a branch that %s takes nothing out of the cart that it doesn’t sell, until the shopper orders there',
  async (_, config) => {
    const { cart, requests, state } = createCart({
      config,
      answer: async () => ({ cart: { id: 7, lines: [] } }),
    });
    await pass(1000);
    state.includes.mockReturnValue(true);
    await cart.init();
    const checked = requests.map(({ data }) => !data!.skipActiveProductsValidation && !data!.excludeCouponValidation);
    expect(checked).toEqual([false, true]);
  },
);
