import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { display } from '../../frame/filters/display';
import { ORDER_STATUSES, ORDER_STATUS_STAGES, ORDER_UPDATE_POLICY } from '../enums';
import type { Order } from '../types';

const PREMIUM_EDIT_ORDER = 25;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const { RECEIVED, IN_PROCESS, READY, FINISH, CANCELLED } = ORDER_STATUS_STAGES;
/** All statuses, from the first to the last that an order can reach. */
const RANKS = [RECEIVED, IN_PROCESS, READY, FINISH, CANCELLED].flatMap(stage => Object.keys(stage).map(Number));

/**
 * Whether an order is at this stage. Besides its own status, an order can have one for each aisle of the branch
 * (`aisleStatuses`). The most advanced of all these statuses counts.
 */
export function isOrderInStatuses(order: Order | null | undefined, stage: object): boolean {
  if (!order) return false;
  const { statusId = 0, aisleStatuses = [] } = order;
  // If the order's own status belongs to no stage, the statuses of the aisles don't count.
  const furthest = RANKS.includes(statusId)
    ? aisleStatuses.reduce(
        (status, aisle) => (RANKS.indexOf(aisle.status) > RANKS.indexOf(status) ? aisle.status : status),
        statusId,
      )
    : statusId;
  return furthest in stage;
}

/** Whether the order is still to come: it is neither finished nor cancelled, and its slot hasn't ended. */
export const isOrderOpen = (order: Order): boolean =>
  !isOrderInStatuses(order, FINISH) && !isOrderInStatuses(order, CANCELLED) && !hasSlotEnded(order);

const hasSlotEnded = ({ shippingTimeTo }: Order): boolean => slotTimestamp(shippingTimeTo ?? '') < Date.now();

/** Whether the retailer still lets the shopper change the order. */
export function isOrderEditable(order?: Order | null): boolean {
  const policy = display.retailer?.settings;
  if (!order || !policy || order.isCustomerEditBlocked) return false;
  const type = Number(policy.updateOrderType) || ORDER_UPDATE_POLICY.ORDER_STATUS;
  return type === ORDER_UPDATE_POLICY.ORDER_STATUS ? isEditableByStatus(order) : isEditableByTime(order);
}

function isEditableByStatus(order: Order): boolean {
  const { statusId, branchDeliveryTypeId } = order;
  const isBeingPacked =
    !!display.retailer!.settings!.allowUpdateOrder &&
    isOrderInStatuses(order, IN_PROCESS) &&
    statusId !== ORDER_STATUSES.REGISTERED &&
    statusId !== ORDER_STATUSES.COLLECTED;
  const isPickAndGo = branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
  return (isOrderInStatuses(order, RECEIVED) || isBeingPacked) && !isPickAndGo && !hasSlotEnded(order);
}

function isEditableByTime(order: Order): boolean {
  if (isOrderInStatuses(order, FINISH) || isOrderInStatuses(order, CANCELLED)) return false;
  const { maxHourForOrderUpdate, minutesBeforeTimeSlot, allowUpdateAfterOrderClosed } = display.retailer!.settings!;
  if (new Date().getHours() < Number(maxHourForOrderUpdate)) return true;
  const latest = slotTimestamp(order.shippingTimeFrom ?? '') - (Number(minutesBeforeTimeSlot) || 0) * MINUTE;
  return latest > Date.now() || (!!allowUpdateAfterOrderClosed && isOrderInStatuses(order, READY));
}

/** Whether orders are edited in the dialog that can also move them to another slot. */
export function checkIsPremiumEditOrderToggled(): boolean {
  const { premiumFeaturesEnabled, settings: own } = display.retailer ?? {};
  return !!premiumFeaturesEnabled?.includes(PREMIUM_EDIT_ORDER) && !!own?.changeTimeSlot?.isActive;
}

/**
 * Returns until when an order may be moved to another slot. Like `slotStart`, the result is the shop's local time,
 * written as UTC.
 */
export function calculateLastUpdateOrderDateTime(slotStart?: string | Date | null): Date | null {
  const hours = Number(display.retailer?.settings?.changeTimeSlot?.canUpdateBeforeHours ?? NaN);
  if (!slotStart || !checkIsPremiumEditOrderToggled() || Number.isNaN(hours)) return null;
  return new Date(new Date(slotStart).getTime() - hours * HOUR);
}

/**
 * Returns the latest time to which an order can be moved, if it was placed at `timePlaced`. Once that time has passed,
 * the order can't be moved at all.
 */
export function calculatePostponeUpdateDateTime(timePlaced: string | Date): Date {
  const days = Number(display.retailer?.settings?.changeTimeSlot?.maxPostponeDays) || 1;
  return new Date(new Date(timePlaced).getTime() + days * DAY);
}

/** Whether the shopper may choose another slot for the order. */
export function checkCanUpdateTimeSlot(order: Order): boolean {
  const latest = calculateLastUpdateOrderDateTime(order.shippingTimeFrom);
  return (
    !!latest &&
    slotTimestamp(latest) > Date.now() &&
    isOrderInStatuses(order, RECEIVED) &&
    order.deliveryTimeTypeId === DELIVERY_TIMES_TYPES.REGULAR &&
    Date.now() < calculatePostponeUpdateDateTime(order.timePlaced!).getTime()
  );
}

/**
 * Converts a slot's time, which is the shop's local time written as UTC, to a timestamp that can be compared with
 * `Date.now()`. Assumes that the device is in the shop's time zone.
 */
const slotTimestamp = (time: string | Date): number =>
  new Date(time).getTime() + new Date().getTimezoneOffset() * MINUTE;
