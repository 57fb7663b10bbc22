import { DestroyRef, inject } from '@angular/core';
import { restoreAndKeepDraft } from '../../account/draft';

interface Kept<T> {
  of?: string;
  chosen?: Record<string, T>;
}

/**
 * Keeps what the shopper has chosen on this screen when the page reloads. (The page also reloads by itself when a
 * shopper returns after some hours.) Returns the choice from before the reload. `of` identifies the list or order, and
 * `get` returns the current choice. A shopper who leaves the screen and opens it again starts without a choice.
 */
export function restoreAndKeepChoice<T>(of: string, get: () => Record<string, T>): Record<string, T> {
  const destroyRef = inject(DestroyRef);
  const before = restoreAndKeepDraft<Kept<T>>('choice', () => (destroyRef.destroyed ? {} : { of, chosen: get() }));
  return (before.of === of && before.chosen) || {};
}
