import { Pipe, PipeTransform } from '@angular/core';
import { languages, EnLanguage, Language } from '../../translations/languages';
import { settings } from './settings';

/**
 * The text in the current language. One that no table holds comes back as it is; an empty entry is an answer. English
 * texts name the cart as the retailer does.
 */
export function translate(text: string | null | undefined): string {
  if (!text) return '';
  const { language, retailerCulture } = settings;
  const key = text.toLowerCase();
  let found = entry(language, key);
  if (found === undefined && language !== EnLanguage) {
    if (retailerCulture !== language.culture) found = entry(retailerLanguage(retailerCulture), key);
    found ??= entry(EnLanguage, key);
  }
  const shown = found ?? text;
  return shown.includes('{') ? shown.replace(CART, (_, first: string) => cartName(first === 'C')) : shown;
}

const CART = /\{([cC])art\}/g;

/** What the retailer calls the cart, in English. */
export function cartName(capital = false): string {
  const name = settings.retailer?.settings?.setCartNameToBasket || 'cart';
  return capital ? name[0].toUpperCase() + name.slice(1) : name;
}

const retailerLanguage = (culture: string) => languages.find(each => each.culture === culture);

function entry(language: Language | undefined, key: string): string | undefined {
  const own = language?.countriesTranslations?.[settings.retailer?.countryIso ?? ''];
  if (own && Object.hasOwn(own, key)) return own[key];
  return language && Object.hasOwn(language.translations, key) ? language.translations[key] : undefined;
}

@Pipe({ name: 'translate', pure: false })
export class TranslatePipe implements PipeTransform {
  readonly transform = translate;
}
