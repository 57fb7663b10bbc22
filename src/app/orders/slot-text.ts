import { getDeliveryTypeText } from '../areas/delivery-methods';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../areas/enums';
import { formatMoment } from '../frame/filters/dates';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';
import type { OrderStatusRecord } from './types';

type Slot = Partial<OrderStatusRecord>;

/** Whether the order is delivered, and not picked up by the shopper. Pick & Go orders count as delivered, too. */
export const isDelivery = ({ branchDeliveryTypeId: type }: Slot): boolean =>
  type === DELIVERY_TYPES.PICK_AND_GO || getDeliveryTypeText(type) === 'delivery';

/** Whether the order has no slot, but is delivered within some business days. */
export const isWithinDays = ({ deliveryTimeTypeId }: Slot): boolean =>
  deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
const businessDays = ({ deliveryTimeDaysRange }: Slot) =>
  `${deliveryTimeDaysRange} ${translate('business days', deliveryTimeDaysRange)}`;

/**
 * Whether to show only the start of the slot. Retailers with the `twoHourLaw` promise the delivery within two hours
 * after it.
 */
const isStartOnly = ({ branchDeliveryTypeId }: Slot) =>
  !!display.retailer?.twoHourLaw && branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY;

/** Returns the hours of an order's slot, without the date. */
export function hoursText(order: Slot): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay } = order;
  const start = formatMoment(shippingTimeFromDisplay || from, 'time');
  return isStartOnly(order) || !to ? start : `${start} - ${formatMoment(to, 'time')}`;
}

/** Returns the date and hours of an order's slot, or within how many business days the order is delivered. */
export function slotText(order: Slot): string {
  if (isWithinDays(order)) return `${translate('Within')} ${businessDays(order)}`;
  return order.shippingTimeFrom ? `${formatMoment(order.shippingTimeFrom, 'date')}, ${hoursText(order)}` : '';
}

/**
 * Returns an order's slot in the form that the order history uses. `isWhole` adds the slot's end where `isStartOnly`
 * would leave it out.
 */
export function shortSlotText(order: Slot, isWhole = false): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay: shown } = order;
  const date = formatMoment(from, 'date');
  if (isWithinDays(order)) return `${date && `${date} + `}${businessDays(order)}`;
  if (!from) return '';
  if (!isWhole && shown && isStartOnly(order)) return `${date} ${formatMoment(shown, 'time')}`;
  return `${date} ${formatMoment(from, 'time')}${to ? ` - ${formatMoment(to, 'time')}` : ''}`;
}
