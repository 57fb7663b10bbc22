import { product } from '../../testing/cart';
import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { getCashbackLabel, isSingleItemSpecial, productHasClubSpecial } from './running-specials';
import { getProductUnit } from './sale-unit';

const use = (retailer: object) =>
  setDisplay({
    language: EnLanguage,
    retailerCulture: 'en',
    defaultWeightUnitNames: { 2: 'kg' },
    retailer: { currencySymbol: '$', ...retailer },
  });

it('shows grams instead of kilograms if a product is sold in steps of 100 g', () => {
  use({});
  const unit = (more: object, soldBy?: 'Unit' | 'Weight') =>
    getProductUnit(product(1, {}, { isWeighable: true, ...more }), soldBy)?.names.en[0];
  expect(unit({})).toBe('kg');
  expect(unit({ unitResolution: 0.1 })).toBe('g');
  expect(unit({ weight: 0.3 })).toBeUndefined();
  expect(unit({ weight: 0.3 }, 'Weight')).toBe('kg');
});

it('a special is valid between its start and its end, in local time', () => {
  vi.useFakeTimers({ now: new Date(2030, 0, 5, 12) });
  const special = (startDate: string, endDate: string) => ({
    specials: [{ id: 1, startDate, endDate, loyaltyClubsIds: [1] }],
  });
  expect(productHasClubSpecial(special('2030-01-05T11:59:59Z', '2030-01-05T12:00:01Z'))).toBe(true);
  expect(productHasClubSpecial(special('2030-01-05T12:00:00Z', '2030-01-06T00:00:00Z'))).toBe(false);
  expect(productHasClubSpecial(special('2030-01-01T00:00:00Z', '2030-01-05T12:00:00Z'))).toBe(false);
  vi.useRealTimers();
});

it('a special isn’t for a single product if the shopper buys one product and gets another cheaper', () => {
  const levels = (bought: number, given: number) => [
    { purchases: [{ products: [product(bought)] }], gifts: [{ products: [product(given)] }] },
  ];
  expect(isSingleItemSpecial({ id: 1, item: product(1), levels: levels(1, 1) })).toBe(true);
  expect(isSingleItemSpecial({ id: 1, item: product(1), levels: levels(1, 2) })).toBe(false);
  expect(isSingleItemSpecial({ id: 1, levels: levels(1, 1) })).toBe(false);
});

it('if a loyalty point is worth $2, writes “Get $20.00 back” for ten points', () => {
  use({});
  expect(getCashbackLabel('Get ${2} back', 10)).toBe('Get $20.00 back');
  expect(getCashbackLabel('Get more', 10)).toBe('Get more');
});
