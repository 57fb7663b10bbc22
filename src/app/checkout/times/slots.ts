import { DELIVERY_CHOICES, DELIVERY_TIMES_TYPES, DeliveryChoice } from '../../areas/enums';
import type { AreaOfTimes, SlotDay, TimeSlot, Times } from '../../areas/types';
import type { BranchArea, TimesDetails } from '../types';

const { LOCAL_DELIVERY, SHIPPING } = DELIVERY_CHOICES;
const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/** Returns all slots of an area in the list `areas` of a response. Its field `times` may contain only the express slot. */
export const timesIn = ({ times, timesObject }: AreaOfTimes): Times | undefined => timesObject?.times ?? times;

/**
 * Returns how an area delivers: itself, by a carrier, or both. `localDelivery` may be an empty object if only a carrier
 * delivers.
 */
export function deliveryChoicesOf({ localDelivery, shipping }: Times = {}): DeliveryChoice[] {
  if (!shipping?.length) return localDelivery ? [LOCAL_DELIVERY] : [];
  return Object.keys(localDelivery ?? {}).length ? [LOCAL_DELIVERY, SHIPPING] : [SHIPPING];
}

export function hasFreeExpressSlot({ localDelivery }: Times = {}): boolean {
  const slot = localDelivery?.[EXPRESS_DELIVERY];
  return !!slot && !slot.isFull;
}

/**
 * Finds the chosen day and slot among the current slots of an area. Both are missing in the result if the slot is no
 * longer available, even if the area still has other slots on that day.
 */
export function findChosenSlot(
  { deliveryChoice, deliveryDay, deliveryTime }: TimesDetails,
  { times }: BranchArea,
): Pick<TimesDetails, 'deliveryDay' | 'deliveryTime'> {
  if (deliveryChoice === SHIPPING) {
    const keys = ['carrierCode', 'serviceCode', 'date'];
    const isSame = (a: object, b: object) => keys.every(key => a[key as never] === b[key as never]);
    return { deliveryDay: times?.shipping?.find(each => deliveryDay && isSame(each, deliveryDay)) };
  }
  const { localDelivery: local = {} } = times ?? {};
  const isWanted = (slot?: TimeSlot) => !!slot && slot.id === deliveryTime?.id;
  const days = local[REGULAR] ?? [];
  // A slot has the same id every week, so the date has to match, too.
  const date = deliveryDay?.date && new Date(deliveryDay.date).getTime();
  const isDay = (day: SlotDay) => !date || new Date(day.date).getTime() === date;
  const regular = days.find(each => isDay(each) && each.times?.some(isWanted));
  if (regular) return { deliveryDay: regular, deliveryTime: regular.times.find(isWanted) };
  // Express slots and deliveries within hours or days belong to no particular day, so they count for the first one. An
  // area may have only such slots, and no days.
  const express = hasFreeExpressSlot(times) ? local[EXPRESS_DELIVERY] : undefined;
  const special = [local[DELIVERY_WITHIN_HOURS], express, local[DELIVERY_WITHIN_DAYS]].find(isWanted);
  return special ? { deliveryDay: days[0] ?? (deliveryDay as SlotDay), deliveryTime: special } : {};
}

/** Finds the chosen day, even if the chosen slot is no longer available. */
export function findChosenDay({ deliveryDay }: TimesDetails, { times }: BranchArea): SlotDay | undefined {
  const isSame = ({ date }: SlotDay) => new Date(date).getTime() === new Date(deliveryDay?.date ?? '').getTime();
  return times?.localDelivery?.[REGULAR]?.find(isSame);
}

/**
 * Appends days that were loaded earlier (`before`) to the newly loaded ones. A response contains only the first days,
 * but the shopper may have loaded more of them before, and chosen one.
 */
export function keepLaterDays(before: BranchArea, { times }: BranchArea): void {
  const days = times?.localDelivery?.[REGULAR];
  const last = days?.at(-1);
  const isLater = ({ date }: SlotDay) => !!last && new Date(date) > new Date(last.date);
  days?.push(...(before.times?.localDelivery?.[REGULAR]?.filter(isLater) ?? []));
}

/**
 * Returns whether the shopper has chosen a time, and the area still offers it. The area may have changed with the
 * address.
 */
export function isChosenTimeAvailable(details: TimesDetails = {}): boolean {
  const { branchArea, deliveryChoice, deliveryDay, deliveryTime } = details;
  const isChosen = !!deliveryDay && (!!deliveryTime || deliveryChoice === SHIPPING);
  return isChosen && (!branchArea || !!findChosenSlot(details, branchArea).deliveryDay);
}

/**
 * Puts the slot first in the day, and returns it. If the day already has a slot of this type, uses that one instead.
 */
export function putTypeFirst(day: SlotDay, slot: TimeSlot): TimeSlot {
  const first = day.times.find(({ type }) => type === slot.type) ?? slot;
  day.times = [first, ...day.times.filter(each => each !== first)];
  return first;
}
