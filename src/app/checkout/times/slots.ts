import { DELIVERY_CHOICES, DELIVERY_TIMES_TYPES, DeliveryChoice } from '../../areas/enums';
import type { SlotDay, TimeSlot, Times } from '../../areas/types';
import type { BranchArea, TimesDetails } from '../types';

const { LOCAL_DELIVERY, SHIPPING } = DELIVERY_CHOICES;
const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/** How the area brings orders: itself, or by a carrier. */
export const waysOf = ({ localDelivery, shipping }: Times = {}): DeliveryChoice[] => [
  ...(localDelivery ? [LOCAL_DELIVERY] : []),
  ...(shipping?.length ? [SHIPPING] : []),
];

/** Express delivery can be had there, and has room for another order. */
export function hasExpress({ localDelivery }: Times = {}): boolean {
  const slot = localDelivery?.[EXPRESS_DELIVERY];
  return !!slot && !slot.isFull;
}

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
  const { localDelivery: local = {} } = times ?? {};
  const isWanted = (slot?: TimeSlot) => !!slot && slot.id === deliveryTime?.id;
  const days = local[REGULAR] ?? [];
  // A slot has the same id every week.
  const date = deliveryDay?.date && new Date(deliveryDay.date).getTime();
  const isDay = (day: SlotDay) => !date || new Date(day.date).getTime() === date;
  const regular = days.find(each => isDay(each) && each.times?.some(isWanted));
  if (regular) return { deliveryDay: regular, deliveryTime: regular.times.find(isWanted) };
  // These belong to no day; an area may have nothing else.
  const express = hasExpress(times) ? local[EXPRESS_DELIVERY] : undefined;
  const special = [local[DELIVERY_WITHIN_HOURS], express, local[DELIVERY_WITHIN_DAYS]].find(isWanted);
  return special ? { deliveryDay: days[0] ?? (deliveryDay as SlotDay), deliveryTime: special } : {};
}

/** The chosen day, whatever slots it still has. */
export function findDay({ deliveryDay }: TimesDetails, { times }: BranchArea): SlotDay | undefined {
  const isSame = ({ date }: SlotDay) => new Date(date).getTime() === new Date(deliveryDay?.date ?? '').getTime();
  return times?.localDelivery?.[REGULAR]?.find(isSame);
}

/** An answer has the first days only; the others came when the shopper got there, and may hold the chosen one. */
export function keepLaterDays(before: BranchArea, { times }: BranchArea): void {
  const days = times?.localDelivery?.[REGULAR];
  const last = days?.at(-1);
  const isLater = ({ date }: SlotDay) => !!last && new Date(date) > new Date(last.date);
  days?.push(...(before.times?.localDelivery?.[REGULAR]?.filter(isLater) ?? []));
}

/** A time is chosen, and the area has it: the address may have changed since. */
export function hasTime(details: TimesDetails = {}): boolean {
  const { branchArea, deliveryChoice, deliveryDay, deliveryTime } = details;
  const isChosen = !!deliveryDay && (!!deliveryTime || deliveryChoice === SHIPPING);
  return isChosen && (!branchArea || !!findAgain(details, branchArea).deliveryDay);
}

/** Puts a slot before those of the day, unless one of its kind is there, which goes first then. Answers the one that did. */
export function putFirst(day: SlotDay, slot: TimeSlot): TimeSlot {
  const first = day.times.find(({ type }) => type === slot.type) ?? slot;
  day.times = [first, ...day.times.filter(each => each !== first)];
  return first;
}
