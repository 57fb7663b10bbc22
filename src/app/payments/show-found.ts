import { declareHook } from '../frame/hook';
import type { Attempt } from './pending-orders';

/**
 * An order, or the change of an order, that was sent without a response, and that the app has found at the back end
 * since. Sometimes only the ids of the order and the cart are known, usually because another device has ordered.
 */
export type FoundOrder =
  Attempt | (Pick<Attempt, 'foundId' | 'cartId'> & { orderId?: undefined; quantities?: undefined });

/** Shows the shopper the confirmation of an order, or of its change, that the app has found later. */
export const SHOW_FOUND = declareHook<(order: FoundOrder) => Promise<void>>('showFound of OrderAttempt');
