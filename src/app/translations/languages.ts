import { LANGUAGES, LanguageId } from './enums';
import en from './en.json';

export type Culture = keyof typeof LANGUAGES;
export type Table = Record<string, string>;

/** One of the languages in which the app can be shown. */
export interface Language {
  readonly id: LanguageId;
  readonly culture: Culture;
  /** The name in the language itself, for the list of languages. */
  readonly name: string;
  readonly direction: 'rtl' | 'ltr';
  /**
   * The texts to show. The keys are English texts or identifiers, in lower case. Incomplete until `loadTexts` has
   * loaded the language.
   */
  translations: Table;
  /** Texts that differ if the retailer is in a certain country. */
  countriesTranslations?: Record<string, Table>;
  /**
   * The forms of texts that contain a number, by plural category, such as "one" or "few". If a form is missing, the
   * form "other" is shown.
   */
  plurals?: Record<string, Partial<Record<Intl.LDMLPluralRule, string>>>;
}

const language = (culture: Culture, name: string, direction: Language['direction'] = 'ltr'): Language => ({
  id: LANGUAGES[culture],
  culture,
  name,
  direction,
  translations: {},
});

export const EnLanguage: Language = { ...language('en', 'English'), ...en };
export const EsLanguage = language('es', 'Español');
export const HeLanguage = language('he', 'עברית', 'rtl');
export const RuLanguage = language('ru', 'Русский');
export const FrLanguage = language('fr', 'Français');
export const ArLanguage = language('ar', 'العربية', 'rtl');

/** All languages. The first one is the default. The shopper can choose those in `Config.retailerLanguages`. */
export const languages: readonly Language[] = [EnLanguage, EsLanguage, HeLanguage, RuLanguage, FrLanguage, ArLanguage];

type Texts = Pick<Language, 'translations' | 'countriesTranslations' | 'plurals'>;
const texts: Partial<Record<Culture, () => Promise<{ default: Texts }>>> = {
  en: () => import('./later-en.json'),
  he: () => import('./he.json'),
  es: () => import('./es.json'),
  ru: () => import('./ru.json'),
  fr: () => import('./fr.json'),
  ar: () => import('./ar.json'),
};

/**
 * Loads the texts of a language. Await this before the language is shown. For English, the texts of the home screen and
 * the bars are part of the app's script. The other English texts are loaded at the latest with the first dialog or
 * other screen.
 */
export async function loadTexts(language: Language): Promise<void> {
  const load = texts[language.culture];
  if (!load) return;
  const { translations, ...rest } = (await load()).default;
  Object.assign(language.translations, translations);
  Object.assign(language, rest);
  delete texts[language.culture];
}
