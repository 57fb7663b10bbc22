import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { restoreAndKeepDraft } from './draft';

/** The screen with the phone app's map, from which the shopper returns to the account. */
const MAP = 'app.cart.checkout.process.map';

/**
 * Like `restoreAndKeepDraft`, but keeps the form's values only while the shopper is using the map. Leaving the account
 * for any other screen drops them.
 */
export function restoreAndKeepOverMap<T extends object>(form: string, get: () => T): Partial<T> {
  const globals = inject(UIRouterGlobals);
  return restoreAndKeepDraft(form, (): Partial<T> => (globals.current.name === MAP ? get() : {}));
}
