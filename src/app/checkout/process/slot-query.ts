import { HOUSE_ENTRIES } from '../../areas/address-form/fields';
import { isMapMethod } from '../../areas/address-form/rules';
import type { SlotQuery } from '../../areas/delivery-times';
import { type CheckoutMethod, DELIVERY_TYPES, type DeliveryType } from '../../areas/enums';
import type { Cart } from '../../cart/cart';
import type { Config } from '../../frame/config/config';
import { translate } from '../../frame/filters/translate';
import type { OrderDraft } from '../order-draft';
import type { AddressDetails } from '../types';

/** For each delivery method, the type of the areas in which to search for slots. */
export const AREA_TYPES: Record<CheckoutMethod, DeliveryType> = {
  delivery: DELIVERY_TYPES.DELIVERY,
  pickup: DELIVERY_TYPES.PICKUP,
  pickAndGo: DELIVERY_TYPES.PICK_AND_GO,
};

/** Returns the query for the areas and slots of the order. For a delivery, it contains the order's address. */
export function slotQuery(draft: OrderDraft, cart: Cart, config: Config, placeId?: string): SlotQuery {
  const query = {
    cartId: cart.serverCartId,
    languageId: config.language.id,
    isDeliveryWithinDaysByTag: config.retailer!.isDeliveryWithinDaysByTag,
  };
  if (!draft.isDelivery) return query;
  const { addressDetails = {} } = draft;
  const { street, houseNumber, city, state, zipCode, lat, lng, ...address } = addressDetails;
  const externalPlaceId = placeId ?? address.externalPlaceId ?? undefined;
  const isDropPinAddress = !!(lat && lng) && !address.externalPlaceId;
  const [entry, text1] = [entryOf(addressDetails), addressLine(addressDetails, config)];
  return {
    ...query,
    address: { text1, street, houseNumber, entry, city, state, zipCode, isDropPinAddress, isNewAddressVersion: true },
    externalPlaceId,
    ...(isMapMethod(config.retailer!) && lat && lng && { lat, lng }),
  };
}

/**
 * Returns the line with the street and the house number. If the maps service finds the area, the shopper has entered
 * that line. Otherwise, the form usually has two fields, which are joined here.
 */
export function addressLine({ text1, street, houseNumber }: AddressDetails, { retailer }: Config): string | undefined {
  return isMapMethod(retailer!) || !street ? text1 : [street, houseNumber].filter(Boolean).join(' ');
}

const entryOf = ({ entry }: AddressDetails) => (!entry || entry === translate(HOUSE_ENTRIES[0]) ? undefined : entry);
