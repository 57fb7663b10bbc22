import type { Address } from '../../account/types';
import type { LatLng } from '../types';

/** A name that the form has replaced by the one in the back end's list, often one in another language. */
export interface Renaming {
  field: 'city' | 'street' | 'country';
  from: string;
  to: string;
}

/** An address that is being edited. `cleanUserAddressObject` removes the fields that only the form needs. */
export interface FormAddress extends Address {
  /** The maps service's id of the city, if the city is one of the suggestions. */
  placeId?: string;
  /**
   * The city as it was last found in the back end's list. If the language changes, the list has another name for it.
   */
  listedCity?: { id: number; name: string };
  /** The names that the form has replaced, in their order. The shopper's account may still have the old ones. */
  renamed?: Renaming[];
  /** False only if the address comes from a pin on the map, and lacks the street or the house number. */
  hasHouseNumberAndRoute?: boolean;
  /**
   * Whether the address comes from a pin on the map and is incomplete. If so, the address line is disabled until the
   * shopper taps "Edit".
   */
  isShowEditAddress?: boolean;
  isDisabledAddressField?: boolean;
  geoCoordinates?: LatLng;
  /** Whether the shopper has chosen the address from several matches. */
  isSuggestedAddress?: boolean;
}
