import { product } from '../../testing/cart';
import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { isNeedToShowOutOfStockLabel, isProductOutOfStock, isSellOnDate } from './stock';

const use = (retailer: object) =>
  setDisplay({
    language: EnLanguage,
    retailerCulture: 'en',
    defaultWeightUnitNames: { 2: 'kg' },
    retailer: { currencySymbol: '$', ...retailer },
  });
const family = { id: 1, categoriesPaths: [[]] };

describe('a cart line', () => {
  it.each([
    ['is available if the branch sells the product', {}, {}, false],
    ['is out of stock if its product is out of stock', { isOutOfStock: true }, {}, true],
    ['is out of stock if the branch no longer shows the product', { isVisible: false }, {}, true],
    ['is out of stock if it counts cases, but the product isn’t sold by the case', {}, { isCase: true }, true],
    ['is always available if the shopper typed it as free text', { isActive: false }, { isPseudo: true }, false],
    ['is always available if it is a coupon', { isActive: false }, { type: 3 as const }, false],
  ])('%s', (_name, branch, more, expected) => {
    const line = { type: 1 as const, product: product(1, branch, { family }), ...more };
    use({});
    expect([isProductOutOfStock(line), isNeedToShowOutOfStockLabel(line)]).toEqual([expected, false]);
    use({ settings: { doNotRemoveTemporarilyMissingItems: true } });
    expect([isProductOutOfStock(line), isNeedToShowOutOfStockLabel(line)]).toEqual([false, expected]);
  });
});

describe('a product that is sold only on certain days', () => {
  const start = '2030-01-06T00:00:00Z';
  const range = { sellDaysType: 2, sellDaysUnavailableDateRange: { start, end: start } };
  it.each([
    ['isn’t sold on other weekdays', { sellDaysType: 1, sellDaysAvailableWeekdays: [1, 2, 3] }, {}, false],
    ['is sold on those weekdays', { sellDaysType: 1, sellDaysAvailableWeekdays: [0] }, {}, true],
    ['isn’t sold at the first and last moment of a sales ban', range, {}, false],
    ['is sold during a sales ban that is switched off', { ...range, isActive: false }, {}, true],
    ['counts as available if the shopper has removed it', range, { removed: true }, true],
  ])('%s', (_name, tag, more, expected) => {
    const productTagsData = [{ id: 1, typeId: 9, isActive: true, ...tag }];
    const line = { product: product(1, {}, { productTagsData }), quantity: 1, ...more };
    expect(isSellOnDate(line, new Date(start), 0)).toBe(expected);
  });
});
