import { Injectable, inject } from '@angular/core';
import { Api } from '../frame/api/api';
import type { ApiOptions } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { CityType, FILTER_ADDRESS_MODE, FilterAddressMode } from './enums';
import { GOOGLE_ADDRESS_TYPES } from './maps/maps-data';
import { PlacesOptions, Prediction, QvGoogleMapsUtil } from './maps/maps-util';
import type { GeocoderResult } from './types';

/** An address, a city or a zip code that the shopper may have meant. */
export interface AddressSuggestion {
  name: string;
  component: { text1?: string; city?: string; zipCode?: string; externalPlaceId?: string };
  placeTypes: string[];
  /**
   * The text with which the address form compares what the shopper has typed. For an address, it consists of the
   * address line and the city, such as "5 High Street, London".
   */
  mainValue: string;
  placeId?: string;
}

export interface AddressFormSettings {
  /** The keys are fields: city, address, zipCode, entrance, floor, apartment, buildingCode, state, comments. */
  settings: Record<string, { isEnabled?: boolean; isMandatory?: boolean; label?: string }>;
  /** Limits the suggested addresses to a city or a zip code. 0 or undefined: no limit. */
  mode?: FilterAddressMode | 0;
}

export interface InternalCity {
  id: number;
  name: string;
  type: CityType;
}

interface ProviderAddress {
  street?: string;
  buildingNumber?: string;
  buildingName?: string;
  subBuildingName?: string;
  locality?: string;
  city?: string;
  country?: string;
}

/** A building that a zip code provider has found. */
export interface ZipCodeAddress extends ProviderAddress {
  text1: string;
  /** The whole address, for the list from which the shopper chooses. */
  description: string;
  houseNumber?: string;
}

/** Looks up addresses, cities and zip codes. */
@Injectable({ providedIn: 'root' })
export class AddressService {
  private readonly api = inject(Api);
  private readonly config = inject(Config);
  private readonly maps = inject(QvGoogleMapsUtil);
  private addressSetting?: { isEnabled: boolean };

  /** Searches the back end's own list of cities. */
  getInternalCities(term: string): Promise<{ cities: InternalCity[] }> {
    const params = { term, size: 8 };
    return this.api.request({ url: '/v2/addresses/cities', params, cache: true }, { fireAndForgot: true });
  }

  /** Searches the streets of a city that `getInternalCities` has returned. */
  getStreets(term: string, cityId: number): Promise<{ streets: { name: string }[] }> {
    const params = { term, cityId, size: 8 };
    return this.api.request({ url: '/v2/addresses/streets', params, cache: true }, { fireAndForgot: true });
  }

  /** Returns whether the retailer's own address form is enabled. Caches the first response. */
  async isEnabledAddressSetting(apiOptions?: ApiOptions): Promise<{ isEnabled: boolean }> {
    const url = '/v2/retailers/:rid/address-setting/is-enabled-address-setting';
    return (this.addressSetting ||= await this.api.request<{ isEnabled: boolean }>({ url }, apiOptions));
  }

  getAddressFormSettings(): Promise<AddressFormSettings> {
    return this.api.request({ url: '/v2/retailers/:rid/address-setting/address-form-settings' });
  }

  /** Suggests addresses for the typed text. A filtering mode limits them to the given city or zip code. */
  async getAddressAutoCompleteOptions(
    text: string,
    options: PlacesOptions & { addressFilteringMode?: FilterAddressMode | 0; city?: string } = {},
  ): Promise<AddressSuggestion[]> {
    const { addressFilteringMode: mode, placeId, city = '', zipCode, languageId } = options;
    if (!text || (mode === FILTER_ADDRESS_MODE.ZIP_CODE && !zipCode)) return [];
    const filters = {
      [FILTER_ADDRESS_MODE.CITY]: { placeId, languageId },
      [FILTER_ADDRESS_MODE.ZIP_CODE]: { zipCode, languageId },
      0: {},
    };
    const isInCity = ({ terms }: Prediction) =>
      mode !== FILTER_ADDRESS_MODE.CITY || terms.some(({ value }) => value.toLowerCase().includes(city.toLowerCase()));
    return (await this.maps.placesAutocomplete(text, filters[mode ?? 0]))
      .filter(place => !isLocality(place) && isInCity(place))
      .map(({ description, place_id, types, structured_formatting: { main_text, secondary_text = '' } }) => {
        const component = { text1: main_text, city: secondary_text.split(', ')[0], externalPlaceId: place_id };
        return {
          name: description,
          component,
          placeTypes: types,
          mainValue: `${component.text1}, ${component.city}`,
        };
      });
  }

  async getCitiesFromGoogleMapApi(text: string): Promise<{ cities: AddressSuggestion[] }> {
    const places = await this.maps.placesAutocomplete(text);
    return { cities: places.filter(isLocality).map(place => toSuggestion(place, 'city')) };
  }

  async getZipCodeFromGoogleMapApi(zipCode: string): Promise<{ zipCodes: AddressSuggestion[] }> {
    const places = await this.maps.placesAutocomplete(zipCode, { zipCode, validZipCode: true });
    const zipCodes = places.filter(({ types }) => types.includes(GOOGLE_ADDRESS_TYPES.POSTAL_CODE));
    return { zipCodes: zipCodes.map(place => toSuggestion(place, 'zipCode')) };
  }

  /** Returns the buildings that have the zip code, or an empty list if the retailer's provider finds none. */
  async getAddressByZipCode(zipCode: string): Promise<ZipCodeAddress[]> {
    const params = { zipCode, languageId: this.config.retailer?.languageId };
    const url = '/v2/zipcode-providers/:rid/address';
    const answer = await this.api.request<{ results?: ProviderAddress[] } | null>({ url, params });
    return (answer?.results ?? []).map(result => {
      const { street, buildingNumber, buildingName, subBuildingName, city, country } = result;
      const joinParts = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(', ');
      const numbered = [buildingNumber, street].filter(Boolean).join(' ');
      return {
        ...result,
        text1: joinParts(subBuildingName, buildingName, numbered),
        description: joinParts(
          subBuildingName,
          buildingName,
          buildingNumber,
          street,
          [city, zipCode].filter(Boolean).join(' '),
          country,
        ),
        houseNumber: buildingNumber,
      };
    });
  }

  /** Finds places by address, position or place id. Returns an empty list if the request fails. */
  geocodeByGgMapApi(params: {
    address?: string;
    lat?: number;
    lng?: number;
    googlePlaceId?: string;
    languageId?: number;
  }): Promise<{ results: GeocoderResult[] }> {
    return this.api
      .request<{ results: GeocoderResult[] }>({ url: '/v2/google-maps/address', params }, { hideError: true })
      .catch(() => ({ results: [] }));
  }
}

const LOCALITIES: readonly string[] = [
  GOOGLE_ADDRESS_TYPES.LOCALITY,
  GOOGLE_ADDRESS_TYPES.SUBLOCALITY,
  GOOGLE_ADDRESS_TYPES.NEIGHBORHOOD,
];

const isLocality = ({ types }: Prediction) => types.some(type => LOCALITIES.includes(type));

const toSuggestion = (place: Prediction, part: 'city' | 'zipCode'): AddressSuggestion => ({
  name: place.description,
  component: { [part]: place.structured_formatting.main_text },
  placeTypes: place.types,
  mainValue: place.structured_formatting.main_text,
  placeId: place.place_id,
});
