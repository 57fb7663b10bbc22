import type { TimeSlot } from './types';

/** Whether an express slot is open now. Its times are in the device's time zone, unlike those of other slots. */
export function isSlotOpen({ newFrom, newTo }: Pick<TimeSlot, 'newFrom' | 'newTo'>, now = Date.now()): boolean {
  const [from, to] = [newFrom, newTo].map(text => new Date(text?.replace(/Z$/, '') ?? '').getTime());
  return from <= now && now <= to;
}
