import { TestBed } from '@angular/core/testing';
import { CartRequest, createCart, product } from '../../../testing/cart';

it.each([
  ['with a cart', '7'],
  ['that have yet to begin one', ''],
])('what was added without a connection is added once by all tabs that know of it, %s', async (_name, stored) => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', stored);
  let [isDown, quantity] = [true, stored ? 4 : 0];
  const answer = async ({ data }: CartRequest) => {
    if (isDown) return Promise.reject({ statusCode: 0 });
    for (const each of data?.lines ?? []) if ('quantity' in each) ({ quantity } = each);
    return { cart: { id: 7, lines: quantity ? [{ retailerProductId: 1, quantity, product: product(1) }] : [] } };
  };
  const { cart } = createCart({ answer });
  await cart.addLine({ product: product(1) });
  await vi.advanceTimersByTimeAsync(600);
  dispatchEvent(new Event('pagehide'));
  const others = [1, 2].map(() => {
    TestBed.resetTestingModule();
    return createCart({ answer }).cart;
  });
  // One that the others don't know of.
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
  vi.useRealTimers();
});
