import type { Address } from '../../account/types';
import type { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { storedTypedPlace } from '../../areas/typed-place';
import type { Config } from '../../frame/config/config';

/**
 * Returns the address in the shopper's account. If its street or city is missing, usually fills it in with what they
 * typed to find their area.
 */
export function completeStoredAddress(
  stored: Address | undefined,
  areas: QvDeliveryAreasService,
  { retailer }: Config,
): Address | undefined {
  const { address, area, components } = storedTypedPlace();
  const city = components ? areas.addressComponentsToQvAddress(components).city : area;
  if (!stored || !city || stored.city === city || retailer!.settings.autocompleteAddressField) return stored;
  return { ...stored, text1: stored.text1 || (address ?? ''), city: stored.city || city };
}
