import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { readAnew } from '../cart/sync/settled';
import { whatFailed } from '../frame/api/outage';
import { MDesign } from '../frame/dialogs/m-design';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';
import { Ended } from './failures';

/** Another tab or device may change the cart at any time: the shopper pays nothing but what they have seen. */
@Injectable({ providedIn: 'root' })
export class TotalCheck {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);

  /** Reads the cart anew. Fails when it has become an order, can't be read or costs something else than was shown. */
  async check(shown: number, total: () => number, cartId = this.cart.serverCartId): Promise<void> {
    const { cart, design, events } = this;
    const isRead = await readAnew(cart, events);
    if (cart.serverCartId !== cartId) throw new Ended('ordered');
    if (!isRead) {
      await design.alert(whatFailed());
      throw new Ended('cart');
    }
    if (roundCurrency(total()) === roundCurrency(shown)) return;
    await design.alert('Your cart has changed. Please check the new total.');
    throw new Ended('total');
  }
}
