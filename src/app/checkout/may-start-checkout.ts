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
 * Checks whether there is something to order, and returns the screen to open instead if there isn't. The back end has
 * to know the cart, and the cart must not hold an order being edited, which would be placed a second time.
 */
export async function findCheckoutRedirect({ method, from }: RawParams = {}): Promise<string | undefined> {
  const [cart, edit, events, orders] = [inject(Cart), inject(OrderEdit), inject(Events), inject(Orders)];
  // The account's screens use the map of the checkout, which needs no cart for that.
  if (from === 'app.account') return undefined;
  // The store scans the products of a pick-and-go order later. Until the order is placed, the barcode of its shopping
  // cart is stored.
  if (method === CHECKOUT_METHODS.VALUES.PICK_AND_GO) {
    const isEntered = orders.barcode && (await succeeds(edit.switchToPickAndGoCart()));
    return isEntered ? undefined : 'app.pickAngGo';
  }
  await waitUntilSynced(cart, events);
  return cart.serverCartId && cart.total.actualLines && !edit.isOn ? undefined : 'app.cart';
}
