import { NEW_ADDRESS_KEY } from '../account/enums';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { onHideOrDestroy } from '../frame/when-leaving';
import type { ChosenArea } from './chosen-area';
import type { AddressComponent } from './types';

/**
 * What the shopper typed to find the area. It is stored, because the checkout fills in the address with it, and because
 * the dialog about the area's product limit repeats the search.
 */
interface TypedPlace {
  /** A city, the name of an area or a whole address. */
  area?: string | null;
  /** The line with the street. */
  address?: string | null;
  /** The parts that the maps service has found in the text. */
  components?: AddressComponent[] | null;
}

const AREA = 'zentaroTypedAreaText';
const ADDRESS = 'zentaroTypedAddressText';
const COMPONENTS = 'zentaroTypedAreaAddressComponents';

export function storedTypedPlace(): TypedPlace {
  const components = tryParseJson<unknown>(onDevice.getItem(COMPONENTS), null);
  return {
    area: onDevice.getItem(AREA),
    address: onDevice.getItem(ADDRESS),
    components: Array.isArray(components) ? components : null,
  };
}

/** Stores the fields of `typed`. Empty fields are removed from the device, and missing fields stay as they are. */
export function storeTypedPlace(chosen: ChosenArea, typed: TypedPlace): void {
  const { area, address, components } = typed;
  if ('area' in typed) chosen.setLocalStorageItem(AREA, area);
  if ('address' in typed) chosen.setLocalStorageItem(ADDRESS, address);
  if ('components' in typed) chosen.setLocalStorageItem(COMPONENTS, components && JSON.stringify(components));
}

/** Stores the texts again whenever the shopper leaves the app, so that they expire a day after the last visit. */
export const renewTypedPlaceOnLeave = (chosen: ChosenArea): void =>
  onHideOrDestroy(() => storeTypedPlace(chosen, storedTypedPlace()));

/**
 * Removes the area and the address that the shopper has typed, and the details that they entered for the next order.
 * Call this when they have saved an address or placed an order.
 */
export function forgetTypedTexts(): void {
  for (const key of [AREA, ADDRESS, NEW_ADDRESS_KEY] as const) onDevice.removeItem(key);
}

/** Removes the parts of the typed address. Call this when an order is placed. */
export const forgetTypedComponents = (): void => onDevice.removeItem(COMPONENTS);
