import { LANGUAGES, LanguageId } from './enums';
import en from './en.json';

export type Culture = keyof typeof LANGUAGES;
export type Table = Record<string, string>;

/** One of the six languages that the shop speaks. */
export interface Language {
  readonly id: LanguageId;
  readonly culture: Culture;
  /** In its own script, for the picker. */
  readonly name: string;
  readonly direction: 'rtl' | 'ltr';
  /** From lower-case English text or identifier to the text to show; empty until `loadTexts` has fetched it. */
  translations: Table;
  /** Texts that differ for shops of a retailer in that country. */
  countriesTranslations?: Record<string, Table>;
  /** Forms of texts that stand with a number, by its kind in that language; without one the text itself is shown. */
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

/** All six, in the order of the picker. */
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
 * Fetches a language's texts; to be awaited before it is first shown. Those English ones that the frame and the home
 * screen show are always there; the others come with the first other screen or dialog.
 */
export async function loadTexts(language: Language): Promise<void> {
  const load = texts[language.culture];
  if (!load) return;
  const { translations, ...rest } = (await load()).default;
  Object.assign(language.translations, translations);
  Object.assign(language, rest);
  delete texts[language.culture];
}
