import type { Config } from '../frame/config/config';
import type { SlotDay, SlotSpecial, TimeSlot } from './types';

/** The slots of each day in the order of their start, as the shopper sees it. */
export function sortSlots(days: SlotDay[], isByDisplay: boolean): SlotDay[] {
  const start = ({ from = '', fromDisplay }: TimeSlot) => new Date((isByDisplay && fromDisplay) || from).getTime() || 0;
  for (const day of days) day.times?.sort((a, b) => start(a) - start(b));
  return days;
}

/** Not every retailer tells of coupons. */
export const isSpecialShown = ({ showCouponsSpecials }: Config, { isCoupon }: SlotSpecial): boolean =>
  !!showCouponsSpecials || !isCoupon;
