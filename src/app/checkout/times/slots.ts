import { DELIVERY_CHOICES, DELIVERY_TIMES_TYPES, DeliveryChoice } from '../../areas/enums';
import type { SlotDay, TimeSlot, Times } from '../../areas/types';
import type { BranchArea, TimesDetails } from '../types';

const { LOCAL_DELIVERY, SHIPPING } = DELIVERY_CHOICES;
const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/** A slot that the cart doesn't fit can't be chosen; `customData` says why. */
export type CheckoutSlot = TimeSlot & {
  customData?: { exceededLimit: boolean; hasNonExpressProducts: boolean; productsLimit?: number };
};

/** How the area brings orders: itself, or by a carrier. */
export const waysOf = ({ localDelivery, shipping }: Times = {}): DeliveryChoice[] => [
  ...(localDelivery ? [LOCAL_DELIVERY] : []),
  ...(shipping?.length ? [SHIPPING] : []),
];

/** The chosen day and slot in an area whose records are new; what isn't there any more is nothing. */
export function findAgain(
  { deliveryChoice, deliveryDay, deliveryTime }: TimesDetails,
  { times }: BranchArea,
): Pick<TimesDetails, 'deliveryDay' | 'deliveryTime'> {
  if (deliveryChoice === SHIPPING) {
    const keys = ['carrierCode', 'serviceCode', 'date'];
    const isSame = (a: object, b: object) => keys.every(key => a[key as never] === b[key as never]);
    return { deliveryDay: times?.shipping?.find(each => deliveryDay && isSame(each, deliveryDay)) };
  }
  const local = times?.localDelivery;
  const wanted = deliveryTime?.id;
  for (const day of wanted ? (local?.[REGULAR] ?? []) : []) {
    const special = [local?.[DELIVERY_WITHIN_HOURS], local?.[EXPRESS_DELIVERY], local?.[DELIVERY_WITHIN_DAYS]];
    const all = [...(day.times ?? []), ...(day.isToday ? special : [])];
    const slot = all.find(each => each?.id === wanted);
    if (slot) return { deliveryDay: day, deliveryTime: slot };
  }
  return {};
}

/** A time is chosen, and the area has it: the address may have changed since. */
export function hasTime(details: TimesDetails = {}): boolean {
  const { branchArea, deliveryChoice, deliveryDay, deliveryTime } = details;
  const isChosen = !!deliveryDay && (!!deliveryTime || deliveryChoice === SHIPPING);
  return isChosen && (!branchArea || !!findAgain(details, branchArea).deliveryDay);
}

/** Puts a slot before those of the day, unless one of its kind is there. Answers the one that is there then. */
export function putFirst(day: SlotDay, slot: CheckoutSlot): CheckoutSlot {
  const present = day.times.find(({ type }) => type === slot.type);
  if (!present) day.times.unshift(slot);
  return present ?? slot;
}
