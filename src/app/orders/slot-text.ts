import { getDeliveryTypeText } from '../areas/delivery-methods';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../areas/enums';
import { written } from '../frame/filters/dates';
import { display } from '../frame/filters/display';
import { translate } from '../frame/filters/translate';
import type { OrderStatusRecord } from './types';

type Slot = Partial<OrderStatusRecord>;

/** It is brought to the shopper, not fetched by them. */
export const isDelivered = ({ branchDeliveryTypeId: type }: Slot): boolean =>
  type === DELIVERY_TYPES.PICK_AND_GO || getDeliveryTypeText(type) === 'delivery';

const isWithinDays = ({ deliveryTimeTypeId }: Slot) => deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
const businessDays = ({ deliveryTimeDaysRange }: Slot) =>
  `${deliveryTimeDaysRange} ${translate('business days', deliveryTimeDaysRange)}`;

/** The law has the shop promise only a start, within two hours of which it comes. */
const isStartOnly = ({ branchDeliveryTypeId }: Slot) =>
  !!display.retailer?.twoHourLaw && branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY;

/** From when to when an order comes or can be fetched, on its day. */
export function hoursText(order: Slot): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay } = order;
  const start = written(shippingTimeFromDisplay || from, 'time');
  return isStartOnly(order) || !to ? start : `${start} - ${written(to, 'time')}`;
}

/** When an order comes or can be fetched, within a sentence of its own. */
export function slotText(order: Slot): string {
  if (isWithinDays(order)) return `${translate('Within')} ${businessDays(order)}`;
  return order.shippingTimeFrom ? `${written(order.shippingTimeFrom, 'date')}, ${hoursText(order)}` : '';
}

/** The same, as short as lists of orders have it. `isWhole` gives the end whatever the law says. */
export function shortSlotText(order: Slot, isWhole = false): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay: shown } = order;
  const date = written(from, 'date');
  if (isWithinDays(order)) return `${date && `${date} + `}${businessDays(order)}`;
  if (!from) return '';
  if (!isWhole && shown && isStartOnly(order)) return `${date} ${written(shown, 'time')}`;
  return `${date} ${written(from, 'time')}${to ? ` - ${written(to, 'time')}` : ''}`;
}
