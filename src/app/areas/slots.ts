import type { Config } from '../frame/config/config';
import type { SlotDay, SlotSpecial, TimeSlot } from './types';

/** Sorts the slots of each day by start time. With `isByDisplay`, `fromDisplay` counts as the start if it is set. */
export function sortSlots(days: SlotDay[], isByDisplay: boolean): SlotDay[] {
  const start = ({ from = '', fromDisplay }: TimeSlot) => new Date((isByDisplay && fromDisplay) || from).getTime() || 0;
  for (const day of days) day.times?.sort((a, b) => start(a) - start(b));
  return days;
}

/** Whether to show the special. Some retailers hide coupons. */
export const isSpecialShown = ({ showCouponsSpecials }: Config, { isCoupon }: SlotSpecial): boolean =>
  !!showCouponsSpecials || !isCoupon;
