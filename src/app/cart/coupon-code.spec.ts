import { isPersonalCode } from './coupon-code';

it.each([
  ['AB-12345678', true],
  ['AB_12345678', true],
  ['AB-12345678-9', true],
  ['AB-1234567', false],
  ['-12345678', false],
  ['COFFEE25', false],
])('%s was made for one shopper: %s', (code, expected) => expect(isPersonalCode(code)).toBe(expected));
