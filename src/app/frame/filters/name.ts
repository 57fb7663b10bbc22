import { Pipe, PipeTransform } from '@angular/core';
import { tryParseJson } from '../json';
import { display } from './display';

/**
 * A text from the back end: either one for all languages, or one for each language, by its id or culture (such as
 * "en").
 */
export type Names = string | object | null | undefined;

/**
 * Returns the text in the current language or, if there is none, in the retailer's language, in English or in any
 * other. If there are several texts for each language, as in `{ en: { short: 'Milk', long: 'Fresh milk' } }`, `field`
 * says which one to return, such as "short".
 */
export function name(names: Names, field?: string): string {
  if (!names || typeof names === 'string') return names || '';
  const { language, retailerLanguage } = display;
  const byLanguage = names as Record<string, unknown>;
  const get = (key: string | number | undefined) => {
    const entry = key === undefined ? undefined : byLanguage[key];
    return field ? (entry as Record<string, unknown> | null | undefined)?.[field] : entry;
  };
  let found =
    get(language.id) ||
    get(language.culture) ||
    get(retailerLanguage?.id) ||
    get(retailerLanguage?.culture) ||
    get(2) ||
    get('en');
  if (!found) for (const key in byLanguage) found ||= get(key);
  return ((Array.isArray(found) ? found[0] : found) as string | undefined) ?? '';
}

/** Returns the shop's name in the current language. */
export function shopTitle(): string {
  const { settings, title } = display.retailer ?? {};
  return name(tryParseJson<Names>(settings?.shopTitle, settings?.shopTitle)) || title || '';
}

/**
 * Replaces all after the "|" in the title of a page with the shop's name. If there is no "|", returns only the name.
 */
export function title(text: string | null | undefined): string {
  if (!text) return '';
  const { metaTitle, shopTitle, title } = display.retailer ?? {};
  const shop = metaTitle || name(shopTitle) || title || '';
  return text.includes('|') ? text.replace(/\|.*/, () => `| ${shop}`) : shop;
}

@Pipe({ name: 'name', pure: false })
export class NamePipe implements PipeTransform {
  readonly transform = name;
}

@Pipe({ name: 'title', pure: false })
export class TitlePipe implements PipeTransform {
  readonly transform = title;
}
