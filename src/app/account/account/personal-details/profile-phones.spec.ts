import type { Phone } from '../../types';
import { ProfilePhones } from './profile-phones';

const rules = { isActive: true, countryCodes: [972, 1], areaCodes: ['050', '03'] };
const [HOME, , MOBILE] = [1, 2, 3] as const;
const whole: Phone = { typeVal: MOBILE, phoneNumber: '0505550101' };
const inParts: Phone = {
  typeVal: HOME,
  phoneNumber: '035550102',
  countryCode: '972',
  areaCode: '03',
  customPhoneNumber: '5550102',
  customValidated: true,
};

it('saving the profile keeps phone numbers that the shopper hasn’t edited', () => {
  const phones = new ProfilePhones(
    [whole, inParts, { typeVal: 4, phoneNumber: '0505550104', customPhoneNumber: '' }],
    rules,
  );
  const sent = phones.getPhonesToSend();
  expect([1, 2, 3, 4].map(type => sent[type as 1].phoneNumber)).toEqual(['035550102', '', '0505550101', '0505550104']);
});

it.each([
  ['an edited phone number with its area code', { areaCode: '050', customPhoneNumber: '777' }, '050777'],
  [
    'an edited phone number without an area code as it was typed',
    { areaCode: undefined, customPhoneNumber: '777' },
    '777',
  ],
  ['an empty text if the shopper has removed the phone number', { customPhoneNumber: '' }, ''],
])('saving the profile sends %s', (_, typed, phoneNumber) => {
  const phones = new ProfilePhones([inParts], rules);
  phones.phoneEditMode(HOME, true);
  Object.assign(phones.entries[HOME], typed);
  expect(phones.getPhonesToSend()[HOME]).toMatchObject({ phoneNumber, customValidated: !!phoneNumber });
});

it('if the retailer allows only one area code, every phone number gets that area code', () => {
  const phones = new ProfilePhones([inParts], { isActive: true, countryCodes: [1], areaCodes: [212] });
  expect(phones.getPhonesToSend()[HOME].phoneNumber).toBe('2125550102');
  expect(phones.getWholeNumber(HOME)).toBe('12125550102');
});

it('editing a phone number is cancelled when the shopper starts to edit another one', () => {
  const phones = new ProfilePhones([whole, inParts], rules);
  expect(phones.editPhonesMode).toMatchObject({ 1: false, 2: true, 3: false });
  phones.phoneEditMode(HOME, true);
  phones.entries[HOME].customPhoneNumber = '1';
  phones.entries[2].customPhoneNumber = '2';
  phones.phoneEditMode(MOBILE, true);
  expect(phones.editPhonesMode).toMatchObject({ 1: false, 2: true, 3: true });
  expect([phones.getWholeNumber(HOME), phones.entries[2].customPhoneNumber]).toEqual(['972035550102', '2']);
  phones.phoneEditMode(MOBILE, false);
  expect(phones.getWholeNumber(MOBILE)).toBe('0505550101');
});
