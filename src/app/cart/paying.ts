import type { Destination } from '../frame/routing/destination';

/** Screens on which the shopper orders or pays. */
const PAYING = [
  'app.cart.checkout',
  'app.cart.order-update',
  'app.externalCheckoutFinish',
  'app.bitCompleteExternalCheckout',
];

/**
 * The name of the lock (see `runUnlessBusy()`) that a tab holds while it places or changes an order, or looks for the
 * result of an earlier attempt. Only one tab can do that at a time.
 */
export const PLACING = 'order';

/**
 * Whether one of the payment screens is open or about to open. Don't lead the shopper to another screen or reload the
 * app then.
 */
export const isPaying = (destination: Pick<Destination, 'isAtOrGoingTo'>): boolean =>
  PAYING.some(screen => destination.isAtOrGoingTo(screen));
