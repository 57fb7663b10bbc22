import { Injector, inject } from '@angular/core';
import { RawParams, UIRouter } from '@uirouter/angular';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { LANGUAGES } from '../../translations/enums';
import { showLanguage } from '../../translations/follow-language';
import { languages, loadTexts } from '../../translations/languages';
import { Config } from '../config/config';
import { Events } from '../events';

/** The shop has an address of its own in each language, which begins with the language: "/he/cart". */
export const hasLanguagePaths =
  !globalThis.nativeShell && qv.mobileData.retailer?.settings.shouldUseMultiLanguageURLPath === 'true';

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

/** Shows the shop in the language of its address, before the first screen. Nobody is told of a change. */
export async function followLanguagePath({ lang }: RawParams): Promise<void> {
  if (!hasLanguagePaths) return;
  const config = inject(Config);
  const areas = inject(QvDeliveryAreasService);
  const injector = inject(Injector);
  const culture = lang ?? qv.mobileData.retailer!.culture;
  const language = languages.find(each => each.culture === culture);
  if (language && language !== config.language) {
    await loadTexts(language);
    config.language = language;
    showLanguage(language, injector);
    areas.setLanguageId(language.id);
  }
  if (lang) areas.setLanguageCookie(lang).catch(() => undefined);
}

/** Addresses follow the language that the shopper chooses, or the next start would take the old one. */
export function followChosenLanguage(): void {
  if (!hasLanguagePaths) return;
  const areas = inject(QvDeliveryAreasService);
  const { globals, stateService } = inject(UIRouter);
  inject(Events).on('config.language.set', async ({ culture }) => {
    if (languageInPath) {
      if (globals.current.name) void stateService.go('.', { lang: culture }, { location: 'replace' });
      return;
    }
    const isKept = await areas.setLanguageCookie(culture).then(
      () => true,
      () => false,
    );
    if (isKept) location.assign(`/${culture}${location.pathname}${location.search}`);
  });
}
