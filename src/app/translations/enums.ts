/** The id of each language, by its culture code. */
export const LANGUAGES = { he: 1, en: 2, es: 3, ru: 4, fr: 5, ar: 6 } as const;
export type LanguageId = (typeof LANGUAGES)[keyof typeof LANGUAGES];
