import type { Phone } from '../../account/types';
import { OrderPhone } from './order-phone';

const rules = { isActive: true, countryCodes: [972], areaCodes: ['050', '052'], phoneNumberRange: { min: 7, max: 7 } };
const stored: Phone = {
  typeVal: 3,
  phoneNumber: '0505550101',
  countryCode: '972',
  areaCode: '050',
  customPhoneNumber: '5550101',
};

it.each([
  ['accepts the phone number “(050) 555-01 01”', '(050) 555-01 01', true],
  ['accepts the phone number “+972505550101”', '+972505550101', true],
  ['rejects a phone number that is too short', '12345', false],
  ['rejects letters instead of a phone number', 'call me', false],
  ['rejects an empty phone number', '', false],
])('the checkout %s', (_, phoneNumber, isValid) => {
  const phone = new OrderPhone();
  phone.mobilePhone.phoneNumber = phoneNumber;
  expect(phone.isValid).toBe(isValid);
});

it.each<[string, Phone | undefined, Partial<Phone>, boolean, string]>([
  ['accepts a stored number that follows the rules', stored, {}, true, '0505550101'],
  [
    'replaces the stored number if the shopper types another',
    stored,
    { customPhoneNumber: '7777777' },
    true,
    '0507777777',
  ],
  ['rejects a new number that is too short', stored, { customPhoneNumber: '777' }, false, '050777'],
  ['rejects an area code that isn’t allowed', stored, { areaCode: '054' }, false, '0545550101'],
  [
    'preselects the country if only one is allowed',
    undefined,
    { areaCode: '052', customPhoneNumber: '1234567' },
    true,
    '0521234567',
  ],
  [
    'accepts a stored number even if it no longer follows the rules',
    { ...stored, customPhoneNumber: '55' },
    {},
    true,
    '0505550101',
  ],
])('if the retailer has rules for phone numbers, the checkout %s', (_, known, typed, isValid, number) => {
  const phone = new OrderPhone(known && [known], rules);
  Object.assign(phone.mobilePhone, typed);
  expect([phone.isValid, phone.phone]).toEqual([isValid, number]);
  phone.restoreStoredNumber();
  expect(phone.isChanged).toBe(false);
});
