import type { Events } from '../frame/events';
import type { Cart } from './cart';

/** Waits until the back end knows the cart as it is here, and its total is reckoned. */
export async function cartSettled(cart: Cart, events: Events): Promise<void> {
  while (cart.total.calculating || !cart.sendingSucceeded) {
    if (cart.total.calculating) await events.next('cart.totalCalculated');
    // What is refused is known as well.
    else await Promise.race([events.next('cart.update.complete'), events.next('cart.lines.error')]);
  }
}
