import { formatDate } from '@angular/common';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../areas/enums';
import { getDateFormat, getTimeFormat } from '../frame/filters/dates';
import { settings } from '../frame/filters/settings';
import { translate } from '../frame/filters/translate';
import type { OrderStatusRecord } from './types';

type Slot = Partial<OrderStatusRecord>;

/** Slots keep the shop's clock, written as UTC. */
const date = (time: string) => formatDate(time, getDateFormat(), 'en', 'UTC');
const clock = (time: string) => formatDate(time, getTimeFormat(), 'en', 'UTC');

const isWithinDays = ({ deliveryTimeTypeId }: Slot) => deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS;
const businessDays = ({ deliveryTimeDaysRange }: Slot) =>
  `${deliveryTimeDaysRange} ${translate('business days', deliveryTimeDaysRange)}`;

/** The law has the shop promise only a start, within two hours of which it comes. */
const isStartOnly = ({ branchDeliveryTypeId }: Slot) =>
  !!settings.retailer?.twoHourLaw && branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY;

/** When an order comes or can be fetched, within a sentence of its own. */
export function slotText(order: Slot): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay } = order;
  if (isWithinDays(order)) return `${translate('Within')} ${businessDays(order)}`;
  if (!from) return '';
  const start = `${date(from)}, ${clock(shippingTimeFromDisplay || from)}`;
  return isStartOnly(order) || !to ? start : `${start} - ${clock(to)}`;
}

/** The same, as short as lists of orders have it. `isWhole` gives the end whatever the law says. */
export function shortSlotText(order: Slot, isWhole = false): string {
  const { shippingTimeFrom: from, shippingTimeTo: to, shippingTimeFromDisplay: shown } = order;
  if (isWithinDays(order)) return `${from ? `${date(from)} + ` : ''}${businessDays(order)}`;
  if (!from) return '';
  if (!isWhole && shown && isStartOnly(order)) return `${date(from)} ${clock(shown)}`;
  return `${date(from)} ${clock(from)}${to ? `-${clock(to)}` : ''}`;
}
