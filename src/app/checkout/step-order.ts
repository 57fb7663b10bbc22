export const CHECKOUT = 'app.cart.checkout';
export const PROCESS = 'app.cart.checkout.process';

/** The screens of the checkout's steps, in their order. The map belongs to the address step. */
export const STEPS = {
  ADDRESS: `${PROCESS}.address`,
  MAP: `${PROCESS}.map`,
  TIMES: `${PROCESS}.times`,
  PAYMENT: `${PROCESS}.payment`,
  SUMMARY: `${PROCESS}.summary`,
} as const;

/** Returns the index of a step in `STEPS`, or -1 for any other screen. */
export const checkoutViewIndex = (name?: string): number => Object.values<string | undefined>(STEPS).indexOf(name);
