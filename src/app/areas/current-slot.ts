import type { TimeSlot } from './types';

/**
 * Whether an express slot is open now. The back end sends local times, but marks them as UTC with a "Z" at the end.
 * This function removes the "Z", so that the device reads them as local times.
 */
export function isSlotUnderWay({ newFrom, newTo }: Pick<TimeSlot, 'newFrom' | 'newTo'>, now = Date.now()): boolean {
  const [from, to] = [newFrom, newTo].map(text => new Date(text?.replace(/Z$/, '') ?? '').getTime());
  return from <= now && now <= to;
}
