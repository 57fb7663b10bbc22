import { DestroyRef, inject } from '@angular/core';

/** What is older may have passed while the phone lay in a pocket. */
export const FRESH_MS = 10 * 60_000;

/** For what depends on "now": when the shopper comes back to the shop. A phone that has just woken up may have no network yet. */
export function whenBack(look: () => unknown): void {
  const comeBack = () => void (document.hidden || look());
  document.addEventListener('visibilitychange', comeBack);
  addEventListener('online', comeBack);
  inject(DestroyRef).onDestroy(() => {
    document.removeEventListener('visibilitychange', comeBack);
    removeEventListener('online', comeBack);
  });
}
