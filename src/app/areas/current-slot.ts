import type { TimeSlot } from './types';

/** Whether an express slot is open at this moment. Unlike all others, it is read by the device's clock. */
export function isCurrent({ newFrom, newTo }: Pick<TimeSlot, 'newFrom' | 'newTo'>, now = Date.now()): boolean {
  const [from, to] = [newFrom, newTo].map(text => new Date(text?.replace(/Z$/, '') ?? '').getTime());
  return from <= now && now <= to;
}
