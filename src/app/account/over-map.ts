import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { keepDraft } from './draft';

/** In the phone app a screen of its own, from which the shopper comes back to the account. */
const MAP = 'app.cart.checkout.process.map';

/** The same as `keepDraft` for what else is lost when its screen is left. */
export function keepOverMap<T extends object>(form: string, get: () => T): Partial<T> {
  const globals = inject(UIRouterGlobals);
  return keepDraft(form, (): Partial<T> => (globals.current.name === MAP ? get() : {}));
}
