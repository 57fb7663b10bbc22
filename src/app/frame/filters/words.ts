import { Pipe, PipeTransform } from '@angular/core';
import type { ByLanguage } from '../config/settings';
import { display } from './display';

const SPECIALS = /specials|promotions|ofertas|акции|מבצעים והטבות|מבצעים|العروض الخاصة|العروض/gi;

/**
 * The app's words for the parts of an address, in all languages. The retailer can replace them. Longer forms come
 * first, because the first match counts.
 */
const ADDRESS_WORDS = {
  cityDescription: 'City|עיר|Ciudad|Город|Ville|المدينة',
  addressDescription:
    'address line 1|address 1|address|כתובת|רחוב \\+ מספר בית|dirección 1|dirección|Улица \\+ номер дома|Адрес|' +
    'rue \\+ numéro|adresse|العنوان|شارع\\+رقم البيت',
  zipCodeDescription: 'zip code|zip|מיקוד|código postal|Индекс|code postal|الرمز البريدي',
  moreDetailsDescription: 'more details|פרטים נוספים|más detalles|Доп\\. информация|plus de détails|المزيد من التفاصيل',
};
const ADDRESS = new RegExp(
  Object.entries({ ...ADDRESS_WORDS, cvv: 'CVV' })
    .map(([word, forms]) => `(?<${word}>${forms})`)
    .join('|'),
  'gi',
);

const CREDIT_CARD =
  /Credit Cards|Credit Card|кредитную карту|Кредитная карта|Кредитные карты|כרטיס אשראי|כרטיסי אשראי|כרטיסי האשראי|Cartes de crédit|carte de crédit|tarjeta de cr[eé]dito|Tarjetas de crédito|بطاقات الائتمان|بطاقة الائتمان|بطاقة ائتمان/gi;

const inCurrentLanguage = <T>(words: ByLanguage<T> | undefined) => words?.[display.language.id];

/**
 * Returns what replaces the word `found` in a text. This is the retailer's own `word`, with a capital letter at its
 * beginning if `found` has one. But if `found` has more capitals, such as "SPECIALS", it isn't replaced.
 */
function matchCase(found: string, word: string): string {
  const lower = found.toLowerCase();
  if (lower === found.toUpperCase()) return word;
  if (found === lower) return word.toLowerCase();
  return found.slice(1) === lower.slice(1) ? word[0].toUpperCase() + word.slice(1) : found;
}

/** Replaces words such as "specials", "zip code" and "CVV" in a text with the words that the retailer uses for them. */
export function retailerNameReplacement(text: string | null | undefined): string {
  const words = display.retailer?.settings;
  if (!text || !words) return text ?? '';
  const special = inCurrentLanguage(words.specialNameReplacement);
  const address = {
    ...inCurrentLanguage(words.specificAddressDetails),
    cvv: inCurrentLanguage(words.cvvTextReplacement),
  };
  const replaced = special ? text.replace(SPECIALS, found => matchCase(found, special)) : text;
  if (!Object.values(address).some(Boolean)) return replaced;
  return replaced.replace(ADDRESS, (found, ...rest) => {
    const [word] = Object.entries(rest.at(-1) as Record<string, string>).find(([, value]) => value)!;
    return address[word as keyof typeof address] || found;
  });
}

/** Replaces "credit card" in a text with the retailer's own word. */
export function creditCardName(text: string | null | undefined): string {
  const word = inCurrentLanguage(display.retailer?.settings?.creditCardTextReplacement);
  if (!text || !word) return text ?? '';
  return text.replace(CREDIT_CARD, found => (found === 'credit cards' ? word.toLowerCase() : word));
}

/** Returns a label as it is written within a sentence: "First name" becomes "first name", but "ID" stays. */
export const withinSentence = (label: string): string =>
  /^\p{Lu}\p{Ll}/u.test(label) ? label[0].toLowerCase() + label.slice(1) : label;

@Pipe({ name: 'retailerNameReplacement', pure: false })
export class RetailerNameReplacementPipe implements PipeTransform {
  readonly transform = retailerNameReplacement;
}

@Pipe({ name: 'creditCardName', pure: false })
export class CreditCardNamePipe implements PipeTransform {
  readonly transform = creditCardName;
}
