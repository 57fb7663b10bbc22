import { product } from '../../testing/cart';
import { useDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { isNeedToShowOutOfStockLabel, isProductOutOfStock, isSellOnDate } from './stock';

const use = (retailer: object) =>
  useDisplay({
    language: EnLanguage,
    retailerCulture: 'en',
    defaultWeightUnitNames: { 2: 'kg' },
    retailer: { currencySymbol: '$', ...retailer },
  });
const family = { id: 1, categoriesPaths: [[]] };

describe('a line of a product that can’t be had', () => {
  it.each([
    ['is sold', {}, {}, false],
    ['is out of stock', { isOutOfStock: true }, {}, true],
    ['has left the branch', { isVisible: false }, {}, true],
    ['isn’t sold by the case', {}, { isCase: true }, true],
    ['is a free text', { isActive: false }, { isPseudo: true }, false],
    ['is a coupon', { isActive: false }, { type: 3 as const }, false],
  ])('%s', (_name, branch, more, expected) => {
    const line = { type: 1 as const, product: product(1, branch, { family }), ...more };
    use({});
    expect([isProductOutOfStock(line), isNeedToShowOutOfStockLabel(line)]).toEqual([expected, false]);
    use({ settings: { doNotRemoveTemporarilyMissingItems: true } });
    expect([isProductOutOfStock(line), isNeedToShowOutOfStockLabel(line)]).toEqual([false, expected]);
  });
});

describe('sell dates', () => {
  const start = '2030-01-06T00:00:00Z';
  const range = { sellDaysType: 2, sellDaysUnavailableDateRange: { start, end: start } };
  it.each([
    ['a day that isn’t listed', { sellDaysType: 1, sellDaysAvailableWeekdays: [1, 2, 3] }, {}, false],
    ['a listed day', { sellDaysType: 1, sellDaysAvailableWeekdays: [0] }, {}, true],
    ['the very moment at which a ban starts and ends', range, {}, false],
    ['a ban that is switched off', { ...range, isActive: false }, {}, true],
    ['a line that was taken out', range, { removed: true }, true],
  ])('%s', (_name, tag, more, expected) => {
    const productTagsData = [{ id: 1, typeId: 9, isActive: true, ...tag }];
    const line = { product: product(1, {}, { productTagsData }), quantity: 1, ...more };
    expect(isSellOnDate(line, new Date(start), 0)).toBe(expected);
  });
});
