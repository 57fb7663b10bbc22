import type { Address } from '../../account/types';
import type { FormAddress } from './types';

/** What is known of an address beside what its form asks for. */
const BESIDE = ['friendlyName', 'countryCode', 'lat', 'lng', 'externalPlaceId'] as const;

export interface AddressField {
  /** What of the address it holds. */
  property: Exclude<keyof Address, 'id' | (typeof BESIDE)[number]>;
  /** Its element in the checkout and in the account. */
  ids: [checkout: string, account: string];
  label: string;
  /** Said when it is left empty. */
  error: string;
  /** What a browser may fill it with. */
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
 * Every field that an address form may have; what stands here is saved and ordered by itself. A retailer's own form names
 * the texts. A new field is also named in `Address`, in `answer-form.ts` if its name doesn't tell there that it is a text,
 * and in `OF_HOUSE` if it is another for each house.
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
    'off',
    true,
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

/** All that the back end takes of an address. Whatever a form may ask for is part of it by itself. */
export const wholeAddress = (address: FormAddress): Omit<Address, 'id'> =>
  Object.fromEntries([...ASKED, ...BESIDE].map(each => [each, address[each]]));

/** Whether an address is at the same place and says the same in all fields. */
export function isSameAddress(address: FormAddress, other: FormAddress): boolean {
  const properties = [...ASKED, 'lat', 'lng'] as const;
  return properties.every(each => String(address[each] ?? '') === String(other[each] ?? ''));
}

/** Said of a place beside where it is, and who is there. */
const DETAILS = ['friendlyName', 'entry', 'floor', 'apartment', 'buildingCode', 'text2'] as const;

/**
 * What was changed of the address that a form began with, on top of the one that holds now. A place is one thing: its
 * parts aren't mixed with those of another. With `isNewer`, what `now` says anew has been given after the address.
 */
export function changedOnTop(
  address: FormAddress,
  begun: FormAddress,
  now?: FormAddress,
  { isNewer = false } = {},
): FormAddress {
  const place = (of: FormAddress) => ({ ...of, ...Object.fromEntries(DETAILS.map(each => [each, undefined])) });
  if (!now || !isSameAddress(place(address), place(begun))) return { ...address };
  const isChanged = (of: FormAddress, each: (typeof DETAILS)[number]) =>
    String(of[each] ?? '') !== String(begun[each] ?? '');
  // The shopper's own name, which each language writes in its way, says nothing of whom an order is for.
  const isOver = (each: (typeof DETAILS)[number]) => isNewer && each !== 'friendlyName' && isChanged(now, each);
  const changed = DETAILS.filter(each => isChanged(address, each) && !isOver(each));
  return { ...now, ...Object.fromEntries(changed.map(each => [each, address[each]])) };
}

/** The fields in their order on screen; which of them there are depends on the retailer. */
export const ORDERS = {
  /** The app's own form. */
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
  /** The retailer's form; what the shopper gives first narrows the addresses proposed. */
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

/** Translation keys of a building's entrances; the first is none. */
export const HOUSE_ENTRIES = ['NONE', ...'ABCDEFGHIJ'].map(entry => `HOUSE_ENTRY_${entry}`);
