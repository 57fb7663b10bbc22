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
  ['US', 'lb', 'us'],
  ['metric', 'ק"ג', 'eu'],
  ['metric', 'unheard of', 'eu'],
])('uses %s units if the retailer’s weight unit is "%s"', (_, unit, group) => {
  use(unit);
  expect(getGroup()?.name).toBe(group);
});

it.each<[string, Parameters<typeof qvUnits>, string]>([
  ['1.5 with one decimal', [1.5], '1.5'],
  ['1.256 with only two decimals', [1.256], '1.26'],
  ['2 without decimals', [2], '2'],
  ['0 g as an empty text', [0, 'g'], ''],
  ['1500 g as "1500 g"', [1500, 'g'], '1500 g'],
  [
    '1500 g as "1.5kg" if the caller allows another unit',
    [1500, 'g', { convertInGroup: true, separator: '' }],
    '1.5kg',
  ],
  ['0.25 kg as "250 g" if the caller allows another unit', [0.25, 'kg', { convertInGroup: true }], '250 g'],
  ['1 lb as "453.59 g"', [1, 'lb'], '453.59 g'],
  ['0.25 kg as "250 г" in Russian', [0.25, 'kg', { to: 'g', language: 'ru' }], '250 г'],
  ['3 boxes as "3 boxes"', [3, 'boxes'], '3 boxes'],
  ['12 units as "12 units"', [12, 'units'], '12 units'],
])('writes %s', (_, amount, text) => expect(qvUnits(...amount)).toBe(text));

it.each<[string, string, Language, string[]]>([
  ['English', 'unit', EnLanguage, ['1 unit', '12 units']],
  ['Spanish', 'unidad', EsLanguage, ['1 unidad', '12 unidades']],
  ['French', 'pièces', FrLanguage, ['1 pièce', '12 pièces']],
  ['Hebrew', 'ליברה', HeLanguage, ['1 ליברה', '12 ליברות']],
  ['Russian', 'унция', RuLanguage, ['1 унция', '12 унций']],
  ['Arabic', 'وحدة', ArLanguage, ['1 وحدة', '12 وحدة']],
  ['Arabic', 'وحدات', ArLanguage, ['1 وحدة', '12 وحدة']],
])('in %s, the number decides between the singular and the plural of "%s"', async (_, unit, language, texts) => {
  await loadTexts(language);
  use('lb', language);
  expect([1, 12].map(count => qvUnits(count, unit))).toEqual(texts);
});

it('doesn’t convert a weight to a volume', () => {
  expect(convert(2, 'kg', { to: 'ml' }).value).toBe(2);
});

it.each<[string, Parameters<typeof qvUnitsPrice>, string, Language?, Partial<RetailerSettings>?]>([
  ['the price per 100 g if the size of the product is in grams', [10, 500, 'g'], '$2.00 per 100 g'],
  [
    'the price per kilogram if the retailer wants that',
    [10, 500, 'g'],
    '$20.00 per kg',
    EnLanguage,
    { displayedPriceMeasureUnit: '1000' },
  ],
  ['the price per 100 gram if the product’s data say “gram”', [10, 1, 'gram'], '$1000.00 per 100 gram'],
  [
    'the price per kilogram in Hebrew',
    [10, 500, 'גרם'],
    '$20.00 לק"ג',
    HeLanguage,
    { displayedPriceMeasureUnit: '1000' },
  ],
  ['the price per item of a pack', [6, 12, 'units', 'en', '1'], '$0.50 per unit'],
  ['the price per item in French', [6, 12, 'unité', 'fr'], "$0.50 l'unité", FrLanguage],
  ['the price per 10 items in French', [6, 12, 'unité', 'fr', '10'], "$5.00 10 l'unité", FrLanguage],
  ['no unit price for a single item', [6, 1, 'unit'], ''],
  ['the price per 100 meters', [6, 30, 'm'], '$20.00 per 100 m'],
  ['the price per meter', [6, 30, 'm', 'en', '', '1'], '$0.20 per 1 m'],
  ['no unit price for an unknown unit', [6, 30, 'boxes'], ''],
  ['no unit price for a product without a price', [0, 30, 'g'], ''],
])('shows %s', (_, price, text, language, retailer) => {
  use('kg', language, retailer);
  expect(qvUnitsPrice(...price)).toBe(text);
});

it('returns no unit price before the retailer’s units are known', () => {
  setDisplay({ language: EnLanguage, retailerCulture: 'en' });
  expect(normalizePrice(10, 500, 'g')).toBeUndefined();
});

it('formats a unit price as "$2.00 per bag"', () => expect(qvDynamicUnitsPrice(2, 'bag')).toBe('$2.00 per bag'));
