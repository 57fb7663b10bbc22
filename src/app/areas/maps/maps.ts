import { Injectable, NgZone, inject } from '@angular/core';
import { Held } from '../held';
import { GOOGLE_LANGUAGE_CODES } from './maps-data';
import type { MapsScript } from './maps-script';

/** Gets the maps service's script when the first map is shown. */
@Injectable({ providedIn: 'root' })
export class QvGoogleMaps {
  private readonly zone = inject(NgZone);
  private readonly data = new Held<{ languageId: number; countriesIso: string[] | null }>();
  private languageId = 2;
  private script?: Promise<MapsScript>;

  /** Said at the start and at every change of language; addresses are looked up as the first call says. */
  init(languageId = 2, countriesIso: string[] | null = null): void {
    this.languageId = languageId;
    if (!this.data.value) this.data.set({ languageId, countriesIso });
  }

  getData(): Promise<{ languageId: number; countriesIso: string[] | null }> {
    return this.data.get();
  }

  /** Rejects when the script can't be had; the next call tries again. */
  load(): Promise<MapsScript> {
    this.script ??= this.fetch().catch(error => {
      this.script = undefined;
      throw error;
    });
    return this.script;
  }

  private fetch(): Promise<MapsScript> {
    return new Promise((resolve, reject) => {
      const { script: address, key } = qv.maps ?? {};
      if (!address) throw new Error('The build has no maps service');
      const url = new URL(address, document.baseURI);
      url.searchParams.set('libraries', 'places,drawing,geometry');
      // The phone app is known to the maps service by its own id.
      if (key && !globalThis.nativeShell) url.searchParams.set('key', key);
      url.searchParams.set('callback', 'qvGoogleMaps._onload');
      url.searchParams.set('language', GOOGLE_LANGUAGE_CODES[this.languageId] ?? 'en');

      globalThis.qvGoogleMaps = { _onload: () => this.zone.run(() => resolve(google!.maps)) };
      const script = Object.assign(document.createElement('script'), { src: url.href, async: true });
      script.onerror = () => reject(new Error('The maps service is out of reach'));
      document.head.append(script);
    });
  }
}

declare global {
  /** Called by the maps service's script when it is ready. */
  var qvGoogleMaps: { _onload(): void } | undefined;
}
