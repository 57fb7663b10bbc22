import { inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { Events } from '../frame/events';

/** A validation of screens: only a cart that the back end knows, with something in it, can be paid. */
export async function mayStartCheckout(): Promise<string | undefined> {
  const [cart, events] = [inject(Cart), inject(Events)];
  if (!cart.sendingSucceeded) await events.next('cart.update.complete');
  return cart.serverCartId && cart.total.actualLines ? undefined : 'app.cart';
}
