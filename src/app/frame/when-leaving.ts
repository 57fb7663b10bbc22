import { DestroyRef, inject } from '@angular/core';

/** For what is to be kept: when its screen or dialog goes, and whenever the app isn't seen, as a phone may then do away with it. */
export function whenLeaving(keep: () => void): void {
  document.addEventListener('visibilitychange', keep);
  inject(DestroyRef).onDestroy(() => {
    document.removeEventListener('visibilitychange', keep);
    keep();
  });
}
