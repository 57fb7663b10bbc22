import { createCart, product } from '../../testing/cart';
import { beginNextCart } from './ordered-cart';

it('if only 2 of 3 pieces were ordered, the third goes into the next cart, with a new delivery fee', async () => {
  const { cart } = createCart({ config: { retailer: { settings: { includeDeliveryFeeInCart: true } } } });
  await cart.addLine({ product: product(1), quantity: 3 });
  beginNextCart(cart, { 10: 2 });
  await vi.waitFor(() => expect(cart.lines).toMatchObject({ 10: { quantity: 1 }, '-10': { areaId: 101 } }));
});

it('products that were added too late for the order keep their comments in the next cart', async () => {
  const { cart } = createCart();
  const wishes = { productPropertyValueId: 5, comments: 'thin', metaData: { list: 2 } };
  await cart.addLine({ product: product(1), quantity: 3, ...wishes });
  await cart.addLine({ product: product(2), quantity: 1, type: 4 });
  beginNextCart(cart, { 10: 2 });
  await vi.waitFor(() => expect(cart.lines).toMatchObject({ 10: { ...wishes, quantity: 1 }, 20: { type: 4 } }));
});
