import { inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { cartSettled } from '../cart/sync/settled';
import { Events } from '../frame/events';
import { succeeds } from '../frame/succeeds';
import { OrderEdit } from '../orders/edit/order-edit';
import { Orders } from '../orders/orders';
import { CHECKOUT_METHODS } from '../areas/enums';

/**
 * A validation of screens: only a cart that the back end knows, with something in it, can be paid, or one of the store's;
 * and none that edits an order, which would be ordered a second time.
 */
export async function mayStartCheckout({ method, from }: RawParams = {}): Promise<string | undefined> {
  const [cart, edit, events, orders] = [inject(Cart), inject(OrderEdit), inject(Events), inject(Orders)];
  // The account only borrows the map.
  if (from === 'app.account') return undefined;
  // The store scans what is in that cart, which has a number until it is ordered.
  if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO) {
    const isEntered = orders.barcode && (await succeeds(edit.enterStore()));
    return isEntered ? undefined : 'app.pickAngGo';
  }
  await cartSettled(cart, events);
  return cart.serverCartId && cart.total.actualLines && !edit.isOn ? undefined : 'app.cart';
}
