import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../testing/cart';
import { QvUnitWeight } from './unit-weight';

it('switching a product from weight to units rounds its quantity up, from 1.2 kg to two units', async () => {
  const { cart, told } = createCart();
  const pears = product(1, {}, { isWeighable: true, weight: 0.2, productDisplayModeId: 3, soldBy: 'Weight' });
  const line = (await cart.addLine({ product: pears, quantity: 1.2 }, 'Weight'))!;
  const fixture = TestBed.createComponent(QvUnitWeight);
  fixture.componentRef.setInput('product', pears);
  fixture.componentRef.setInput('cartLine', line);
  fixture.detectChanges();
  const [units, kilograms] = fixture.nativeElement.querySelectorAll('button');
  const state = () => [line.quantity, line.soldBy, pears.soldBy];

  units.click();
  expect(state()).toEqual([2, 'Unit', 'Unit']);
  expect(told.map(([name]) => name)).toEqual(expect.arrayContaining(['setSoldBy', 'cart.lines.quantityChanged']));
  told.length = 0;
  units.click();
  expect(told).toEqual([]);
  kilograms.click();
  expect(state()).toEqual([2, 'Weight', 'Weight']);
});

it('the button for weight is selected after another device has switched the product to weight', async () => {
  const { cart } = createCart();
  const pears = product(1, {}, { isWeighable: true, weight: 0.2, productDisplayModeId: 3, soldBy: 'Unit' });
  const line = (await cart.addLine({ product: pears, quantity: 1 }, 'Unit'))!;
  const fixture = TestBed.createComponent(QvUnitWeight);
  fixture.componentRef.setInput('product', pears);
  fixture.componentRef.setInput('cartLine', line);
  line.soldBy = 'Weight';
  fixture.detectChanges();
  const pressed = () =>
    [...fixture.nativeElement.querySelectorAll('button')].map(each => each.getAttribute('aria-pressed'));
  expect(pressed()).toEqual(['false', 'true']);
  await Promise.resolve();
  expect(pears.soldBy).toBe('Weight');
  fixture.nativeElement.querySelector('button').click();
  expect(line.soldBy).toBe('Unit');
});
