import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { GeocoderResult, LatLng } from '../types';
import { GOOGLE_ADDRESS_TYPES, GOOGLE_AUTO_COMPLETE_TYPES, GoogleAutoCompleteType } from './maps-data';
import { QvGoogleMaps } from './maps';

/** A place that the maps service suggests for a typed text. */
export interface Prediction {
  description: string;
  place_id: string;
  types: string[];
  terms: { value: string }[];
  structured_formatting: { main_text: string; secondary_text?: string };
}

export interface PlacesOptions {
  types?: GoogleAutoCompleteType;
  /** Limits the suggestions to this place. */
  placeId?: string;
  zipCode?: string;
  validZipCode?: boolean;
  languageId?: number;
}

/** Types of places that are too large or too vague for a delivery. */
const EXCLUDED: readonly string[] = [
  GOOGLE_ADDRESS_TYPES.INTERSECTION,
  GOOGLE_ADDRESS_TYPES.COUNTRY,
  GOOGLE_ADDRESS_TYPES.PARK,
  GOOGLE_ADDRESS_TYPES.ADMINISTRATIVE_AREA_LEVEL_1,
  GOOGLE_ADDRESS_TYPES.ADMINISTRATIVE_AREA_LEVEL_2,
];

/** Sends requests to the maps service through the back end. This doesn't need the maps service's script. */
@Injectable({ providedIn: 'root' })
export class QvGoogleMapsUtil {
  private readonly api = inject(Api);
  private readonly maps = inject(QvGoogleMaps);

  /**
   * Returns the position of an address, or undefined if it isn't found. A failure shows no alert, because the caller
   * can do without the position.
   */
  async positionByAddress(address: string): Promise<LatLng | undefined> {
    const { languageId } = await this.maps.getData();
    const { results } = await this.api.request<{ results: GeocoderResult[] }>(
      { url: '/v2/google-maps/address', params: { address, languageId } },
      { fireAndForgot: true },
    );
    return results[0]?.geometry.location;
  }

  /**
   * Suggests places for the typed text. A failure shows no alert, because the next request follows soon while the
   * shopper types.
   */
  async placesAutocomplete(text: string, options: PlacesOptions = {}): Promise<Prediction[]> {
    if (!text) return [];
    const { languageId, countriesIso } = await this.maps.getData();
    const params = {
      address: text,
      types: GOOGLE_AUTO_COMPLETE_TYPES.GEOCODE,
      countriesIso,
      ...options,
      languageId: options.languageId ?? languageId,
    };
    const { results = [] } = await this.api.request<{ results?: Prediction[] }>(
      { url: '/v2/google-maps/auto-complete', params },
      { fireAndForgot: true },
    );
    return results.filter(({ types }) => !types.some(type => EXCLUDED.includes(type)));
  }
}
