import { NEW_ADDRESS_KEY } from '../account/enums';
import { tryParseJson } from '../frame/json';
import { onDevice } from '../frame/kept';
import { whenLeaving } from '../frame/when-leaving';
import type { ChosenArea } from './chosen-area';
import type { AddressComponent } from './types';

/** What the shopper typed to find the area. The device keeps it, as the checkout's address begins with it. */
interface TypedPlace {
  /** A city, the name of an area or a whole address. */
  area?: string | null;
  /** The line with the street. */
  address?: string | null;
  /** What the maps service made of it. */
  components?: AddressComponent[] | null;
}

const AREA = 'zentaroTypedAreaText';
const ADDRESS = 'zentaroTypedAddressText';
const COMPONENTS = 'zentaroTypedAreaAddressComponents';

export function typedPlace(): TypedPlace {
  const components = tryParseJson<unknown>(onDevice.getItem(COMPONENTS), null);
  return {
    area: onDevice.getItem(AREA),
    address: onDevice.getItem(ADDRESS),
    components: Array.isArray(components) ? components : null,
  };
}

/** Of the fields that are named, an empty one is forgotten; the others stay as they are. */
export function keepTypedPlace(chosen: ChosenArea, typed: TypedPlace): void {
  const { area, address, components } = typed;
  if ('area' in typed) chosen.setLocalStorageItem(AREA, area);
  if ('address' in typed) chosen.setLocalStorageItem(ADDRESS, address);
  if ('components' in typed) chosen.setLocalStorageItem(COMPONENTS, components && JSON.stringify(components));
}

/** Whoever comes back within a day still finds it, however long ago they typed it. */
export const renewTypedPlace = (chosen: ChosenArea): void => whenLeaving(() => keepTypedPlace(chosen, typedPlace()));

/** Once the shopper's record has the address: with them goes what was given for the next order. */
export function forgetTypedTexts(): void {
  for (const key of [AREA, ADDRESS, NEW_ADDRESS_KEY] as const) onDevice.removeItem(key);
}

/** Once an order is placed. */
export const forgetTypedComponents = (): void => onDevice.removeItem(COMPONENTS);
