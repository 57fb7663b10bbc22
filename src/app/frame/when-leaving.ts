import { DestroyRef, inject } from '@angular/core';

/**
 * Calls `keep` when the screen or dialog is destroyed, and whenever the app is hidden or visible again. For storing
 * what the shopper has entered, because a phone may end a hidden app.
 */
export function onHideOrDestroy(keep: () => void): void {
  document.addEventListener('visibilitychange', keep);
  inject(DestroyRef).onDestroy(() => {
    document.removeEventListener('visibilitychange', keep);
    keep();
  });
}
