import { FRESH_MS, lastUse } from '../frame/when-back';

/** Slightly more than `FRESH_MS`, because `whenOld` only reads data again that is at least that old. */
const LOOK_EVERY = FRESH_MS + 60_000;

/**
 * Updates the page now and then while nobody touches it, as if the shopper had returned to it. The screen of a tablet
 * in the kitchen may stay on for hours, and no event tells when somebody comes back to it.
 */
export function followLitScreen(): void {
  const usedAt = lastUse();
  setInterval(() => {
    const isIdle = !document.hidden && Date.now() - usedAt() >= FRESH_MS;
    if (isIdle) document.dispatchEvent(new Event('visibilitychange'));
  }, LOOK_EVERY);
}
