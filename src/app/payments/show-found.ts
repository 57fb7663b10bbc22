import { declareHook } from '../frame/hook';
import type { Attempt } from './pending-orders';

/**
 * An attempt whose order was found. If another device has ordered the cart, only the ids of the order and the cart are
 * known.
 */
export type FoundOrder =
  Attempt | (Pick<Attempt, 'foundId' | 'cartId'> & { orderId?: undefined; quantities?: undefined });

/**
 * Shows the shopper an order, or the change of an order, that the app had to look for, for example because the response
 * got lost.
 */
export const SHOW_FOUND = declareHook<(order: FoundOrder) => Promise<void>>('showFound of OrderAttempt');
