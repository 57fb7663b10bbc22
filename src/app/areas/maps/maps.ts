import { Injectable, Injector, NgZone, inject } from '@angular/core';
import { loadScript } from '../../frame/load-script';
import { Config } from '../../frame/config/config';
import { tryParseJson } from '../../frame/json';
import { GOOGLE_LANGUAGE_CODES } from './maps-data';
import type { MapsScript } from './maps-script';

/** Loads the script of the maps service when it is first needed. */
@Injectable({ providedIn: 'root' })
export class QvGoogleMaps {
  private readonly injector = inject(Injector);
  private readonly zone = inject(NgZone);
  private script?: Promise<MapsScript>;

  /** Returns the shopper's language, and the countries in which to search for places. */
  async getData(): Promise<{ languageId: number; countriesIso: string[] }> {
    const config = this.injector.get(Config);
    await config.waitForInit();
    const countries = tryParseJson<{ isoCode: string }[]>(config.retailer?.settings.countriesIsoSearch, []);
    return { languageId: config.language.id, countriesIso: countries.map(({ isoCode }) => isoCode) };
  }

  /** Loads the script only once. If that fails, rejects, and the next call tries again. */
  load(): Promise<MapsScript> {
    this.script ??= this.insertScript().catch(error => {
      this.script = undefined;
      throw error;
    });
    return this.script;
  }

  private async insertScript(): Promise<MapsScript> {
    const { languageId } = await this.getData();
    return new Promise((resolve, reject) => {
      const { script: address, key } = qv.maps ?? {};
      if (!address) throw new Error('The build has no maps service');
      const url = new URL(address, document.baseURI);
      url.searchParams.set('libraries', 'places,drawing,geometry');
      if (key && !globalThis.nativeShell) url.searchParams.set('key', key);
      url.searchParams.set('callback', 'qvGoogleMaps._onload');
      url.searchParams.set('language', GOOGLE_LANGUAGE_CODES[languageId] ?? 'en');

      globalThis.qvGoogleMaps = { _onload: () => this.zone.run(() => resolve(google!.maps)) };
      loadScript(url.href).catch(reject);
    });
  }
}

declare global {
  /** Called by the maps service's script when it is ready. */
  var qvGoogleMaps: { _onload(): void } | undefined;
}
