import { PHONE_TYPES } from './enums';
import { getPreferredPhone } from './mobile-phone';

const work = { typeVal: PHONE_TYPES.WORK, phoneNumber: '035550142' };
const mobile = { typeVal: PHONE_TYPES.MOBILE, phoneNumber: '0505550101' };

it.each([
  ['the mobile number, even if it isn’t the first one', [work, mobile], '0505550101'],
  ['the first number if the mobile number is empty', [work, { ...mobile, phoneNumber: '' }], '035550142'],
  ['an empty text if there are no numbers', undefined, ''],
])('mobilePhone() returns %s', (_, phones, number) => expect(getPreferredPhone(phones)).toBe(number));
