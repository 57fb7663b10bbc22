import { createCart, product } from '../../testing/cart';
import { beginNextCart } from './ordered-cart';

it('what is more than was ordered begins the next cart, with its delivery fee', async () => {
  const { cart } = createCart({ config: { retailer: { settings: { includeDeliveryFeeInCart: true } } } });
  await cart.addLine({ product: product(1), quantity: 3 });
  beginNextCart(cart, { 10: 2 });
  await vi.waitFor(() => expect(cart.lines).toMatchObject({ 10: { quantity: 1 }, '-10': { areaId: 101 } }));
});
