import { phoneIn } from '../frame/typed';

/** A number with so many digits, however it is written. */
export function isPhone(text: string, least = 7, most = 15): boolean {
  const { length } = /^\+?(\d+)$/.exec(phoneIn(text))?.[1] ?? '';
  return length > 0 && length >= least && length <= most;
}

/** A retailer that lists no codes takes any; it may list them as numbers. */
export const isListed = (codes: (string | number)[] | undefined, code?: string): boolean =>
  !codes?.length || codes.some(each => String(each) === String(code));
