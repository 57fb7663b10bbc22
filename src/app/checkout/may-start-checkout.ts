import { inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { cartSettled } from '../cart/settled';
import { Events } from '../frame/events';
import { CHECKOUT_METHODS } from './enums';

/** A validation of screens: only a cart that the back end knows, with something in it, can be paid. */
export async function mayStartCheckout({ method, from }: RawParams = {}): Promise<string | undefined> {
  const [cart, events] = [inject(Cart), inject(Events)];
  // The shop scans what is in that cart; and the account only borrows the map.
  if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO || from === 'app.account') return undefined;
  await cartSettled(cart, events);
  return cart.serverCartId && cart.total.actualLines ? undefined : 'app.cart';
}
