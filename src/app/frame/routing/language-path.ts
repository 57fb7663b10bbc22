import { LANGUAGES } from '../../translations/enums';

/**
 * The shop has an address of its own in each language, which begins with the language: "/he/cart". This is read before
 * the settings are parsed.
 */
export const hasLanguagePaths =
  !globalThis.nativeShell && String(qv.mobileData.retailer?.settings.shouldUseMultiLanguageURLPath) === 'true';

/** The language with which a path begins, if it does. */
export const languageOf = (path: string): string | undefined =>
  new RegExp(`^/(${Object.keys(LANGUAGES).join('|')})(?=/)`).exec(path)?.[1];

/** The language of the page's first address; undefined where addresses have none. */
export const languageInPath = hasLanguagePaths ? languageOf(location.pathname) : undefined;

/** Stands before every address then. */
export const languagePrefix = languageInPath ? `/{lang:${Object.keys(LANGUAGES).join('|')}}` : '';

/** An address of this shop, with the current language in front where addresses have one. */
export const inLanguage = (url: string): string =>
  languageInPath && !languageOf(url) ? `/${languageOf(location.pathname) ?? languageInPath}${url}` : url;
