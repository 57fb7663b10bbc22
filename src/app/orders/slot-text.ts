import { formatDate } from '@angular/common';
import { DELIVERY_TIMES_TYPES, DELIVERY_TYPES } from '../areas/enums';
import { getDateFormat, getTimeFormat } from '../frame/filters/dates';
import { settings } from '../frame/filters/settings';
import { translate } from '../frame/filters/translate';
import type { OrderStatusRecord } from './types';

/** When an order comes or can be fetched. */
export function slotText(order: Partial<OrderStatusRecord>): string {
  const { deliveryTimeTypeId, deliveryTimeDaysRange, shippingTimeFrom: from, shippingTimeTo: to } = order;
  if (deliveryTimeTypeId === DELIVERY_TIMES_TYPES.DELIVERY_WITHIN_DAYS) {
    return `${translate('Within')} ${deliveryTimeDaysRange} ${translate('business days')}`;
  }
  if (!from) return '';
  const clock = (time: string) => formatDate(time, getTimeFormat(), 'en', 'UTC');
  const isStartOnly = settings.retailer?.twoHourLaw && order.branchDeliveryTypeId === DELIVERY_TYPES.DELIVERY;
  const start = `${formatDate(from, getDateFormat(), 'en', 'UTC')}, ${clock(order.shippingTimeFromDisplay || from)}`;
  return isStartOnly || !to ? start : `${start} - ${clock(to)}`;
}
