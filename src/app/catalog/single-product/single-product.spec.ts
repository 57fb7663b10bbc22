import type { Product, ProductImage } from '../../product/product';
import { nutritionFacts } from './nutrition';
import { sortedPictures } from './pictures';
import { pricingMethods } from './pricing';
import { detailSections } from './product-details/sections';

it.each<[string, Product['branch'], number[]]>([
  ['only by the piece if there is no pack or case', { regularPrice: 5 }, [1]],
  ['by the piece or by the case', { regularPrice: 5, case: { price: 50 } }, [1, 3]],
  ['only by the case if a case costs the same as a piece', { regularPrice: 5, case: { price: 5 } }, [3]],
  ['by the piece or by the pack', { regularPrice: 5, packQuantity: 4 }, [1, 2]],
])('sells a product %s', (_how, branch, methods) => {
  expect(pricingMethods({ id: 1, branch }).map(({ val }) => val)).toEqual(methods);
});

it('shows a product’s default picture before its other pictures', () => {
  const picture = (id: number, more?: Partial<ProductImage>) => ({ id, url: `${id}`, ...more });
  const images = [picture(9), picture(8), picture(3, { sort: 1 }), picture(2, { sort: 0 })];
  const sorted = sortedPictures({ id: 1, image: picture(5, { isDefault: true }), images });
  expect(sorted.map(({ id }) => id)).toEqual([5, 2, 3, 8, 9]);
});

it.each([
  ['25% of the sodium', 'Sodium', 600, '25'],
  ['0% of the fat', 'TotalFat', 0, '0'],
  ['no percentage for protein, which has no recommended amount', 'Protein', 10, undefined],
])('shows how much of the recommended daily amount a product contains: %s', (_case, name, value, dailyVal) => {
  const [fact] = Object.values(nutritionFacts({ id: 1, nutritionFacts: [{ nutritionFact: { name }, value }] }));
  expect(fact.dailyVal).toBe(dailyVal);
});

it('shows sugars in grams if the product’s data contain no unit', () => {
  const facts = [{ nutritionFact: { name: 'Sugars' }, value: 4 }];
  expect(nutritionFacts({ id: 1, nutritionFacts: facts })['sugars'].unitOfMeasure).toEqual({ names: { 2: 'g' } });
});

it.each([
  ['null', 'null'],
  ['an object instead of a list', '{"a":1}'],
  ['a list that contains only null', '[null]'],
  ['broken JSON', '{'],
])('shows no product details if their data are %s', (_case, attributesList) => {
  const nothing = { metaData: null, dimensions: null, nutritionFacts: null, data: { 2: { attributesList } } };
  const product = { id: 1, ...nothing } as unknown as Product;
  expect(detailSections(product, false)).toEqual([]);
  expect(nutritionFacts(product)).toEqual({});
});

it('shows a product’s attributes even if their names and values are numbers', () => {
  const data = { 2: { attributesList: '[{"key":2026,"value":0}]' } };
  const [{ facts }] = detailSections({ id: 1, data }, false);
  expect(facts).toEqual([{ title: '2026', text: '0' }]);
});
