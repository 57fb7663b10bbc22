import { display } from './display';

/**
 * Keeps the characters of a price or phone number in order within a right-to-left text. In Hebrew, this is necessary
 * only if there is a space, or a minus before the number. In Arabic, it is always necessary.
 */
export function leftToRight(text: string): string {
  const { culture, direction } = display.language;
  const isTorn = culture === 'ar' || (direction === 'rtl' && /(^|\D)-|\s/.test(text));
  return isTorn ? `\u2066${text}\u2069` : text;
}
