/**
 * Removes blanks at both ends and invisible characters, which phones copy together with a number. Converts Arabic and
 * Persian digits.
 */
export const normalizeText = (text: string): string =>
  text
    .replace(/\p{Cf}/gu, '')
    .replace(/[٠-٩۰-۹]/g, digit => String(digit.charCodeAt(0) % 16))
    .trim();

/** Removes blanks from a number. Keeps its dashes, because they may belong to it. */
export const parseDashed = (text: string): string =>
  normalizeText(text)
    .replace(/\s/g, '')
    .replace(/\p{Pd}/gu, '-');

/** Removes blanks and dashes from a card number or a code, where they only separate groups of digits. */
export const parseDigits = (text: string): string => parseDashed(text).replaceAll('-', '');

/** Finds a code of `length` digits in a message, such as "424101 is your code" or "Code: 424-101". */
export function findCode(text: string, length: number): string | undefined {
  const message = normalizeText(text);
  const [words, groups] = [/\d+/g, /\d+(?:[\s\p{Pd}]\d+)*/gu].map(pattern => message.match(pattern) ?? []);
  return [...words, ...groups.map(parseDigits)].find(code => code.length === length);
}

/**
 * Removes blanks, dashes and the like from a phone number. Keeps them in a text with letters, such as an email address.
 */
export function parsePhone(text: string): string {
  const number = normalizeText(text);
  if (/[\p{L}@]/u.test(number)) return number;
  // "+972 (0)50": the 0 is only for calls from within the country.
  return number.replace(/^(\+.*)\(0\)/, '$1').replace(/[\s\p{Pd}\p{Ps}\p{Pe}.,/]/gu, '');
}

/** Parses a number with a decimal comma or point. Returns null for other texts, and for negative numbers. */
export function parseDecimal(text: string): number | null {
  const number = normalizeText(text).replace(/[,٫]/, '.');
  return /^(\d+\.?\d*|\.\d+)$/.test(number) ? Number(number) : null;
}
