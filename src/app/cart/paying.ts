import type { Destination } from '../frame/routing/destination';

/** Screens on which an order is paid. */
const PAYING = [
  'app.cart.checkout',
  'app.cart.order-update',
  'app.externalCheckoutFinish',
  'app.bitCompleteExternalCheckout',
];

/** What is done under this name places, changes or looks for an order: one at a time, in all tabs (`ifFree()`). */
export const PLACING = 'order';

/** Whoever pays isn't led away, nor is the app started afresh; a page of the checkout may just have loaded anew. */
export const isPaying = (destination: Pick<Destination, 'isFor'>): boolean =>
  PAYING.some(screen => destination.isFor(screen));
