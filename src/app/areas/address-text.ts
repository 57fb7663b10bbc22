import type { Address, UserSettings } from '../account/types';
import { display } from '../frame/filters/display';
import type { AddressComponent } from './types';

/** Fields that an address has only while the shopper edits it. */
const OF_FORMS = [
  'buildingName',
  'buildingNumber',
  'subBuildingName',
  // `normalizeFields` adds it to an address that was found by its zip code.
  'address_components',
  'geoCoordinates',
  'isSuggestedAddress',
  'hasHouseNumberAndRoute',
  'isShowEditAddress',
  'placeId',
  'listedCity',
  'renamed',
  'isDisabledAddressField',
];

/** Reads the address of a place that the maps service has suggested. No screen uses this function yet. */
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

/**
 * Returns street and house number. Some addresses have them in separate fields instead of `text1`. `text2` is the last
 * resort, because it may be a note for the courier.
 */
export const streetLine = ({ text1, text2, street, houseNumber }: Address): string =>
  text1 || [street, houseNumber].filter(Boolean).join(' ') || text2 || '';

/**
 * Returns the given address, or else the shopper's first one, as one line of text. Returns undefined if the shopper has
 * no stored address.
 */
export function compiledUserAddress({ addresses }: UserSettings, address = addresses?.[0]): string | undefined {
  if (!addresses?.length) return undefined;
  const { city, country } = address!;
  return [streetLine(address!), city, country].filter(Boolean).join(' ').trim();
}

/** Removes the fields that aren't saved in the shopper's account. */
export function cleanUserAddressObject(address: Address): void {
  for (const key of OF_FORMS) delete address[key as keyof Address];
}

/** Whether at least one main part of the address is filled in. */
export const checkAddressFields = ({ city, text1, zipCode, country }: Address): boolean =>
  !!(city || text1 || zipCode || country);
