import { DestroyRef, inject } from '@angular/core';
import { keepDraft } from '../../account/draft';

interface Kept<T> {
  of?: string;
  chosen?: Record<string, T>;
}

/**
 * For a screen on which the shopper chooses among many products: answers what was chosen of this one before the page was
 * loaded anew, as it does by itself after some hours. Who leaves the screen, and opens it once more, begins anew.
 */
export function keepChoice<T>(of: string, get: () => Record<string, T>): Record<string, T> {
  const destroyRef = inject(DestroyRef);
  const before = keepDraft<Kept<T>>('choice', () => (destroyRef.destroyed ? {} : { of, chosen: get() }));
  return (before.of === of && before.chosen) || {};
}
