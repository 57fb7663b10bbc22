import { Pipe, PipeTransform } from '@angular/core';
import { Culture, languages, EnLanguage, Language } from '../../translations/languages';
import { display } from './display';

/** What may end a text. Languages write these differently: French puts a space before, Arabic has its own. */
export type Mark = ':' | '!' | '?' | ',';

/**
 * The text in the current language. One that no table holds comes back as it is; an empty entry is an answer. English
 * texts name the cart as the retailer does.
 *
 * A text that stands with a number takes it for its form: `translate('items', 1)` is "item". With a mark it ends in
 * that: `translate('Total', ':')`. So does the filter: `{{ count }} {{ 'items' | translate: count }}`.
 */
export function translate(text: string | null | undefined, detail?: number | Mark): string {
  if (!text) return '';
  if (typeof detail === 'string') return opened(translate(text), detail) + translate(detail);
  const { language, retailerCulture } = display;
  const key = text.toLowerCase();
  let found = entry(language, key, detail);
  if (found === undefined && language !== EnLanguage) {
    if (retailerCulture !== language.culture) found = entry(retailerLanguage(retailerCulture), key, detail);
    found ??= entry(EnLanguage, key, detail);
  }
  const shown = found ?? text;
  return shown.includes('{') ? shown.replace(CART, (_, first: string) => cartName(first === 'C')) : shown;
}

/** Spanish marks a question and an exclamation from their start. A text in lower case only goes on with one. */
function opened(text: string, mark: Mark): string {
  const opening = display.language.culture === 'es' && { '?': '¿', '!': '¡', ':': '', ',': '' }[mark];
  return opening ? text.replace(/(^|[.!?] )(?=\p{Lu}[^.!?]*$)/u, `$1${opening}`) : text;
}

const CART = /\{([cC])art\}/g;

/** What the retailer calls the cart, in English. */
export function cartName(capital = false): string {
  const name = display.retailer?.settings?.setCartNameToBasket || 'cart';
  return capital ? name[0].toUpperCase() + name.slice(1) : name;
}

const retailerLanguage = (culture: string) => languages.find(each => each.culture === culture);

function entry(language: Language | undefined, key: string, count?: number): string | undefined {
  const form = count !== undefined && language && inNumber(language, key, count);
  if (form) return form;
  const own = language?.countriesTranslations?.[display.retailer?.countryIso ?? ''];
  if (own && Object.hasOwn(own, key)) return own[key];
  return language && Object.hasOwn(language.translations, key) ? language.translations[key] : undefined;
}

const rules: Partial<Record<Culture, Intl.PluralRules>> = {};

/** The form of a text for a number; nothing where the text itself will do. */
function inNumber({ culture, plurals }: Language, key: string, count: number): string | undefined {
  if (!plurals || !Object.hasOwn(plurals, key)) return undefined;
  const forms = plurals[key];
  return forms[(rules[culture] ??= new Intl.PluralRules(culture)).select(count)] ?? forms.other;
}

@Pipe({ name: 'translate', pure: false })
export class TranslatePipe implements PipeTransform {
  readonly transform = translate;
}
