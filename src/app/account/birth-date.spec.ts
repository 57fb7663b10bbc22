import { toStoredBirthDate, toDateFieldValue } from './birth-date';

it.each([
  ['Auckland in summer', '1990-04-30T11:00:00.000Z'],
  ['Jerusalem', '1990-04-30T21:00:00.000Z'],
  ['Honolulu', '1990-05-01T10:00:00.000Z'],
  ['UTC, as this app stores it', toStoredBirthDate('1990-05-01')],
])('shows the same birth date, no matter in which time zone it was stored (%s)', (_, stored) => {
  expect(toDateFieldValue(stored)).toBe('1990-05-01');
});
