import {
  ArLanguage,
  EnLanguage,
  EsLanguage,
  FrLanguage,
  HeLanguage,
  Language,
  RuLanguage,
  loadTexts,
} from '../../translations/languages';
import type { RetailerSettings } from '../../frame/config/types';
import { setDisplay } from '../../frame/filters/display';
import { qvUnits } from './amount';
import { convert, getGroup } from './convert';
import { QV_UNITS } from './table';
import { normalizePrice, qvDynamicUnitsPrice, qvUnitsPrice } from './unit-price';

const use = (unit = 'kg', language: Language = EnLanguage, retailer: Partial<RetailerSettings> = {}) =>
  setDisplay({
    language,
    retailerCulture: 'en',
    retailer: { currencySymbol: '$', ...retailer },
    defaultWeightUnitNames: { 2: unit },
  });
beforeEach(() => use());

it('finds each unit by all its names in every language', () => {
  for (const group of Object.values(QV_UNITS.GROUPS)) {
    for (const { units } of Object.values(group)) {
      for (const unit of units) {
        for (const names of Object.values(unit.names)) {
          for (const name of names) expect(QV_UNITS.BY_NAME[name.toLowerCase()], name).toBe(unit);
        }
      }
    }
  }
});

it.each([
  ['ק"ג', 'eu'],
  ['lb', 'us'],
  ['unheard of', 'eu'],
])('uses metric or US units, depending on the retailer’s weight unit: "%s"', (unit, group) => {
  use(unit);
  expect(getGroup()?.name).toBe(group);
});

it.each<[Parameters<typeof qvUnits>, string]>([
  [[1.5], '1.5'],
  [[1.256], '1.26'],
  [[2], '2'],
  [[0, 'g'], ''],
  [[1500, 'g'], '1500 g'],
  [[1500, 'g', { convertInGroup: true, separator: '' }], '1.5kg'],
  [[0.25, 'kg', { convertInGroup: true }], '250 g'],
  [[1, 'lb'], '453.59 g'],
  [[0.25, 'kg', { to: 'g', language: 'ru' }], '250 г'],
  [[3, 'boxes'], '3 boxes'],
  [[12, 'units'], '12 units'],
])('formats an amount and its unit as $1', (amount, text) => expect(qvUnits(...amount)).toBe(text));

it.each<[Language, string, string[]]>([
  [EnLanguage, 'unit', ['1 unit', '12 units']],
  [EsLanguage, 'unidad', ['1 unidad', '12 unidades']],
  [FrLanguage, 'pièces', ['1 pièce', '12 pièces']],
  [HeLanguage, 'ליברה', ['1 ליברה', '12 ליברות']],
  [RuLanguage, 'унция', ['1 унция', '12 унций']],
  [ArLanguage, 'وحدة', ['1 وحدة', '12 وحدة']],
  [ArLanguage, 'وحدات', ['1 وحدة', '12 وحدة']],
])('uses the singular or the plural of a unit, depending on the number: $1 ($name)', async (language, unit, texts) => {
  await loadTexts(language);
  use('lb', language);
  expect([1, 12].map(count => qvUnits(count, unit))).toEqual(texts);
});

it('doesn’t convert a weight to a volume', () => {
  expect(convert(2, 'kg', { to: 'ml' }).value).toBe(2);
});

it.each<[string, Parameters<typeof qvUnitsPrice>, string, Language?, Partial<RetailerSettings>?]>([
  ['per 100 g', [10, 500, 'g'], '$2.00 per 100 g'],
  ['per kilogram', [10, 500, 'g'], '$20.00 per kg', EnLanguage, { displayedPriceMeasureUnit: '1000' }],
  ['with the product’s own word for the unit', [10, 1, 'gram'], '$1000.00 per 100 gram'],
  ['per kilogram in Hebrew', [10, 500, 'גרם'], '$20.00 לק"ג', HeLanguage, { displayedPriceMeasureUnit: '1000' }],
  ['per item of a pack', [6, 12, 'units', 'en', '1'], '$0.50 per unit'],
  ['per item in French', [6, 12, 'unité', 'fr'], "$0.50 l'unité", FrLanguage],
  ['per 10 items in French', [6, 12, 'unité', 'fr', '10'], "$5.00 10 l'unité", FrLanguage],
  ['none for a single item', [6, 1, 'unit'], ''],
  ['per 100 meters', [6, 30, 'm'], '$20.00 per 100 m'],
  ['per meter', [6, 30, 'm', 'en', '', '1'], '$0.20 per 1 m'],
  ['none for an unknown unit', [6, 30, 'boxes'], ''],
  ['none without a price', [0, 30, 'g'], ''],
])('shows the unit price of a product: %s', (_, price, text, language, retailer) => {
  use('kg', language, retailer);
  expect(qvUnitsPrice(...price)).toBe(text);
});

it('returns no unit price before the retailer’s units are known', () => {
  setDisplay({ language: EnLanguage, retailerCulture: 'en' });
  expect(normalizePrice(10, 500, 'g')).toBeUndefined();
});

it('formats a unit price as "$2.00 per bag"', () => expect(qvDynamicUnitsPrice(2, 'bag')).toBe('$2.00 per bag'));
