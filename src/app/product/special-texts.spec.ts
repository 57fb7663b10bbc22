import { setDisplay } from '../frame/filters/display';
import { EnLanguage, FrLanguage } from '../translations/languages';
import type { Special } from './special';
import { specialLimit, specialTag } from './special-texts';

it('tells the limit of a special in another language if there is no text in the shopper’s', () => {
  setDisplay({ language: FrLanguage, retailerCulture: 'en' });
  const special: Special = { id: 1, names: { 2: { limitText: 'Up to 2 times an order' } } };
  expect(specialLimit(special)).toBe('Up to 2 times an order');
});

it('shows the name of a special on its badge if the retailer has given it no short text', () => {
  setDisplay({ language: EnLanguage, retailerCulture: 'en' });
  const names = { name: 'Yoghurts: 4 for 10', promotionTag: '' };
  expect(specialTag({ id: 1, names: { 2: names } })).toBe('Yoghurts: 4 for 10');
  expect(specialTag({ id: 1, names: { 2: { ...names, promotionTag: '4 for 10' } } })).toBe('4 for 10');
});
