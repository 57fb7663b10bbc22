import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { restoreAndKeepDraft } from './draft';

/** The phone app's map screen, on which the shopper marks an address with a pin. */
const MAP = 'app.cart.checkout.process.map';

/**
 * Like `restoreAndKeepDraft`, but stores the form's values only if the shopper leaves the form for the map. If they
 * open any other screen, the values are dropped.
 */
export function restoreAndKeepOverMap<T extends object>(form: string, get: () => T): Partial<T> {
  const globals = inject(UIRouterGlobals);
  return restoreAndKeepDraft(form, (): Partial<T> => (globals.current.name === MAP ? get() : {}));
}
