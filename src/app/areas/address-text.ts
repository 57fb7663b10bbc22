import type { Address, UserSettings } from '../account/types';
import { display } from '../frame/filters/display';
import type { AddressComponent } from './types';

/** What address forms keep on an address for themselves. */
const OF_FORMS = [
  'buildingName',
  'buildingNumber',
  'subBuildingName',
  'geoCoordinates',
  'isSuggestedAddress',
  'hasHouseNumberAndRoute',
  'isShowEditAddress',
  'placeId',
  'listedCity',
  'isDisabledAddressField',
];

/** The address of a place that the maps service proposed; no screen needs it so far. */
export function getAddressFromAutocomplete({
  address_components: components,
}: {
  address_components?: AddressComponent[];
}): Pick<Address, 'country' | 'city' | 'zipCode' | 'text1' | 'text2'> {
  if (!components) return {};
  const part = (...wanted: string[]) =>
    components.find(({ types }) => types.some(type => wanted.includes(type)))?.long_name;
  const route = part('route');
  return {
    country: part('country') || display.retailer?.settings?.defaultShippingCountry,
    city: part('locality', 'postal_town'),
    zipCode: part('postal_code'),
    text1: route,
    text2: route,
  };
}

/** Street and house. A new customer's have yet to become a line; what else is noted may be for the courier. */
export const streetLine = ({ text1, text2, street, houseNumber }: Address): string =>
  text1 || [street, houseNumber].filter(Boolean).join(' ') || text2 || '';

/** An address of the shopper's, the first unless said otherwise, in one line; nothing for who has none. */
export function compiledUserAddress({ addresses }: UserSettings, address = addresses?.[0]): string | undefined {
  if (!addresses?.length) return undefined;
  const { city, country } = address!;
  return [streetLine(address!), city, country].filter(Boolean).join(' ').trim();
}

/** Takes from an address what only its form needed. */
export function cleanUserAddressObject(address: Address): void {
  for (const key of OF_FORMS) delete address[key as keyof Address];
}

/** It holds at least something of an address. */
export const checkAddressFields = ({ city, text1, zipCode, country }: Address): boolean =>
  !!(city || text1 || zipCode || country);
