import { FRESH_MS, lastUse } from '../frame/when-back';

/** A little more, so that what is read again once it is that old is then. */
const LOOK_EVERY = FRESH_MS + 60_000;

/**
 * The screen of a tablet in the kitchen may stay lit for hours, and nothing tells the page that somebody comes back to it.
 * So all that looks anew when they do also does so now and then while nobody touches the page.
 */
export function followLitScreen(): void {
  const usedAt = lastUse();
  setInterval(() => {
    const isIdle = !document.hidden && Date.now() - usedAt() >= FRESH_MS;
    if (isIdle) document.dispatchEvent(new Event('visibilitychange'));
  }, LOOK_EVERY);
}
