import type { Address } from '../../account/types';
import type { FormAddress } from './types';

/** Parts of an address that have no field in `FIELDS`. */
const BESIDE = ['friendlyName', 'countryCode', 'lat', 'lng', 'externalPlaceId'] as const;

export interface AddressField {
  /** The property of the address that the field contains. */
  property: Exclude<keyof Address, 'id' | (typeof BESIDE)[number]>;
  /**
   * The id of the field's element in the checkout, and the one in the account. Call `AddressForm.elementId` to get the
   * right one, because the zip code field may have a third id.
   */
  ids: [checkout: string, account: string];
  label: string;
  /** The error message if the field is required but empty, or if its number is invalid. */
  error: string;
  /** The `autocomplete` attribute, which tells the browser what to fill in. */
  autocomplete: string;
  isNumber?: boolean;
}

const field = (
  property: AddressField['property'],
  ids: AddressField['ids'],
  label: string,
  error: string,
  autocomplete = 'off',
  isNumber = false,
): AddressField => ({ property, ids, label, error, autocomplete, isNumber });

/**
 * All fields that an address form can have. Saved addresses and orders contain the values of all of them.
 *
 * If you add a field, also add it to:
 * - `Address` and `ORDERS`
 * - `TEXT` or `NUMBER` in `answer-form.ts`, if these patterns don't match its name yet. They determine whether the app
 *   reads the field as a text or as a number.
 * - `OF_HOUSE`, if each house has its own value
 * - `DETAILS`, if it says nothing about the location, like the floor
 */
export const FIELDS = {
  zipLookup: field(
    'zipCode',
    ['autocomplete_address', 'autocomplete-address'],
    'Please type in your zip code',
    'Please enter a zip code',
    'postal-code',
  ),
  country: field(
    'country',
    ['country_autocomplete_input', 'country-input'],
    'Country',
    'Please enter a country',
    'country-name',
  ),
  city: field('city', ['city_input', 'city-input'], 'City', 'Please enter city', 'address-level2'),
  zipCode: field('zipCode', ['zip_code_input', 'zip-input'], 'Zip Code', 'Please enter a zip code', 'postal-code'),
  address: field(
    'text1',
    ['address_input', 'addressText-input'],
    'Address',
    'Please enter an address',
    'street-address',
  ),
  street: field('street', ['street_input', 'street-input'], 'Street', 'Please enter street', 'address-line1'),
  houseNumber: field(
    'houseNumber',
    ['house_number_input', 'house-number-input'],
    'House number',
    'Please enter house number',
  ),
  entrance: field('entry', ['entry_input', 'entrance-input'], 'Entrance', ''),
  floor: field('floor', ['floor_input', 'floor-input'], 'Floor', '', 'off', true),
  apartment: field('apartment', ['apartment_input', 'apartment-input'], 'Apartment', '', 'address-line2'),
  buildingCode: field('buildingCode', ['buildingCode_input', 'buildingCode-input'], 'Building code', ''),
  state: field('state', ['state_input', 'state-input'], 'State', '', 'address-level1'),
  comments: field('text2', ['text_2_input', 'addressText2-input'], 'More Details', ''),
};

export type FieldKey = keyof typeof FIELDS;

const ASKED = Object.values(FIELDS).map(({ property }) => property);

/** Returns all parts of an address that the back end stores, without the values that only the form needs. */
export const toStoredAddress = (address: FormAddress): Omit<Address, 'id'> =>
  Object.fromEntries([...ASKED, ...BESIDE].map(each => [each, address[each]]));

/** Whether both addresses have the same coordinates, and the same values in all fields. */
export function isSameAddress(address: FormAddress, other: FormAddress): boolean {
  const properties = [...ASKED, 'lat', 'lng'] as const;
  return properties.every(each => String(address[each] ?? '') === String(other[each] ?? ''));
}

/** Details that say nothing about the location of the address. */
const DETAILS = ['friendlyName', 'entry', 'floor', 'apartment', 'buildingCode', 'text2'] as const;

/**
 * Adds the details that the shopper has edited, such as the floor, to the address in their account. `begun` is the
 * address before the edit, `address` the edited one, and `now` the one in the account.
 *
 * If the same detail has also changed in the account, the shopper's edit counts. With `isNewer`, the account is newer
 * than the edit, so the account's value counts, except for `friendlyName`.
 */
export function mergeAddressChanges(
  address: FormAddress,
  begun: FormAddress,
  now?: FormAddress,
  { isNewer = false } = {},
): FormAddress {
  const place = (of: FormAddress) => ({ ...of, ...Object.fromEntries(DETAILS.map(each => [each, undefined])) });
  // If the shopper has edited the location, keep the whole edited address. Parts of two locations must not be mixed.
  if (!now || !isSameAddress(place(address), place(begun))) return { ...address };
  const isChanged = (of: FormAddress, each: (typeof DETAILS)[number]) =>
    String(of[each] ?? '') !== String(begun[each] ?? '');
  // `friendlyName` is the person who receives the order. By default, this is the shopper. The account may spell their
  // name differently in each language, so a different name in `now` doesn't mean that the shopper has changed it.
  const isOverridden = (each: (typeof DETAILS)[number]) => isNewer && each !== 'friendlyName' && isChanged(now, each);
  const changed = DETAILS.filter(each => isChanged(address, each) && !isOverridden(each));
  return { ...now, ...Object.fromEntries(changed.map(each => [each, address[each]])) };
}

/** The order of the fields on the screen. `AddressForm` decides which of them are visible. */
export const ORDERS = {
  /** For the app's standard form. */
  fixed: [
    'zipLookup',
    'country',
    'city',
    'zipCode',
    'address',
    'street',
    'houseNumber',
    'entrance',
    'floor',
    'apartment',
    'comments',
  ],
  /** For a retailer's own form that doesn't limit the suggested addresses to the typed zip code. */
  cityFirst: [
    'city',
    'address',
    'street',
    'houseNumber',
    'zipCode',
    'entrance',
    'floor',
    'apartment',
    'buildingCode',
    'state',
    'comments',
  ],
  /** For a retailer's own form that suggests only addresses with the typed zip code. */
  zipCodeFirst: [
    'zipCode',
    'address',
    'street',
    'houseNumber',
    'floor',
    'apartment',
    'city',
    'state',
    'comments',
    'entrance',
    'buildingCode',
  ],
} satisfies Record<string, FieldKey[]>;

/** Translation keys for the entrances of a building. The first one stands for no entrance. */
export const HOUSE_ENTRIES = ['NONE', ...'ABCDEFGHIJ'].map(entry => `HOUSE_ENTRY_${entry}`);
