import { Injectable, inject } from '@angular/core';
import { Api } from '../../frame/api/api';
import type { GeocoderResult, LatLng } from '../types';
import { GOOGLE_ADDRESS_TYPES, GOOGLE_AUTO_COMPLETE_TYPES, GoogleAutoCompleteType } from './maps-data';
import { QvGoogleMaps } from './maps';

/** A place that the maps service proposes for a typed text. */
export interface Prediction {
  description: string;
  place_id: string;
  types: string[];
  terms: { value: string }[];
  structured_formatting: { main_text: string; secondary_text?: string };
}

export interface PlacesOptions {
  types?: GoogleAutoCompleteType;
  /** Only within that place. */
  placeId?: string;
  zipCode?: string;
  validZipCode?: boolean;
  languageId?: number;
}

/** Too wide or too vague to deliver to. */
const EXCLUDED: readonly string[] = [
  GOOGLE_ADDRESS_TYPES.INTERSECTION,
  GOOGLE_ADDRESS_TYPES.COUNTRY,
  GOOGLE_ADDRESS_TYPES.PARK,
  GOOGLE_ADDRESS_TYPES.ADMINISTRATIVE_AREA_LEVEL_1,
  GOOGLE_ADDRESS_TYPES.ADMINISTRATIVE_AREA_LEVEL_2,
];

/** Asks the maps service through the back end, without its script. */
@Injectable({ providedIn: 'root' })
export class QvGoogleMapsUtil {
  private readonly api = inject(Api);
  private readonly maps = inject(QvGoogleMaps);

  /** Nothing when the address isn't found. Nobody hears of a failure: a map or a distance goes without. */
  async positionByAddress(address: string): Promise<LatLng | undefined> {
    const { languageId } = await this.maps.getData();
    const { results } = await this.api.request<{ results: GeocoderResult[] }>(
      { url: '/v2/google-maps/address', params: { address, languageId } },
      { fireAndForgot: true },
    );
    return results[0]?.geometry.location;
  }

  /** Nobody hears of a failure: while one types, the next answer is on its way. */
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
