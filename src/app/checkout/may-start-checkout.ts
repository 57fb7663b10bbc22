import { inject } from '@angular/core';
import type { RawParams } from '@uirouter/angular';
import { Cart } from '../cart/cart';
import { waitUntilSynced } from '../cart/sync/settled';
import { Events } from '../frame/events';
import { succeeds } from '../frame/succeeds';
import { OrderEdit } from '../orders/edit/order-edit';
import { Orders } from '../orders/orders';
import { CHECKOUT_METHODS } from '../areas/enums';

/**
 * Returns the screen to open instead if the checkout can't open, otherwise undefined. The checkout needs a cart that
 * isn't empty and that the back end has saved. It doesn't open while an order is being edited, because that order would
 * be placed a second time.
 */
export async function prepareCheckoutOrRedirect({ method, from }: RawParams = {}): Promise<string | undefined> {
  const [cart, edit, events, orders] = [inject(Cart), inject(OrderEdit), inject(Events), inject(Orders)];
  // The account screen opens the checkout only to pin an address on its map. That needs no cart.
  if (from === 'app.account') return undefined;
  // A pick-and-go order needs no products yet, because the store scans them later. It needs the barcode of the shopping
  // cart, which the shopper has scanned.
  if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO) {
    const isEntered = orders.barcode && (await succeeds(edit.switchToPickAndGoCart()));
    return isEntered ? undefined : 'app.pickAngGo';
  }
  await waitUntilSynced(cart, events);
  return cart.serverCartId && cart.total.actualLines && !edit.isOn ? undefined : 'app.cart';
}
