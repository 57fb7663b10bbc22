import { LANGUAGES } from '../../translations/enums';

/**
 * Whether the shop's URLs may begin with a language, as in "/he/cart". The setting may still be a text, because this is
 * read before the settings are parsed.
 */
export const hasLanguagePaths =
  !globalThis.nativeShell && String(qv.mobileData.retailer?.settings.shouldUseMultiLanguageURLPath) === 'true';

/**
 * Returns the language at the beginning of a URL within the app, if there is one. It needs no slash after it, because
 * Angular's `Location` shortens the URL of the home screen from "/he/" to "/he".
 */
export const languageOf = (url: string): string | undefined =>
  new RegExp(`^/(${Object.keys(LANGUAGES).join('|')})(?![^/?#])`).exec(url)?.[1];

/** Removes the language from a URL within the app. */
export const withoutLanguage = (url: string): string => {
  const language = languageOf(url);
  return language ? url.slice(language.length + 1).replace(/^(?!\/)/, '/') : url;
};

/** The language in the URL at which the page was loaded. Undefined if that URL has none. */
export const languageInPath = hasLanguagePaths ? languageOf(location.pathname) : undefined;

/** The part for the language in the router's URL patterns. Empty if the page was loaded at a URL without a language. */
export const languagePrefix = languageInPath ? `/{lang:${Object.keys(LANGUAGES).join('|')}}` : '';

/**
 * Adds the current language to a URL of this shop, if the page was loaded at a URL with a language. In the phone app,
 * removes the language instead, because links to the web shop may begin with one.
 */
export function withLanguage(url: string): string {
  if (languageOf(url)) return globalThis.nativeShell ? withoutLanguage(url) : url;
  return languageInPath ? `/${languageOf(location.pathname) ?? languageInPath}${url}` : url;
}
