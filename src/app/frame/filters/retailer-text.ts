import { Pipe, PipeTransform } from '@angular/core';
import type { Culture } from '../../translations/languages';
import { display } from './display';
import { translate } from './translate';

/**
 * Returns the retailer's own text in the current language or, if there is none, the app's translation of `fallbackKey`.
 * Replaces the first occurrence of each `key` in it with the `value`.
 */
export function getTextByLangAndReplaceParams(
  texts: Partial<Record<Culture, string>> | undefined,
  fallbackKey = '',
  replacements: { key: string; value: string | number }[] = [],
): string {
  return replacements.reduce(
    (text, { key, value }) => text.replace(key, () => String(value)),
    texts?.[display.language.culture] || translate(fallbackKey),
  );
}

/** The pipe for `getTextByLangAndReplaceParams`, as in `{{ content.titleText | retailerText: 'My coupons' }}`. */
@Pipe({ name: 'retailerText', pure: false })
export class RetailerTextPipe implements PipeTransform {
  readonly transform = getTextByLangAndReplaceParams;
}
