import { setDisplay } from '../frame/filters/display';
import { FrLanguage } from '../translations/languages';
import type { Special } from './special';
import { specialLimit } from './special-texts';

it('tells the limit of a special in another language if there is no text in the shopper’s', () => {
  setDisplay({ language: FrLanguage, retailerCulture: 'en' });
  const special: Special = { id: 1, names: { 2: { limitText: 'Up to 2 times an order' } } };
  expect(specialLimit(special)).toBe('Up to 2 times an order');
});
