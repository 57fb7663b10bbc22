import type { Destination } from '../frame/routing/destination';

/** Screens on which an order is paid. */
const PAYING = [
  'app.cart.checkout',
  'app.cart.order-update',
  'app.externalCheckoutFinish',
  'app.bitCompleteExternalCheckout',
];

/** Whoever pays isn't led away, nor is the app started afresh; a page of the checkout may just have loaded anew. */
export const isPaying = (destination: Pick<Destination, 'isFor'>): boolean =>
  PAYING.some(screen => destination.isFor(screen));
