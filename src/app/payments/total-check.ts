import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { readCartAgain } from '../cart/sync/settled';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';

/** The total that an order had when the shopper saw it, and a function that returns the current one. */
export interface Total {
  shown: number;
  now: () => number;
}

/** Why a cart can't be ordered: it has become an order already, it couldn't be loaded, or its total has changed. */
export type Problem = 'ordered' | 'unread' | 'changed';

/**
 * Checks the total before an order is paid or sent. The shopper must pay only what they have seen, but another tab or
 * device may have changed the cart.
 */
@Injectable({ providedIn: 'root' })
export class TotalCheck {
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);

  /**
   * Loads the cart again, and returns why it can't be ordered, or undefined if it can. This request lets the back end
   * remove products from the cart that are no longer sold, unless an order is being edited there.
   */
  async reloadAndCheck({ shown, now }: Total, cartId?: number): Promise<Problem | undefined> {
    const isRead = await readCartAgain(this.cart, this.events, { isPress: true });
    if (this.cart.serverCartId !== cartId) return 'ordered';
    if (!isRead) return 'unread';
    return roundCurrency(now()) === roundCurrency(shown) ? undefined : 'changed';
  }
}
