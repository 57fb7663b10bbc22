import { findCode, parseDashed, parseDigits, parseDecimal, parsePhone } from './typed';

it.each([
  ['+1 (734) 555-0142', '+17345550142'],
  ['\u202a+972 50\u2011555\u20110101\u202c', '+972505550101'],
  ['+972 (0)50.555.0101', '+972505550101'],
  ['(03) 555/0142 ', '035550142'],
  ['٠٥٠-۵۵۵-0101', '0505550101'],
  ['050-555-010I', '050-555-010I'],
  ['ann-marie.levi@example.com', 'ann-marie.levi@example.com'],
])('reads the phone number "%s" as "%s"', (text, number) => expect(parsePhone(text)).toBe(number));

it.each([
  ['6031 8802 1234 5678', '6031880212345678'],
  ['424-101', '424101'],
  [' ١٢٣', '123'],
  ['1234 567q', '1234567q'],
])('reads the card number or code "%s" as "%s"', (text, number) => expect(parseDigits(text)).toBe(number));

it.each([
  ['6031 8802-1234', '60318802-1234'],
  ['6031\u20118802', '6031-8802'],
])('removes the blanks, but not the dashes, from "%s": "%s"', (text, number) => expect(parseDashed(text)).toBe(number));

it.each([
  ['424-101 is your code. It is good for 10 minutes.', '424101'],
  ['424101', '424101'],
  [' 424 101\n', '424101'],
  ['Heron Market, 48104 Ann Arbor: ٤٢٤١٠١', '424101'],
  ['42410', undefined],
  ['4241012', undefined],
])('in the message %j, the six-digit code is %s', (text, code) => expect(findCode(text, 6)).toBe(code));

it.each([
  ['20,50', 20.5],
  ['20.', 20],
  [',5', 0.5],
  ['٢٠٫٥', 20.5],
  ['1,234.50', null],
  ['.', null],
  ['', null],
])('reads the decimal number "%s" as %s', (text, number) => expect(parseDecimal(text)).toBe(number));
