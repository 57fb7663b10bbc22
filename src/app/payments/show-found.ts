import { declareHook } from '../frame/hook';
import type { Attempt } from './pending-orders';

/**
 * An order, or the change of an order, that the app has found later, for example because the response got lost.
 * Sometimes only the ids of the order and the cart are known, usually because another device has ordered the cart.
 */
export type FoundOrder =
  Attempt | (Pick<Attempt, 'foundId' | 'cartId'> & { orderId?: undefined; quantities?: undefined });

/** Shows the shopper the confirmation of an order, or of its change, that the app has found later. */
export const SHOW_FOUND = declareHook<(order: FoundOrder) => Promise<void>>('showFound of OrderAttempt');
