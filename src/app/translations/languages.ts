import { LanguageId } from './enums';

export interface Language {
  id: LanguageId;
  culture: 'he' | 'en' | 'es' | 'ru' | 'fr' | 'ar';
  /** In its own script. */
  name: string;
  direction: 'rtl' | 'ltr';
}

/** The languages that the shop speaks. */
export const languages: readonly Language[] = [
  { id: 2, culture: 'en', name: 'English', direction: 'ltr' },
  { id: 3, culture: 'es', name: 'Español', direction: 'ltr' },
  { id: 1, culture: 'he', name: 'עברית', direction: 'rtl' },
  { id: 4, culture: 'ru', name: 'Русский', direction: 'ltr' },
  { id: 5, culture: 'fr', name: 'Français', direction: 'ltr' },
  { id: 6, culture: 'ar', name: 'العربية', direction: 'rtl' },
];
