import { parsePhone } from '../frame/typed';

/** Whether the text is a phone number with `least` to `most` digits, with or without separators. */
export function isPhone(text: string, least = 7, most = 15): boolean {
  const { length } = /^\+?(\d+)$/.exec(parsePhone(text))?.[1] ?? '';
  return length > 0 && length >= least && length <= most;
}

/**
 * Whether the retailer accepts this country or area code. Without a list, every code is accepted. The list may contain
 * the codes as numbers.
 */
export const isCodeAllowed = (codes: (string | number)[] | undefined, code?: string): boolean =>
  !codes?.length || codes.some(each => String(each) === String(code));
