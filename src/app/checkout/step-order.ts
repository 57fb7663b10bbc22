export const CHECKOUT = 'app.cart.checkout';
export const PROCESS = 'app.cart.checkout.process';

/** The screens of the checkout's steps, in their order. The map is opened from the address. */
export const STEPS = {
  ADDRESS: `${PROCESS}.address`,
  MAP: `${PROCESS}.map`,
  TIMES: `${PROCESS}.times`,
  PAYMENT: `${PROCESS}.payment`,
  SUMMARY: `${PROCESS}.summary`,
} as const;

/** The place of a step among the others; -1 for any other screen. */
export const checkoutViewIndex = (name?: string): number => Object.values<string | undefined>(STEPS).indexOf(name);
