/** The kinds of places to which the maps service can limit its suggestions for a typed text. */
export const GOOGLE_AUTO_COMPLETE_TYPES = {
  ESTABLISHMENT: 'establishment',
  GEOCODE: 'geocode',
  ADDRESS: 'address',
  REGIONS: '(regions)',
  CITIES: '(cities)',
} as const;
export type GoogleAutoCompleteType = (typeof GOOGLE_AUTO_COMPLETE_TYPES)[keyof typeof GOOGLE_AUTO_COMPLETE_TYPES];

/** The maps service's types of places. */
export const GOOGLE_ADDRESS_TYPES = {
  STREET_ADDRESS: 'street_address',
  ROUTE: 'route',
  INTERSECTION: 'intersection',
  POLITICAL: 'political',
  COUNTRY: 'country',
  ADMINISTRATIVE_AREA_LEVEL_1: 'administrative_area_level_1',
  ADMINISTRATIVE_AREA_LEVEL_2: 'administrative_area_level_2',
  ADMINISTRATIVE_AREA_LEVEL_3: 'administrative_area_level_3',
  ADMINISTRATIVE_AREA_LEVEL_4: 'administrative_area_level_4',
  ADMINISTRATIVE_AREA_LEVEL_5: 'administrative_area_level_5',
  COLLOQUIAL_AREA: 'colloquial_area',
  LOCALITY: 'locality',
  POSTAL_TOWN: 'postal_town',
  WARD: 'ward',
  SUBLOCALITY: 'sublocality',
  NEIGHBORHOOD: 'neighborhood',
  PREMISE: 'premise',
  SUBPREMISE: 'subpremise',
  POSTAL_CODE: 'postal_code',
  NATURAL_FEATURE: 'natural_feature',
  AIRPORT: 'airport',
  PARK: 'park',
  POINT_OF_INTEREST: 'point_of_interest',
} as const;

/** The maps service's language codes by language id. */
export const GOOGLE_LANGUAGE_CODES: Readonly<Record<number, string>> = {
  1: 'iw',
  2: 'en',
  3: 'es',
  4: 'ru',
  5: 'fr',
  6: 'ar',
};
