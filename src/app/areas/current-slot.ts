import type { TimeSlot } from './types';

/** Whether an express slot is open now. Its times are written as UTC ("...Z"), but read as the device's local time. */
export function isSlotOpen({ newFrom, newTo }: Pick<TimeSlot, 'newFrom' | 'newTo'>, now = Date.now()): boolean {
  const [from, to] = [newFrom, newTo].map(text => new Date(text?.replace(/Z$/, '') ?? '').getTime());
  return from <= now && now <= to;
}
