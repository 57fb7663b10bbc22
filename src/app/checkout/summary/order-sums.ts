import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Cart } from '../../cart/cart';
import { Credit } from '../../cart/credit';
import { Config } from '../../frame/config/config';
import { clubPointsName } from '../../loyalty/club-points-name';
import { OrderDraft } from '../order-draft';
import { type Bill, billOfCart } from '../../payments/bill';
import { calculateEBTAmounts } from '../../payments/ebt-amounts';
import { ebtBranchSettings } from '../../payments/ebt-branch-settings';
import { PAYMENT_METHODS } from '../../payments/methods';
import { isNonLoyaltyCardWarning, isRememberCardsMode } from '../../payments/offered-methods';
import type { EbtCalculatedAmounts } from '../../payments/types';
import type { Sums } from './rows';

/** Calculates what the checkout's order costs and how it is paid, both for the screen and for the order request. */
@Injectable({ providedIn: 'root' })
export class OrderSums {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly credit = inject(Credit);
  private readonly draft = inject(OrderDraft);
  private readonly user = inject(User);

  /**
   * Whether shoppers choose a stored card before they order. Otherwise, they enter a card on the payment page, which
   * opens when they order.
   */
  get isRememberCardsMode(): boolean {
    return isRememberCardsMode(this.config, this.chosen, this.draft.method!);
  }

  /** What the shopper's EBT card pays. Undefined if they pay in another way. */
  get ebt(): EbtCalculatedAmounts | undefined {
    const { paymentMethod, ebt } = this.draft.paymentDetails ?? {};
    const isByEbt = paymentMethod === PAYMENT_METHODS.NAMES.EBT;
    return isByEbt ? calculateEBTAmounts(ebt, this.cart.getEBTEligible()) : undefined;
  }

  get bill(): Bill {
    return billOfCart(this.cart, this.config, this.ebt);
  }

  get all(): Sums {
    const { cart, config, draft, ebt, isRememberCardsMode } = this;
    const { isDelivery, paymentDetails: payment } = draft;
    const bill = billOfCart(cart, config, ebt);
    return this.completeSums({ total: cart.total, bill, payment, ebt, isDelivery, isRememberCardsMode });
  }

  /**
   * Returns the sums of an order, completed with what depends on the shopper and the branch, such as the remaining
   * credit.
   */
  completeSums(order: Pick<Sums, 'total' | 'bill' | 'payment' | 'ebt' | 'isDelivery' | 'isRememberCardsMode'>): Sums {
    const { config, user } = this;
    return {
      ...order,
      isCreditCustomer: user.isCreditCustomer,
      remainingCredit: this.credit.remaining ?? 0,
      isMember: !!user.settings.loyaltyClubCardId,
      isClubLost: isNonLoyaltyCardWarning(order.payment, user.settings),
      pointsName: clubPointsName(order.payment?.activeCashbackLoyalty),
      isEbtCashAllowed: !!ebtBranchSettings(config, this.chosen).eBTCashAllowed,
    };
  }
}
