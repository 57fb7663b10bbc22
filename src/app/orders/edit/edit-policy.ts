import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../../areas/enums';
import { display } from '../../frame/filters/display';
import { ORDER_STATUSES, ORDER_STATUS_STAGES, ORDER_UPDATE_POLICY } from '../enums';
import type { Order } from '../types';

const PREMIUM_EDIT_ORDER = 25;
const MINUTE = 60_000;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

const { RECEIVED, IN_PROCESS, READY, FINISH, CANCELLED } = ORDER_STATUS_STAGES;
/** From a new order to a finished one. */
const RANKS = [RECEIVED, IN_PROCESS, READY, FINISH, CANCELLED].flatMap(stage => Object.keys(stage).map(Number));

/** The stage holds the status that counts: of the order and its aisles the one that is furthest. */
export function isOrderInStatuses(order: Order | null | undefined, stage: object): boolean {
  if (!order) return false;
  const { statusId = 0, aisleStatuses = [] } = order;
  // One that no stage knows stays the order's own.
  const furthest = RANKS.includes(statusId)
    ? aisleStatuses.reduce(
        (status, aisle) => (RANKS.indexOf(aisle.status) > RANKS.indexOf(status) ? aisle.status : status),
        statusId,
      )
    : statusId;
  return furthest in stage;
}

/** It is still to come. */
export const isOrderOpen = (order: Order): boolean =>
  !isOrderInStatuses(order, FINISH) && !isOrderInStatuses(order, CANCELLED) && !isOver(order);

/** Its slot has ended. */
const isOver = ({ shippingTimeTo }: Order): boolean => onDeviceClock(shippingTimeTo ?? '') < Date.now();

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
  return (isOrderInStatuses(order, RECEIVED) || isBeingPacked) && !isPickAndGo && !isOver(order);
}

function isEditableByTime(order: Order): boolean {
  if (isOrderInStatuses(order, FINISH) || isOrderInStatuses(order, CANCELLED)) return false;
  const { maxHourForOrderUpdate, minutesBeforeTimeSlot, allowUpdateAfterOrderClosed } = display.retailer!.settings!;
  if (new Date().getHours() < Number(maxHourForOrderUpdate)) return true;
  const latest = onDeviceClock(order.shippingTimeFrom ?? '') - (Number(minutesBeforeTimeSlot) || 0) * MINUTE;
  return latest > Date.now() || (!!allowUpdateAfterOrderClosed && isOrderInStatuses(order, READY));
}

/** Orders are edited in the dialog that also moves them to another slot. */
export function checkIsPremiumEditOrderToggled(): boolean {
  const { premiumFeaturesEnabled, settings: own } = display.retailer ?? {};
  return !!premiumFeaturesEnabled?.includes(PREMIUM_EDIT_ORDER) && !!own?.changeTimeSlot?.isActive;
}

/** Until when an order may get another slot than the one that starts then; on the same clock. */
export function calculateLastUpdateOrderDateTime(slotStart?: string | Date | null): Date | null {
  const hours = Number(display.retailer?.settings?.changeTimeSlot?.canUpdateBeforeHours ?? NaN);
  if (!slotStart || !checkIsPremiumEditOrderToggled() || Number.isNaN(hours)) return null;
  return new Date(new Date(slotStart).getTime() - hours * HOUR);
}

/** How far an order that was placed then may be moved. */
export function calculatePostponeUpdateDateTime(timePlaced: string | Date): Date {
  const days = Number(display.retailer?.settings?.changeTimeSlot?.maxPostponeDays) || 1;
  return new Date(new Date(timePlaced).getTime() + days * DAY);
}

/** Whether the shopper may choose another slot for the order. */
export function checkCanUpdateTimeSlot(order: Order): boolean {
  const latest = calculateLastUpdateOrderDateTime(order.shippingTimeFrom);
  return (
    !!latest &&
    onDeviceClock(latest) > Date.now() &&
    isOrderInStatuses(order, RECEIVED) &&
    order.deliveryTimeTypeId === DELIVERY_TIMES_TYPES.REGULAR &&
    Date.now() < calculatePostponeUpdateDateTime(order.timePlaced!).getTime()
  );
}

/** The moment at which the device's clock shows what the given one shows in UTC, as slots keep the shop's clock. */
const onDeviceClock = (time: string | Date): number =>
  new Date(time).getTime() + new Date().getTimezoneOffset() * MINUTE;
