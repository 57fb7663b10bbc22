import { display } from './display';

/**
 * Keeps the signs of a price or phone number in order within right-to-left text. Hebrew only misplaces a minus before
 * it, and what stands beyond a blank; Arabic letters turn round whatever stands on either side of a sign.
 */
export function leftToRight(text: string): string {
  const { culture, direction } = display.language;
  const isTorn = culture === 'ar' || (direction === 'rtl' && /(^|\D)-|\s/.test(text));
  return isTorn ? `\u2066${text}\u2069` : text;
}
