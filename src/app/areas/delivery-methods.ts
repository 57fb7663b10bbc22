import { display } from '../frame/filters/display';
import { DELIVERY_TYPES, DeliveryType } from './enums';

const { DELIVERY, EXPRESS_DELIVERY, PICKUP, PICK_AND_GO, SCAN_AND_GO } = DELIVERY_TYPES;

const TEXTS: Record<DeliveryType, 'delivery' | 'pickup'> = {
  [DELIVERY]: 'delivery',
  [EXPRESS_DELIVERY]: 'delivery',
  [PICKUP]: 'pickup',
  [PICK_AND_GO]: 'pickup',
  [SCAN_AND_GO]: 'pickup',
};

/** Returns the part of a translation key that stands for the delivery type. */
export const getDeliveryTypeText = (type?: DeliveryType): 'delivery' | 'pickup' | '' => (type && TEXTS[type]) ?? '';

/** Returns whether the retailer's enabled branches offer pickup and delivery. No screen uses this function yet. */
export function getRetailerSupportedDeliveryMethod(): { isPickupSupported: boolean; isDeliverySupported: boolean } {
  const open = (display.retailer?.branches ?? []).filter(({ isDisabled }) => !isDisabled);
  const types = open.flatMap(({ areas = [] }) => areas.map(({ deliveryTypeId }) => deliveryTypeId));
  return { isPickupSupported: types.includes(PICKUP), isDeliverySupported: types.includes(DELIVERY) };
}
