import { Directionality } from '@angular/cdk/bidi';
import { Injector, inject } from '@angular/core';
import { RawParams, UIRouter } from '@uirouter/angular';
import { QvDeliveryAreasService } from '../areas/delivery-areas';
import { Config } from '../frame/config/config';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { loadWithRetries } from '../frame/later';
import { quietly } from '../frame/quietly';
import { Destination } from '../frame/routing/destination';
import { hasLanguagePaths, languageInPath } from '../frame/routing/language-path';
import { succeeds } from '../frame/succeeds';
import { Language, languages, loadTexts } from '../translations/languages';

/** Sets the language and the text direction of the page and its dialogs, now and at every change. */
export function syncPageLanguage(): void {
  const injector = inject(Injector);
  const config = inject(Config);
  applyPageLanguage(config.language, injector);
  // If the texts couldn't be loaded, `config` may have switched to another language.
  void config.texts.then(() => applyPageLanguage(config.language, injector));
  inject(Events).on('config.language.set', language => applyPageLanguage(language, injector));
}

function applyPageLanguage({ culture, direction }: Language, injector: Injector): void {
  const { documentElement: page, body } = document;
  page.lang = culture;
  page.dir = direction;
  body.classList.remove('rtl', 'ltr');
  body.classList.add(direction);
  const directionality = injector.get(Directionality);
  directionality.valueSignal.set(direction);
  directionality.change.emit(direction);
}

/**
 * Switches to the language in the URL, or to the retailer's language if the URL has none. Called before the first
 * screen opens. Doesn't emit `config.language.set`.
 */
export async function useLanguageOfUrl({ lang }: RawParams): Promise<void> {
  if (!hasLanguagePaths) return;
  const config = inject(Config);
  const areas = inject(QvDeliveryAreasService);
  const injector = inject(Injector);
  const culture = lang ?? qv.mobileData.retailer!.culture;
  const language = languages.find(each => each.culture === culture);
  if (language && language !== config.language) {
    await loadWithRetries(() => loadTexts(language));
    config.language = language;
    applyPageLanguage(language, injector);
  }
  if (lang) quietly(areas.setLanguageCookie(lang));
}

/** Puts the language that the shopper chooses into the URL. Otherwise, the next start would use the old one. */
export function keepLanguageInUrl(): void {
  if (!hasLanguagePaths) return;
  const areas = inject(QvDeliveryAreasService);
  const config = inject(Config);
  const design = inject(MDesign);
  const destination = inject(Destination);
  const events = inject(Events);
  if (languageInPath) {
    const { globals, stateService, transitionService } = inject(UIRouter);
    const updateUrl = async () => {
      if (!globals.current.name || globals.params['lang'] === config.language.culture) return;
      await design.waitUntilNoneBlocks();
      await stateService.go('.', { lang: config.language.culture }, { location: 'replace' });
    };
    events.on('config.language.set', () => void updateUrl());
    // If a screen was loading during the change, or “back” leads to an earlier one, its URL still has the old language.
    transitionService.onSuccess({}, () => void updateUrl(), { priority: -100 });
    return;
  }
  events.on('config.language.set', async ({ culture }) => {
    const isKept = await succeeds(areas.setLanguageCookie(culture));
    // The new URL reloads the page, which would close open dialogs.
    await design.waitUntilNoneBlocks();
    if (isKept) location.assign(`/${culture}${destination.urlAfterReload}`);
  });
}
