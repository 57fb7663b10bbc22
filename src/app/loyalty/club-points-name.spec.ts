import { setDisplay } from '../frame/filters/display';
import { EnLanguage } from '../translations/languages';
import { clubPointsName } from './club-points-name';

it.each([
  ['in the current language', { en: 'Stars', he: 'כוכבים' }, 'Stars'],
  ['in the retailer’s language if it is empty in the current one', { en: '', he: 'כוכבים' }, 'כוכבים'],
])('the name of a club’s points is shown %s', (_, { en, he }, name) => {
  setDisplay({ language: EnLanguage, retailerCulture: 'he' });
  const purchaseSummary = { en: { cashbackLabel: en }, he: { cashbackLabel: he } };
  expect(clubPointsName({ loyaltyPages: { purchaseSummary } })).toBe(name);
});
