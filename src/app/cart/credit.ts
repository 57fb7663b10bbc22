import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { User } from '../account/user';
import { MDesign } from '../frame/dialogs/m-design';
import { roundCurrency } from '../frame/filters/currency';
import { Orders } from '../orders/orders';
import { Cart } from './cart';
import { orderTotal } from './order-total';
import { priceWithFee } from './shown-price';

/** What a shopper who buys on credit may spend. */
@Injectable({ providedIn: 'root' })
export class Credit {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /**
   * The credit that is left for this cart. Includes the amount of the order being edited, because the back end has
   * already deducted that.
   */
  get remaining(): number | undefined {
    const { creditCustomerRemainingSum: left } = this.user;
    if (typeof left !== 'number') return undefined;
    return roundCurrency(left + (this.orders.orderInEdit?.totalAmount ?? 0));
  }

  /**
   * Returns whether the cart costs more than the remaining credit. If so, opens a dialog. Its button opens the screen
   * `stateName`, if one is given.
   */
  async alertIfExceeded(withFees?: boolean, stateName?: string): Promise<boolean> {
    const { total } = this.cart;
    const compared = withFees ? orderTotal(total) : total.finalPriceForView;
    // The dialog says by how much this price exceeds the credit, so that the shopper can remove products. Includes the
    // delivery fee if the cart shows it. Without the fee, the shopper might remove too little, and exceed the credit
    // again at the end of the checkout.
    const cartTotal = withFees ? compared : Math.max(compared, priceWithFee(this.cart));
    await this.user.refresh();
    const { remaining: remainingCredit } = this;
    if (remainingCredit === undefined || roundCurrency(compared - remainingCredit) <= 0) return false;
    const load = () => import('./dialogs/credit-customer-alert').then(m => m.CreditCustomerAlert);
    this.design.dialog({ load, inputs: { remainingCredit, cartTotal } }).then(
      isRead => isRead && stateName && this.state.go(stateName),
      () => undefined,
    );
    return true;
  }
}
