import { Injectable, inject } from '@angular/core';
import { Cart } from '../cart/cart';
import { readAnew } from '../cart/sync/settled';
import { Events } from '../frame/events';
import { roundCurrency } from '../frame/filters/currency';

/** What an order costs. */
export interface Total {
  /** As the shopper has read it. */
  shown: number;
  now: () => number;
}

/** What keeps a cart from being ordered as it was shown. */
export type Problem = 'ordered' | 'unread' | 'changed';

/** Another tab or device may change the cart at any time: the shopper pays nothing but what they have seen. */
@Injectable({ providedIn: 'root' })
export class TotalCheck {
  private readonly cart = inject(Cart);
  private readonly events = inject(Events);

  /** Reads the cart anew first, which is checked, and charged for what is ordered here. */
  async findProblem({ shown, now }: Total, cartId?: number): Promise<Problem | undefined> {
    const isRead = await readAnew(this.cart, this.events, { isPress: true });
    if (this.cart.serverCartId !== cartId) return 'ordered';
    if (!isRead) return 'unread';
    return roundCurrency(now()) === roundCurrency(shown) ? undefined : 'changed';
  }
}
