import type { CartLine } from '../cart/types';
import type { RetailerSettings } from '../frame/config/types';
import { roundCurrency } from '../frame/filters/currency';
import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import {
  cartLineQuantity,
  productImages,
  productName,
  productWeight,
  regularPrice,
  salePrice,
  unitNames,
} from './filters';

const use = (retailer?: Partial<RetailerSettings>) =>
  setDisplay({ language: EnLanguage, retailerCulture: 'en', retailer, defaultWeightUnitNames: { 2: 'kg' } });

beforeEach(() => use());

const branch = { regularPrice: 11.7, salePrice: 10, linkedProductPrice: 0.3, taxAmount: 0.17 };
const milk = { names: { 2: { short: 'Milk' } }, weight: 500, unitOfMeasure: { names: { 2: 'ml' } }, branch };
const cases = { ...milk, branch: { ...branch, case: { price: 60, items: 6 } } };
const apples = { isWeighable: true };
const melon = { isWeighable: true, weight: 1.5 };

it('shows prices with or without tax, as the retailer’s settings say', () => {
  const prices = () => [regularPrice(milk), salePrice(milk)].map(price => roundCurrency(price));
  expect(prices()).toEqual([11.7, 10]);
  use({ isRegularPriceWithTax: true, includeTaxInPrice: false });
  expect(prices()).toEqual([10, 8.55]);
  use({ includeTaxInPrice: true });
  expect(prices()).toEqual([13.69, 11.7]);
});

it('the price of a case includes the deposit, unless the caller wants it without', () => {
  expect(regularPrice(cases, true)).toBe(60);
  expect(regularPrice(cases, true, true)).toBeCloseTo(58.2);
  expect(regularPrice(milk, true, true)).toBeCloseTo(11.4);
  expect(regularPrice({})).toBe(0);
});

it.each<[string, Parameters<typeof productWeight>, string]>([
  ['one bottle as "500 ml"', [milk], '500 ml'],
  ['three bottles as "1500ml"', [milk, false, '', 3], '1500ml'],
  ['a pack of six bottles as "6×500 ml"', [{ ...milk, numberOfItems: 6 }], '6×500 ml'],
  ['a case of six bottles as "3000 ml"', [cases, true], '3000 ml'],
  ['0.25 kg of apples as "250 g"', [apples, false, undefined, 0.25], '250 g'],
  ['two melons of 1.5 kg as "3 kg"', [melon, false, undefined, 2, 'Unit'], '3 kg'],
  ['2 kg of melons as "2 kg"', [melon, false, undefined, 2, 'Weight'], '2 kg'],
  ['no bottles as "0"', [milk, false, undefined, 0], '0'],
  ['a missing product as an empty text', [null], ''],
])('writes the size of %s', (_, product, text) => expect(productWeight(...product)).toBe(text));

it.each<[string, Partial<CartLine>, string | number]>([
  ['a number without a unit if the product is sold by the piece', { product: { id: 1 }, quantity: 2 }, 2],
  ['a weight if the product is weighed', { product: { id: 1, ...apples }, quantity: 1.5 }, '1.5 kg'],
  ['a number without a unit if each item has a known weight', { product: { id: 1, ...melon }, quantity: 2 }, 2],
  ['0 if the product is out of stock', { product: { id: 1 }, quantity: 2, isProductOutOfStock: true }, 0],
])('writes the quantity of a product in the cart as %s', (_case, line, text) =>
  expect(cartLineQuantity(line as CartLine)).toBe(text),
);

it('adds the size of a case to the product’s name', () => {
  expect(productName(cases, true)).toBe('Milk - Case of 6');
  expect(productName(milk, true)).toBe('Milk - Case');
  expect(unitNames(apples)).toEqual({ 2: 'kg' });
  expect(unitNames(milk)).toEqual({ 2: 'ml' });
});

it('returns hidden ("silent") pictures only if the caller asks for them', () => {
  const product = { image: { url: 'a', isSilent: true }, images: [{ url: 'b' }, { url: '' }] };
  expect(productImages(product)).toEqual([{ url: 'b' }]);
  expect(productImages(product, true)).toHaveLength(2);
});
