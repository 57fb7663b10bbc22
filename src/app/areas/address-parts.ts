import type { AddressComponent, AddressParts, GeocoderResult, MapAddress } from './types';

/** The maps service's names for the parts of an address. */
const GOOGLE_MAP_ADDRESS_TYPES = {
  ROUTE: 'route',
  PREMISE: 'premise',
  COUNTRY: 'country',
  LOCALITY: 'locality',
  ZIP_CODE: 'postal_code',
  POSTAL_TOWN: 'postal_town',
  SUB_LOCALITY: 'sublocality',
  NEIGHBORHOOD: 'neighborhood',
  STREET_NUMBER: 'street_number',
  ESTABLISHMENT: 'establishment',
  ADMIN_AREA_LV1: 'administrative_area_level_1',
  ADMIN_AREA_LV2: 'administrative_area_level_2',
} as const;
const TYPES = GOOGLE_MAP_ADDRESS_TYPES;

/** For each part: whether to read a component's long or short name, and the component types in order of preference. */
const SOURCES: Record<keyof AddressParts, [name: 'long_name' | 'short_name', ...types: string[]]> = {
  houseNumber: ['long_name', TYPES.STREET_NUMBER, TYPES.PREMISE],
  route: ['long_name', TYPES.ROUTE, TYPES.ESTABLISHMENT],
  zipCode: ['long_name', TYPES.ZIP_CODE],
  country: ['long_name', TYPES.COUNTRY],
  countryCode: ['short_name', TYPES.COUNTRY],
  // In Britain, the second level is the county, such as "West Sussex", so the postal town comes first.
  city: ['long_name', TYPES.LOCALITY, TYPES.SUB_LOCALITY, TYPES.POSTAL_TOWN, TYPES.ADMIN_AREA_LV2],
  state: ['short_name', TYPES.ADMIN_AREA_LV1],
};

function extractInfoFromAddressComponents(components: AddressComponent[]): AddressParts {
  const parts = Object.entries(SOURCES).map(([part, [name, ...types]]) => {
    const component = types.map(type => components.find(each => each.types.includes(type))).find(Boolean);
    return [part, component?.[name] ?? ''];
  });
  return Object.fromEntries(parts) as AddressParts;
}

/**
 * Builds an address line from house number and route, in the country's order. If both are missing, the line is `text`,
 * for example the city. Without a `text`, the line stays empty, even if house number and route are known.
 */
export function constructAdrsText1(
  countryCode: string,
  houseNumber: string,
  route: string,
  text: string,
): { value: string; hasHouseNumberAndRoute: boolean } {
  if (!text) return { value: '', hasHouseNumberAndRoute: true };
  if (!houseNumber || !route) return { value: houseNumber || route || text, hasHouseNumberAndRoute: false };
  const orders: Record<string, string> = {
    ES: `${route}, ${houseNumber}`,
    RU: `${route}, ${houseNumber}`,
    IL: `${route} ${houseNumber}`,
  };
  return { value: orders[countryCode] ?? `${houseNumber} ${route}`, hasHouseNumberAndRoute: true };
}

/** Returns the fields of an address that the shopper has typed, from the parts that the maps service found in it. */
export function addressComponentsToQvAddress(components: AddressComponent[]): {
  city?: string;
  text1: string;
  zipCode?: string;
} {
  const parts: Partial<Record<string, string>> = {};
  for (const { types, long_name } of components) {
    for (const type of types) if (type !== 'locality' || !parts[type]) parts[type] = long_name;
  }
  const { route = '', premise, street_number: number = '' } = parts;
  const street = (premise ? premise + ' ' : '') + route;
  const country = components.find(({ types }) => types.includes('country'))?.short_name ?? '';
  return {
    // British and Swedish addresses have a postal town instead of a locality.
    city: parts['sublocality'] ?? parts['locality'] ?? parts['postal_town'],
    // In the country's order, or the maps service wouldn't recognize the address in the checkout.
    text1: constructAdrsText1(country, number, street, street || number).value,
    zipCode: parts['postal_code'],
  };
}

/** Converts a result of the maps service's geocoder to an address. */
export function toMapAddress({ address_components, geometry, place_id }: GeocoderResult): MapAddress {
  const { houseNumber, route, ...parts } = extractInfoFromAddressComponents(address_components);
  const { value, hasHouseNumberAndRoute } = constructAdrsText1(parts.countryCode, houseNumber, route, parts.city);
  return { ...geometry.location, placeId: place_id, text1: value, hasHouseNumberAndRoute, ...parts };
}
