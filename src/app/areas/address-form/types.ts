import type { Address } from '../../account/types';
import type { LatLng } from '../types';

/** An address while it is edited, with what only its form needs; `cleanUserAddressObject` takes that away again. */
export interface FormAddress extends Address {
  /** Of the city that was chosen from the suggestions. */
  placeId?: string;
  /** The city as the back end's list had it: in another language the list has another name for it. */
  listedCity?: { id: number; name: string };
  /** False once a pin found no house number or no street. */
  hasHouseNumberAndRoute?: boolean;
  /** The address line came from such a pin: it can be corrected, after a tap on its "Edit". */
  isShowEditAddress?: boolean;
  isDisabledAddressField?: boolean;
  geoCoordinates?: LatLng;
  /** One of several that the shopper was asked to choose from. */
  isSuggestedAddress?: boolean;
}
