/*
 * Checks which name wins for a payment method, after setting the shared display state that the
 * lookup reads, and that the tables of ids and names agree.
 */
import { setDisplay } from '../frame/filters/display';
import { EnLanguage, HeLanguage } from '../translations/languages';
import { PAYMENT_METHODS } from './methods';
import { paymentMethod } from './payment-method';

it('calls a gift card by the name in the retailer’s settings, if there is one', () => {
  // The outer key is the method's id and the inner one a language's id, so method 18 has its own
  // name in Hebrew but falls back in English.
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

it('finds a payment method by its name or its id', () => {
  const { IDS, NAMES, ID_BY_NAME, NAME_BY_ID } = PAYMENT_METHODS;
  expect([IDS.HTZONE, NAMES.HTZONE, ID_BY_NAME.HitechZone, NAME_BY_ID[16]]).toEqual([
    16,
    'HitechZone',
    16,
    'HitechZone',
  ]);
  // Duplicate ids would merge in the set, so a new method needs both an unused id and a higher
  // count here.
  expect(new Set(Object.values(IDS)).size).toBe(36);
});
