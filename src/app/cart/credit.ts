import { Injectable, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { User } from '../account/user';
import { MDesign } from '../frame/dialogs/m-design';
import { roundCurrency } from '../frame/filters/currency';
import { Orders } from '../orders/orders';
import { Cart } from './cart';
import { orderTotal } from './order-total';

/** What a shopper who buys on credit may spend. */
@Injectable({ providedIn: 'root' })
export class Credit {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);
  private readonly user = inject(User);

  /** For this cart. An order in edit has taken its part already. */
  get remaining(): number | undefined {
    const { creditCustomerRemainingSum: left } = this.user;
    if (typeof left !== 'number') return undefined;
    return roundCurrency(left + (this.orders.orderInEdit?.totalAmount ?? 0));
  }

  /** Whether the cart costs more, which the shopper is told then; "OK" leads to `stateName`. */
  async isExceeded(withFees?: boolean, stateName?: string): Promise<boolean> {
    const { total } = this.cart;
    const cartTotal = withFees ? orderTotal(total) : total.finalPriceForView;
    await this.user.refresh();
    const { remaining: remainingCredit } = this;
    if (remainingCredit === undefined || roundCurrency(cartTotal - remainingCredit) <= 0) return false;
    const load = () => import('./dialogs/credit-customer-alert').then(m => m.CreditCustomerAlert);
    this.design.dialog({ load, inputs: { remainingCredit, cartTotal } }).then(
      isRead => isRead && stateName && this.state.go(stateName),
      () => undefined,
    );
    return true;
  }
}
