import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../testing/cart';
import { ExternalCartService } from './external-cart-service';

it('adds the exact weight in a link, such as 1/8 lb', async () => {
  const cheese = product(1, {}, { localBarcode: '1001', isWeighable: true });
  createCart({ answer: async () => ({ products: [cheese] }) as never });
  const { cartLines } = await TestBed.inject(ExternalCartService).createProductsList('1001,0.125');
  expect(cartLines[0].quantity).toBe(0.125);
});

it('converts a weight in a link to pieces if the cart, which is loaded later, counts the product in pieces', async () => {
  const tomato = () => product(1, {}, { localBarcode: '1001', isWeighable: true, weight: 0.15 });
  const { cart } = createCart({ answer: async () => ({ products: [tomato()] }) as never });
  const { cartLines } = await TestBed.inject(ExternalCartService).createProductsList('1001,0.6');
  expect(cartLines[0]).toMatchObject({ quantity: 0.6, product: { soldBy: 'Weight' } });
  await cart.addLine({ product: tomato(), quantity: 3 }, 'Unit');
  expect(cartLines[0]).toMatchObject({ quantity: 4, product: { soldBy: 'Unit' } });
});
