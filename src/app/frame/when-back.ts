import { DestroyRef, NgZone, inject } from '@angular/core';
import { logIfFault } from './quietly';

/** Data of this age are loaded again when the shopper returns to the app. */
export const FRESH_MS = 10 * 60_000;

/** The pause before a retry, and the number of retries. A phone that has just woken up may have no network yet. */
const AGAIN_AFTER = 2000;
const AGAIN = 3;

/**
 * Calls `look` whenever the shopper returns to the app or the device is online again, and now and then while nobody
 * touches the page (see `keepIdlePageFresh`). Retries if `look` rejects.
 */
export function onReturnOrReconnect(look: () => unknown): void {
  const destroyRef = inject(DestroyRef);
  let timer: ReturnType<typeof setTimeout> | undefined;
  const tryToLook = async (left: number) => {
    clearTimeout(timer);
    if (document.hidden || destroyRef.destroyed) return;
    try {
      await look();
    } catch (failure) {
      logIfFault(failure);
      if (left) timer = setTimeout(() => void tryToLook(left - 1), AGAIN_AFTER);
    }
  };
  const comeBack = () => void tryToLook(AGAIN);
  document.addEventListener('visibilitychange', comeBack);
  addEventListener('online', comeBack);
  destroyRef.onDestroy(() => {
    clearTimeout(timer);
    document.removeEventListener('visibilitychange', comeBack);
    removeEventListener('online', comeBack);
  });
}

/**
 * Calls `read` when the shopper returns to the app or the device is online again, if the data are at least ten minutes
 * old. Another device may have changed them. `read` must not show a loading indicator, nor change what the shopper is
 * tapping or typing. It has to reject if the request fails, so that it is called again.
 */
export function refreshWhenOld(read: () => Promise<unknown>): void {
  let readAt = Date.now();
  onReturnOrReconnect(async () => {
    const before = readAt;
    if (Date.now() - before < FRESH_MS) return;
    readAt = Date.now();
    try {
      await read();
    } catch (failure) {
      readAt = before;
      throw failure;
    }
  });
}

/**
 * Begins to listen for input. The returned function returns the time of the last tap, key press or turn of the mouse
 * wheel. Before the first input, it returns the time at which `trackLastInput` was called.
 */
export function trackLastInput(): () => number {
  let usedAt = Date.now();
  const noteInput = () => void (usedAt = Date.now());
  inject(NgZone).runOutsideAngular(() => {
    for (const sign of ['pointerdown', 'keydown', 'wheel'])
      addEventListener(sign, noteInput, { capture: true, passive: true });
  });
  return () => usedAt;
}
