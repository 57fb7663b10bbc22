import type { Destination } from '../frame/routing/destination';

/** Who stands there is asked for the area only after leaving: an order is being paid, or has been. */
const SCREENS = ['app.user-confirmation', 'app.bitCompleteExternalCheckout', 'app.externalCheckoutFinish'];

export const isAskedLater = (destination: Destination): boolean => SCREENS.some(screen => destination.isFor(screen));
