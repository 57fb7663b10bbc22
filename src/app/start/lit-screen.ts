import { FRESH_MS, trackLastInput } from '../frame/when-back';

/** Slightly more than `FRESH_MS`, because `refreshWhenOld` does nothing until its data are `FRESH_MS` old. */
const LOOK_EVERY = FRESH_MS + 60_000;

/**
 * Updates the page now and then while nobody touches it, as if the shopper had returned to it. The screen of a tablet
 * in the kitchen may stay on for hours, and no event tells when somebody comes back to it.
 */
export function keepIdlePageFresh(): void {
  const usedAt = trackLastInput();
  setInterval(() => {
    const isIdle = !document.hidden && Date.now() - usedAt() >= FRESH_MS;
    if (isIdle) document.dispatchEvent(new Event('visibilitychange'));
  }, LOOK_EVERY);
}
