import type { Events } from '../frame/events';
import type { Cart } from './cart';

/** Waits until the back end knows the cart as it is here, and its total is reckoned. */
export async function cartSettled(cart: Cart, events: Events): Promise<void> {
  while (cart.total.calculating || !cart.sendingSucceeded) {
    await events.next(cart.total.calculating ? 'cart.totalCalculated' : 'cart.update.complete');
  }
}
