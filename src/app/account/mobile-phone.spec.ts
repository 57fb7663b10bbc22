import { PHONE_TYPES } from './enums';
import { mobilePhone } from './mobile-phone';

const work = { typeVal: PHONE_TYPES.WORK, phoneNumber: '035550142' };
const mobile = { typeVal: PHONE_TYPES.MOBILE, phoneNumber: '0505550101' };

it.each([
  ['the mobile one, wherever it stands', [work, mobile], '0505550101'],
  ['another one while the mobile one is empty', [work, { ...mobile, phoneNumber: '' }], '035550142'],
  ['none', undefined, ''],
])('a shopper is reached by %s', (_, phones, number) => expect(mobilePhone(phones)).toBe(number));
