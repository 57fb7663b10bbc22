import { isSlotUnderWay } from './current-slot';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES, DeliveryType } from './enums';
import type { AreaOfTimes, AreaTimes, SlotDay, TimeSlot } from './types';

export interface AreaSlots {
  areaName: string;
  slots: { 1?: SlotDay[]; 2?: TimeSlot; 3?: TimeSlot };
}

/** The outer keys are "1" for delivery and "2" for pickup. The inner keys are area ids. */
export type MoreSlots = Record<string, Record<number, AreaSlots>>;

/** The slots that the `next-delivery` widget shows. `QvDeliveryTimesService` fills in the fields. */
export interface NextDelivery {
  /** Contains only the next slot, if there is one. */
  times?: TimeSlot[];
  moreSlots?: MoreSlots;
  moreSlotsTypes?: string[];
  /** The delivery type of the area that the next slot belongs to. */
  currentNextDeliveryTypeId?: DeliveryType;
  currentMoreSlots?: { deliveryTypeId: number; areas?: Record<number, AreaSlots>; length?: number };
}

/** The back end's responses for delivery and for pickup. A response is undefined if its request failed. */
export type Answers = [delivery?: AreaTimes, pickup?: AreaTimes];

const { REGULAR, DELIVERY_WITHIN_HOURS, DELIVERY_WITHIN_DAYS, EXPRESS_DELIVERY } = DELIVERY_TIMES_TYPES;

/**
 * Finds the next slot, and lists the slots by area. If an area is `chosen`, only slots of its delivery type can be the
 * next one.
 */
export function findNextAndOtherSlots(answers: Answers, chosen?: { id: number; deliveryTypeId: DeliveryType }) {
  const moreSlots: MoreSlots = {};
  let next: TimeSlot | undefined;
  let area: AreaOfTimes | undefined;
  let currentNextDeliveryTypeId: DeliveryType | undefined;

  for (const [index, answer] of answers.entries()) {
    for (const each of answer ? relevantAreas(answer, chosen?.id) : []) {
      if (!area || each.id === chosen?.id) area = each;
      const local = each.timesObject?.times?.localDelivery;
      if (!local) continue;

      const counts = !chosen || each.deliveryTypeId === chosen.deliveryTypeId;
      const before = next;
      const days = local[REGULAR]?.filter(({ times }) => times.length);
      if (counts) {
        next ??= local[DELIVERY_WITHIN_HOURS];
        for (const { times, isToday, date } of days ?? []) {
          for (const slot of times) if (isBefore(slot, next)) next = { ...slot, isToday, date };
        }
        next ??= local[DELIVERY_WITHIN_DAYS];
      }
      if (next !== before) currentNextDeliveryTypeId = each.deliveryTypeId;

      const slots: AreaSlots['slots'] = {};
      if (days?.length) slots[REGULAR] = days.map(day => ({ ...day, times: day.times.toSorted(byStart) }));
      if (local[DELIVERY_WITHIN_HOURS]) slots[DELIVERY_WITHIN_HOURS] = local[DELIVERY_WITHIN_HOURS];
      if (local[DELIVERY_WITHIN_DAYS]) slots[DELIVERY_WITHIN_DAYS] = local[DELIVERY_WITHIN_DAYS];
      (moreSlots[index + 1] ??= {})[each.id] = { areaName: each.name, slots };
    }
  }
  return { next, area, currentNextDeliveryTypeId, moreSlots, noAvailableDeliverySlots: answers.some(hasNoSlots) };
}

/**
 * Returns the areas whose slots count. If the response lists several areas, but not the chosen one, these are all of
 * them. Otherwise returns the response itself, because its own fields usually describe the chosen area.
 */
function relevantAreas(answer: AreaTimes, chosenId?: number): AreaOfTimes[] {
  const { areas = [] } = answer;
  return areas.length > 1 && !areas.some(({ id }) => id === chosenId) ? areas : [answer];
}

const startOf = ({ fromDisplay, from = '' }: TimeSlot) => fromDisplay ?? from;
const byStart = (a: TimeSlot, b: TimeSlot) => Number(startOf(a) > startOf(b)) - Number(startOf(a) < startOf(b));

const isBefore = (slot: TimeSlot, other?: TimeSlot) => !other?.newFrom || !slot.newFrom || slot.newFrom < other.newFrom;

const isDeliveryType = (type: DeliveryType) =>
  type === DELIVERY_TYPES.DELIVERY || type === DELIVERY_TYPES.EXPRESS_DELIVERY;

/** Whether nothing can be delivered in the next days. Carriers deliver without slots. */
const hasNoSlots = (answer?: AreaTimes) =>
  !!answer &&
  !answer.areas?.length &&
  isDeliveryType(answer.deliveryTypeId) &&
  answer.haveAvailableDeliverySlots === false &&
  !answer.timesObject?.times?.shipping?.length;

/**
 * Finds the areas for scheduled and for express delivery. Prefers the stored area, then `leftAreaId`, which is the area
 * where the shopper was before they chose express delivery. `isExpressSupported` is undefined if it isn't known whether
 * express delivery is available.
 */
export function findScheduledAndExpressAreas([delivery, pickup]: Answers, storedAreaId: number, leftAreaId?: number) {
  let scheduled: AreaOfTimes | null = null;
  let express: AreaOfTimes | null = null;
  let isExpressSupported: boolean | undefined;

  if (!delivery?.areas?.length) isExpressSupported = false;
  // The response for a single pickup point has no list of areas.
  const points = pickup && (pickup.areas?.length ? pickup.areas : [pickup]);
  for (const areas of [delivery?.areas, points]) {
    if (!areas?.length) continue;
    const stored = areas.find(({ id }) => id === storedAreaId);
    for (const own of [areas.find(({ id }) => id === leftAreaId), stored])
      if (own && own.deliveryTypeId !== DELIVERY_TYPES.EXPRESS_DELIVERY) scheduled = own;
    for (const area of areas) {
      if (area.deliveryTypeId === DELIVERY_TYPES.DELIVERY && area.times?.localDelivery) scheduled ??= area;
    }
    if (stored?.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY) {
      const slot = stored.times?.localDelivery?.[EXPRESS_DELIVERY];
      if (!slot) continue;
      if (isOpenNow(slot)) express = stored;
    }
    for (const area of areas) {
      const isExpress = area.deliveryTypeId === DELIVERY_TYPES.EXPRESS_DELIVERY;
      if (isExpress && isOpenNow(area.times?.localDelivery?.[EXPRESS_DELIVERY])) express ??= area;
    }
    isExpressSupported = !!express;
  }
  return { scheduled, express, isExpressSupported };
}

const isOpenNow = (slot?: TimeSlot) => !!slot?.isActive && !slot.isFull && isSlotUnderWay(slot);
