import type { Address } from '../../account/types';
import { addressComponentsToQvAddress } from '../../areas/address-parts';
import { storedTypedPlace } from '../../areas/typed-place';
import type { Config } from '../../frame/config/config';

/**
 * Returns the city that the shopper typed to find their area. Returns an empty string if they typed a zip code or a
 * whole address instead.
 */
export const typedCity = (area?: string | null): string => (!area || /\p{Nd}/u.test(area) ? '' : area);

/**
 * Returns the address in the shopper's account. If it has no city, usually fills in the city and a missing street with
 * what the shopper typed to find their area. Never adds a typed street to the account's city, because the street may be
 * in another one.
 */
export function completeStoredAddress(stored: Address | undefined, { retailer }: Config): Address | undefined {
  const { address, area, components } = storedTypedPlace();
  const { city, text1 } = components
    ? addressComponentsToQvAddress(components)
    : { city: typedCity(area), text1: address };
  if (!stored || !city || stored.city || retailer!.settings.autocompleteAddressField) return stored;
  return { ...stored, text1: stored.text1 || (text1 ?? ''), city };
}
