import { currency } from '../../frame/filters/currency';
import { weekday, formatMoment } from '../../frame/filters/dates';
import { partPayments } from '../../orders/part-payments';
import { isWithinDays, slotText } from '../../orders/slot-text';
import type { Order } from '../../orders/types';
import { CART_LINE_TYPES } from '../../cart/enums';
import { roundQuantity } from '../../cart/line';

/** One line of an updated order's summary. */
export interface SummaryLine {
  /** The text before its translation. */
  text: string;
  value: string | number;
  isTotal?: boolean;
  /** Whether the line is shown even if its value is 0. */
  withoutValue?: boolean;
}

export interface OrderSummary {
  day: string;
  time: string;
  columns: SummaryLine[][];
}

/**
 * Returns what an updated order costs and when it is delivered. The times of its slot are the shop's local time,
 * written as UTC.
 */
export function orderSummary(order: Order): OrderSummary {
  const { lines = [], totalAmount = 0, deliveryFee = 0, totalTax = 0, shippingTimeFrom, shippingTimeTo } = order;
  const items = lines
    .filter(({ type }) => type === CART_LINE_TYPES.PRODUCT)
    .reduce((sum, { actualQuantity = 0 }) => sum + actualQuantity, 0);
  const serviceFee = lines.find(({ type }) => type === CART_LINE_TYPES.SERVICE_FEE)?.totalPrice ?? 0;
  const moneyLine = (text: string, amount: number): SummaryLine => {
    return { text, value: amount > 0 ? currency(amount) : 0, withoutValue: true };
  };
  const lastFourDigits = order.paymentData?.mainPayment?.lastFourDigits;
  const slot = {
    day: `${weekday(shippingTimeFrom)} ${formatMoment(shippingTimeFrom, 'day')}`,
    time: [shippingTimeFrom, shippingTimeTo].map(time => formatMoment(time, 'time')).join(' - '),
  };
  return {
    ...(isWithinDays(order) ? { day: '', time: slotText(order) } : slot),
    columns: [
      [
        { text: 'Items', value: roundQuantity(items) },
        moneyLine('Subtotal', totalAmount - deliveryFee - serviceFee - totalTax),
        moneyLine('Delivery fee', deliveryFee),
        moneyLine('Service fee', serviceFee),
        moneyLine('Tax', totalTax),
        { ...moneyLine('Total (estimated)', totalAmount), isTotal: true, withoutValue: false },
      ],
      [
        ...(lastFourDigits ? [{ text: 'Credit Card', value: `****${lastFourDigits}` }] : []),
        ...partPayments(order).map(({ text, amount }) => moneyLine(text, amount)),
      ],
    ],
  };
}
