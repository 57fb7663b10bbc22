/** Without the blanks around it and the invisible signs that phones copy along, and with digits that programs know. */
const plain = (text: string): string =>
  text
    .replace(/\p{Cf}/gu, '')
    .replace(/[٠-٩۰-۹]/g, digit => String(digit.charCodeAt(0) % 16))
    .trim();

/** A number that people read and write in groups, and in which dashes count. */
export const dashedIn = (text: string): string =>
  plain(text)
    .replace(/\s/g, '')
    .replace(/\p{Pd}/gu, '-');

/** A card's number or a code, whose dashes only part the groups. */
export const digitsIn = (text: string): string => dashedIn(text).replaceAll('-', '');

/** The code of so many digits that a message tells, such as "424101 is your code" or "Code: 424-101". */
export function codeIn(text: string, length: number): string | undefined {
  const message = plain(text);
  const [words, groups] = [/\d+/g, /\d+(?:[\s\p{Pd}]\d+)*/gu].map(pattern => message.match(pattern) ?? []);
  return [...words, ...groups.map(digitsIn)].find(code => code.length === length);
}

/** A phone number without what stands between its digits. What has letters is none, and stays as it is. */
export function phoneIn(text: string): string {
  const number = plain(text);
  if (/[\p{L}@]/u.test(number)) return number;
  // "+972 (0)50": the 0 is only for calls from within the country.
  return number.replace(/^(\+.*)\(0\)/, '$1').replace(/[\s\p{Pd}\p{Ps}\p{Pe}.,/]/gu, '');
}

/** A number with the comma or the point of the shopper's region; null for what is none. */
export function numberIn(text: string): number | null {
  const number = plain(text).replace(/[,٫]/, '.');
  return /^(\d+\.?\d*|\.\d+)$/.test(number) ? Number(number) : null;
}
