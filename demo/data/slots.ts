import type { SlotDay, TimeSlot, Times } from '../../src/app/areas/types.ts';
import { type Area, EVENING, EXPRESS_FEE, FEES, express, feeProduct } from './branches.ts';

const DAY = 86_400_000;
const HOURS = [8, 10, 12, 14, 16, 18, 20];

/**
 * Returns the slots of an area, from the day of `start` on. All dates are in the shop's local time, but written as UTC.
 * `full` contains the ids of full slots.
 */
export function timesOf(area: Area, now: Date, full: ReadonlySet<number>, days = 7, start = now): Times {
  if (area.isShipped)
    return {
      localDelivery: {},
      shipping: carriers.map(each => ({ ...each, price: area.retailerProductDeliveryPrice! })),
    };
  if (area.deliveryTypeId === 5) return { localDelivery: { 5: expressSlot(area, now, full) } };
  const today = Math.floor(now.getTime() / DAY);
  const first = Math.max(today, Math.floor(start.getTime() / DAY));
  return {
    localDelivery: {
      1: Array.from({ length: days }, (_, index): SlotDay => {
        const date = new Date((first + index) * DAY);
        const day = date.getUTCDay();
        const times = HOURS.filter(hour => isOpen(day, hour))
          .map((hour, number) => slot(area, date, hour, (area.id * 1e5 + ((first + index) % 1e4)) * 10 + number))
          .filter(({ id, from }) => !full.has(id) && new Date(from!) > new Date(now.getTime() + DAY / 12));
        return { date: date.toISOString(), isToday: first + index === today, day, times };
      }),
      ...(area.hasExpress && {
        5: expressSlot({ ...area, ...express, retailerProductDeliveryPrice: EXPRESS_FEE }, now, full),
      }),
    },
  };
}

/**
 * Whether the shop delivers until the evening on this day of the week. On Friday it closes early, and on Saturday it is
 * closed.
 */
export const isWholeDay = (day: number): boolean => day < 5;
const isOpen = (day: number, hour: number) => isWholeDay(day) || (day === 5 && hour < 14);

const carriers = [
  { serviceName: 'Post, 4 days', serviceCode: 'post', carrierCode: 'national' },
  { serviceName: 'Parcel shop, 3 days', serviceCode: 'shop', carrierCode: 'parcels' },
];

function slot(area: Area, date: Date, hour: number, id: number): TimeSlot {
  const [from, to] = [hour, hour + 2].map(each => new Date(date.getTime() + each * 3_600_000).toISOString());
  const isDearer = area.deliveryTypeId === 1 && hour >= 18;
  const shekels = FEES[area.deliveryProduct_Id!] + EVENING;
  return {
    id,
    type: 1,
    typeId: 1,
    from,
    to,
    newFrom: from,
    newTo: to,
    dayInWeek: date.getUTCDay(),
    deliveryTimePrice: isDearer ? (area.eveningPrice ?? shekels) : null,
    deliveryTimeProductId: isDearer ? feeProduct(shekels) : area.deliveryProduct_Id,
  };
}

function expressSlot(area: Area, now: Date, full: ReadonlySet<number>): TimeSlot {
  const at = (hour: number) => new Date(Math.floor(now.getTime() / DAY) * DAY + hour * 3_600_000).toISOString();
  const id = area.id * 1e6;
  return {
    id,
    type: 5,
    typeId: 5,
    from: at(9),
    to: at(23),
    // Makes express delivery available at any hour. The app compares these times with the device's clock, which may be
    // in any time zone.
    newFrom: at(-24),
    newTo: at(48),
    dayInWeek: now.getUTCDay(),
    preCheckoutTimeFrom: 45,
    preCheckoutTimeTo: 60,
    deliveryTimePrice: area.retailerProductDeliveryPrice,
    deliveryTimeProductId: area.deliveryProduct_Id,
    isActive: true,
    isFull: full.has(id),
  };
}
