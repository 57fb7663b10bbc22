import { product } from '../../../testing/cart';
import { toListItems } from './items';

const family = { id: 1, categoriesPaths: [[{ id: 1 }]] };

it.each([
  ['0.3 becomes 1 piece', 0.3, {}, 1],
  ['0.3 kg stays for a weighed product', 0.3, { isWeighable: true }, 0.3],
  ['2 pieces stay', 2, {}, 2],
])('a list shows only whole pieces, unless the product is weighed: %s', (_, quantity, sold, shown) => {
  const item = { product: product(1, {}, { family, ...sold }), quantity };
  expect(toListItems([item])).toMatchObject([{ quantity: shown }]);
});
