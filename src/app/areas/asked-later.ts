import type { Destination } from '../frame/routing/destination';

/**
 * Screens on which an order is being paid, or which show the result. While the shopper is there, they aren't asked for
 * an area.
 */
const SCREENS = ['app.user-confirmation', 'app.bitCompleteExternalCheckout', 'app.externalCheckoutFinish'];

export const isAtPaymentScreen = (destination: Destination): boolean =>
  SCREENS.some(screen => destination.isAtOrGoingTo(screen));
