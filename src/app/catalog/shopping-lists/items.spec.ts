import { product } from '../../../testing/cart';
import { toListItems } from './items';

const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };

it.each([
  ['1 piece instead of 0.3 pieces', 0.3, {}, 1],
  ['0.3 kg of a weighed product', 0.3, { isWeighable: true }, 0.3],
  ['2 pieces', 2, {}, 2],
])('a shopping list shows %s', (_, quantity, sold, shown) => {
  const item = { product: product(1, {}, { family, ...sold }), quantity };
  expect(toListItems([item])).toMatchObject([{ quantity: shown }]);
});
