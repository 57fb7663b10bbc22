import type { StateRegistry } from '@uirouter/angular';
import type { Screen } from '../frame/routing/screen';

declare module '../frame/routing/screen' {
  interface Screen {
    /** A step's place among the others, as declared and as the checkout orders them. */
    checkoutViewOriginalIndex?: number;
    checkoutViewIndex?: number;
  }
}

export const CHECKOUT = 'app.cart.checkout';
export const PROCESS = 'app.cart.checkout.process';

/** The screens of the checkout's steps. */
export const STEPS = {
  ADDRESS: `${PROCESS}.address`,
  MAP: `${PROCESS}.map`,
  TIMES: `${PROCESS}.times`,
  PAYMENT: `${PROCESS}.payment`,
  SUMMARY: `${PROCESS}.summary`,
} as const;

/** The place of a step among the others; nothing for any other screen. */
export const indexOf = (states: StateRegistry, name?: string): number | undefined =>
  name?.startsWith(PROCESS) ? (states.get(name) as Screen | null)?.checkoutViewIndex : undefined;

/** Puts the steps in order: the address comes before the times, and who buys on credit pays last. */
export function orderSteps(states: StateRegistry, isPaymentLast: boolean): void {
  const last = isPaymentLast ? 1 : 0;
  const moves = {
    [STEPS.ADDRESS]: -1,
    [STEPS.MAP]: -1,
    [STEPS.TIMES]: 1,
    [STEPS.PAYMENT]: last,
    [STEPS.SUMMARY]: -last,
  };
  for (const [name, move] of Object.entries(moves)) {
    const step = states.get(name) as Screen;
    step.checkoutViewIndex = step.checkoutViewOriginalIndex! + move;
  }
}
