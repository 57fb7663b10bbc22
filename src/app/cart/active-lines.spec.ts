import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../testing/cart';
import { OrderEdit } from '../orders/edit/order-edit';
import { ActiveLines, SourceLine } from './active-lines';

const sold = { family: { id: 1, categoriesPaths: [[]] } };

it('when an order is copied to the cart, a dialog lists the products that are no longer sold', () => {
  const { dialog } = createCart();
  // Set on a product once the shopper has opened it. A function can't be cloned.
  const itemsData = { next: () => undefined };
  const apples = { ...sold, isWeighable: true, weight: 0.5, itemsData };
  const weighed: SourceLine = { product: product(1, {}, apples), quantity: 2 };
  const lines = [weighed, { barcode: '729' }, { type: 2 as const, product: product(3) }, { product: product(4) }];
  const copies = TestBed.inject(ActiveLines).getActiveLines(lines);
  expect(copies.map(line => [line.product.id, line.quantity])).toEqual([[1, 4]]);
  expect(weighed.weighableProductUnits).toBe(4);
  expect(dialog.mock.calls[0][0]).toMatchObject({ inputs: { lines: ['barcode: 729', ''] } });
});

it('an order of two crates of apples is copied to the cart as two crates, not as single apples', () => {
  createCart();
  const crate = product(1, { case: { price: 50, items: 6 } }, { ...sold, isWeighable: true, weight: 0.2 });
  const [copy] = TestBed.inject(ActiveLines).getActiveLines({ product: crate, quantity: 2, isCase: true });
  expect(copy.quantity).toBe(2);
});

it.each([
  ['10 if 10 were ordered', { quantity: 1.5, weighableProductUnits: 10 }, 10],
  ['1 if 0.3 kg were ordered', { quantity: 0.3 }, 1],
])('copying an order adds whole pieces if a weighed product is now sold by the piece (%s)', (_, ordered, pieces) => {
  createCart();
  const [copy] = TestBed.inject(ActiveLines).getActiveLines({ product: product(1, {}, sold), ...ordered });
  expect(copy.quantity).toBe(pieces);
});

it('a placed order that the shopper edits keeps products that are no longer sold', () => {
  const { dialog } = createCart();
  TestBed.inject(OrderEdit).order = { id: 1 };
  expect(TestBed.inject(ActiveLines).getActiveLines({ product: product(4), quantity: 3 })).toHaveLength(1);
  expect(dialog).not.toHaveBeenCalled();
});
