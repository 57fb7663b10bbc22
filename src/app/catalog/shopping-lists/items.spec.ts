import { product } from '../../../testing/cart';
import { toListItems } from './items';

const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };

it.each([
  ['one piece for a stored weight, if the product is now sold by the piece', 0.3, {}, 1],
  ['a weight of 0.3 kg, if the product is weighed', 0.3, { isWeighable: true }, 0.3],
  ['two pieces', 2, {}, 2],
])('a list item shows %s', (_, quantity, sold, shown) => {
  const item = { product: product(1, {}, { family, ...sold }), quantity };
  expect(toListItems([item])).toMatchObject([{ quantity: shown }]);
});
