import { setDisplay } from '../frame/filters/display';
import { EnLanguage, HeLanguage } from '../translations/languages';
import { PAYMENT_METHODS } from './methods';
import { paymentMethod } from './payment-method';

it('uses the retailer’s name for a gift card if the settings contain one', () => {
  const settings = { giftCardNamesSettings: { 18: { 1: 'מתנה' } } };
  const use = (language: typeof EnLanguage) =>
    setDisplay({ language, retailerCulture: 'en', retailer: { settings } as never });
  use(HeLanguage);
  expect([paymentMethod(18), paymentMethod(18, true), paymentMethod(18, false, EnLanguage), paymentMethod(2)]).toEqual([
    'מתנה',
    'Max Gift Card',
    'Max Gift Card',
    'Credit card',
  ]);
  use(EnLanguage);
  expect([paymentMethod(18), paymentMethod(18, false, HeLanguage), paymentMethod(undefined)]).toEqual([
    'Max Gift Card',
    'מתנה',
    undefined,
  ]);
});

it('payment methods can be looked up by name, by id and by key', () => {
  const { IDS, NAMES, ID_BY_NAME, NAME_BY_ID } = PAYMENT_METHODS;
  expect([IDS.HTZONE, NAMES.HTZONE, ID_BY_NAME.HitechZone, NAME_BY_ID[16]]).toEqual([
    16,
    'HitechZone',
    16,
    'HitechZone',
  ]);
  expect(new Set(Object.values(IDS)).size).toBe(36);
});
