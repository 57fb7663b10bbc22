import { PHONE_TYPES } from './enums';
import { getPreferredPhone } from './mobile-phone';

const work = { typeVal: PHONE_TYPES.WORK, phoneNumber: '035550142' };
const mobile = { typeVal: PHONE_TYPES.MOBILE, phoneNumber: '0505550101' };

it.each([
  ['the mobile number isn’t the first one', [work, mobile], '0505550101'],
  ['the mobile number is empty', [work, { ...mobile, phoneNumber: '' }], '035550142'],
  ['there are no numbers', undefined, ''],
])('prefers the mobile number (%s)', (_, phones, number) => expect(getPreferredPhone(phones)).toBe(number));
