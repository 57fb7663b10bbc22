import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import { OrderEdit } from '../orders/edit/order-edit';
import { ActiveLines, SourceLine } from './active-lines';

const sold = { family: { id: 1, categoriesPaths: [[]] } };

it('copies lines that can be had and names the others', () => {
  const { dialog } = createCart();
  // As it is once the shopper has looked at it.
  const itemsData = { next: () => undefined };
  const apples = { ...sold, isWeighable: true, weight: 0.5, itemsData };
  const weighed: SourceLine = { product: product(1, {}, apples), quantity: 2 };
  const lines = [weighed, { barcode: '729' }, { type: 2 as const, product: product(3) }, { product: product(4) }];
  const copies = TestBed.inject(ActiveLines).getActiveLines(lines);
  expect(copies.map(line => [line.product.id, line.quantity])).toEqual([[1, 4]]);
  expect(weighed.weighableProductUnits).toBe(4);
  expect(dialog.mock.calls[0][0]).toMatchObject({ inputs: { lines: ['barcode: 729', ''] } });
});

it('a case of what is weighed by the piece stays one case', () => {
  createCart();
  const crate = product(1, { case: { price: 50, items: 6 } }, { ...sold, isWeighable: true, weight: 0.2 });
  const [copy] = TestBed.inject(ActiveLines).getActiveLines({ product: crate, quantity: 2, isCase: true });
  expect(copy.quantity).toBe(2);
});

it.each([
  ['as many pieces as were weighed', { quantity: 1.5, weighableProductUnits: 10 }, 10],
  ['a whole piece of what was ordered by weight', { quantity: 0.3 }, 1],
])('what is sold by the piece alone by now comes as %s', (_, ordered, pieces) => {
  createCart();
  const [copy] = TestBed.inject(ActiveLines).getActiveLines({ product: product(1, {}, sold), ...ordered });
  expect(copy.quantity).toBe(pieces);
});

it('takes all lines of an order in edit', () => {
  const { dialog } = createCart();
  TestBed.inject(OrderEdit).order = { id: 1 };
  expect(TestBed.inject(ActiveLines).getActiveLines({ product: product(4), quantity: 3 })).toHaveLength(1);
  expect(dialog).not.toHaveBeenCalled();
});
