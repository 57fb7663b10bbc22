import { PHONE_TYPES } from './enums';
import { getPreferredPhone } from './mobile-phone';

const work = { typeVal: PHONE_TYPES.WORK, phoneNumber: '035550142' };
const mobile = { typeVal: PHONE_TYPES.MOBILE, phoneNumber: '0505550101' };

it.each([
  ['the shopper’s mobile number, even if another number comes first', [work, mobile], '0505550101'],
  ['the shopper’s first number if the mobile number is empty', [work, { ...mobile, phoneNumber: '' }], '035550142'],
  ['no phone number if the shopper has none', undefined, ''],
])('forms are filled in with %s', (_, phones, number) => expect(getPreferredPhone(phones)).toBe(number));
