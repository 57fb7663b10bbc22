import { hook } from '../frame/hook';
import type { Attempt } from './pending-orders';

/** The change of an order is only found here; a cart may also have been ordered by another device. */
export type FoundOrder =
  Attempt | (Pick<Attempt, 'foundId' | 'cartId'> & { orderId?: undefined; quantities?: undefined });

/** Shows an order, or the change of one, that was found after its answer was lost. */
export const SHOW_FOUND = hook<(order: FoundOrder) => Promise<void>>('showFound of OrderAttempt');
