import { CartRequest, createCart, product } from '../../../testing/cart';
import { createOwnInjector } from '../../../testing/device';
import { trackPage } from '../../../testing/page';
import type { ServerLine } from '../types';

let close: () => void;
beforeEach(() => (close = trackPage()));
afterEach(() => {
  close();
  vi.useRealTimers();
});

it.each([
  ['with an existing cart', '7'],
  ['without a cart', ''],
])('a product added offline is saved only once, even if several tabs try to save it (%s)', async (_name, stored) => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', stored);
  let [isDown, quantity] = [true, stored ? 4 : 0];
  const answer = async ({ data }: CartRequest) => {
    if (isDown) return Promise.reject({ statusCode: 0 });
    for (const each of data?.lines ?? []) if ('quantity' in each) ({ quantity } = each);
    return { cart: { id: 7, lines: quantity ? [{ retailerProductId: 1, quantity, product: product(1) }] : [] } };
  };
  const { cart } = createCart({ answer, open: createOwnInjector });
  await cart.addLine({ product: product(1) });
  await vi.advanceTimersByTimeAsync(600);
  dispatchEvent(new Event('pagehide'));
  const others = [1, 2].map(() => createCart({ answer, open: createOwnInjector }).cart);
  // The other tabs don't know of this change.
  cart.plusQuantity(cart.lines['10']);
  isDown = false;
  await vi.advanceTimersByTimeAsync(300_000);
  const expected = stored ? 6 : 2;
  expect(quantity).toBe(expected);
  for (const each of [cart, ...others]) {
    await each.init();
    expect(each.lines['10'].quantity).toBe(expected);
  }
  expect(quantity).toBe(expected);
});

describe('a product that couldn’t be saved at first', () => {
  const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
  let isDown: boolean;
  let there: Map<number, number>;
  const answer = async ({ data }: CartRequest) => {
    if (isDown) return Promise.reject({ statusCode: 503 });
    for (const each of (data?.lines ?? []) as (ServerLine & { delete?: true })[]) {
      if (each.delete) there.delete(each.retailerProductId!);
      else there.set(each.retailerProductId!, each.quantity);
    }
    const lines = [...there].map(([id, quantity]) => ({ retailerProductId: id, quantity, product: product(id) }));
    return { cart: { id: 7, lines } };
  };
  const openTab = () => createCart({ answer, open: createOwnInjector }).cart;

  beforeEach(() => {
    vi.useFakeTimers();
    localStorage.clear();
    localStorage.setItem('serverCartId', '7');
    isDown = false;
    there = new Map([[1, 1]]);
  });

  it('is added only once, even if the shopper opens two new tabs', async () => {
    const cart = openTab();
    await pass(0);
    isDown = true;
    await cart.addLine({ product: product(2) });
    await pass(600);
    close();
    isDown = false;
    const tabs = [openTab(), openTab()];
    await pass(20_000);
    expect([...there]).toEqual([
      [1, 1],
      [2, 1],
    ]);
    for (const tab of tabs) expect(Object.keys(tab.lines)).toEqual(['10', '20']);
  });

  it('stays in the cart when another tab changes another product', async () => {
    const [second, first] = [openTab(), openTab()];
    await pass(0);
    isDown = true;
    await first.addLine({ product: product(2) });
    await pass(600);
    isDown = false;
    await pass(5000);
    expect(there.get(2)).toBe(1);
    second.plusQuantity(second.lines['10']);
    dispatchEvent(new Event('pagehide'));
    await pass(20_000);
    expect([...there]).toEqual([
      [1, 2],
      [2, 1],
    ]);
  });
});
