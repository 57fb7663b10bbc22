import { withCheckDigit } from './check-digit';

it.each([
  ['03600029145', '036000291452'],
  ['01234567890', '012345678905'],
  // The sum is a multiple of ten, so the check digit is 0.
  ['00000000000', '000000000000'],
  ['4006381', '40063812'],
  ['MEMBER7', 'MEMBER7'],
])('a club card with the number %s gets the barcode %s', (card, code) => {
  expect(withCheckDigit(card)).toBe(code);
});
