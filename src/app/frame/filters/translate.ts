import { Pipe, PipeTransform } from '@angular/core';
import { Culture, languages, EnLanguage, Language } from '../../translations/languages';
import { display } from './display';

/**
 * A punctuation mark after a text. It is translated, too: French puts a space before some marks, and Arabic has its own
 * comma.
 */
export type Mark = ':' | '!' | '?' | ',';

/**
 * Translates an English text, or a key such as "add_product", into the current language. If there is no translation,
 * usually takes that of the retailer's language or of English, or else returns the text unchanged. Also replaces
 * "{cart}" with the retailer's English word for the cart.
 *
 * If the text is about a number of things, pass that number to get the right plural form: `translate('items', 1)` is
 * "item". To add a punctuation mark, pass the mark: `translate('Total', ':')`. The pipe takes the same arguments, as in
 * `{{ 'items' | translate: count }}`.
 */
export function translate(text: string | null | undefined, detail?: number | Mark): string {
  if (!text) return '';
  if (typeof detail === 'string') return withOpeningMark(translate(text), detail) + translate(detail);
  const { language, retailerCulture } = display;
  const key = text.toLowerCase();
  let found = findText(language, key, detail);
  if (found === undefined && language !== EnLanguage) {
    if (retailerCulture !== language.culture) found = findText(retailerLanguage(retailerCulture), key, detail);
    found ??= findText(EnLanguage, key, detail);
  }
  const shown = found ?? text;
  return shown.includes('{') ? shown.replace(CART, (_, first: string) => cartName(first === 'C')) : shown;
}

/**
 * Adds the mark that Spanish puts at the beginning of a question or exclamation. A sentence that begins in lower case
 * gets none, because it continues another text.
 */
function withOpeningMark(text: string, mark: Mark): string {
  const opening = display.language.culture === 'es' && { '?': '¿', '!': '¡', ':': '', ',': '' }[mark];
  return opening ? text.replace(/(^|[.!?] )(?=\p{Lu}[^.!?]*$)/u, `$1${opening}`) : text;
}

const CART = /\{([cC])art\}/g;

/** Returns the retailer's English word for the cart. */
export function cartName(capital = false): string {
  const name = display.retailer?.settings?.setCartNameToBasket || 'cart';
  return capital ? name[0].toUpperCase() + name.slice(1) : name;
}

const retailerLanguage = (culture: string) => languages.find(each => each.culture === culture);

function findText(language: Language | undefined, key: string, count?: number): string | undefined {
  const form = count !== undefined && language && pluralForm(language, key, count);
  if (form) return form;
  const own = language?.countriesTranslations?.[display.retailer?.countryIso ?? ''];
  if (own && Object.hasOwn(own, key)) return own[key];
  return language && Object.hasOwn(language.translations, key) ? language.translations[key] : undefined;
}

const rules: Partial<Record<Culture, Intl.PluralRules>> = {};

/** Returns the plural form of a text for this number. Returns undefined if the text has no plural forms. */
function pluralForm({ culture, plurals }: Language, key: string, count: number): string | undefined {
  if (!plurals || !Object.hasOwn(plurals, key)) return undefined;
  const forms = plurals[key];
  return forms[(rules[culture] ??= new Intl.PluralRules(culture)).select(count)] ?? forms.other;
}

@Pipe({ name: 'translate', pure: false })
export class TranslatePipe implements PipeTransform {
  readonly transform = translate;
}
