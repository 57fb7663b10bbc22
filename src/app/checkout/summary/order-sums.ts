import { Injectable, inject } from '@angular/core';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { OrderDraft } from '../order-draft';
import { type Bill, billOf } from '../../payments/bill';
import { calculateEBTAmounts } from '../../payments/ebt-amounts';
import { ebtBranchSettings } from '../../payments/ebt-branch-settings';
import { PAYMENT_METHODS } from '../../payments/methods';
import { isNonLoyaltyCardWarning, isRememberCardsMode } from '../../payments/offered-methods';
import type { EbtCalculatedAmounts } from '../../payments/types';
import type { Sums } from './rows';

/** What the order of the checkout comes to and how it is paid: so it is shown, and so it is sent. */
@Injectable({ providedIn: 'root' })
export class OrderSums {
  private readonly cart = inject(Cart);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly draft = inject(OrderDraft);
  private readonly user = inject(User);

  /** Cards are kept and chosen before the order is placed; else their page comes then. */
  get isRememberCardsMode(): boolean {
    return isRememberCardsMode(this.config, this.chosen, this.draft.method!);
  }

  /** What the shopper's EBT card pays, if it does. */
  get ebt(): EbtCalculatedAmounts | undefined {
    const { paymentMethod, ebt } = this.draft.paymentDetails ?? {};
    const isByEbt = paymentMethod === PAYMENT_METHODS.NAMES.EBT;
    return isByEbt ? calculateEBTAmounts(ebt, this.cart.getEBTEligible()) : undefined;
  }

  get bill(): Bill {
    return billOf(this.cart, this.config, this.ebt);
  }

  get all(): Sums {
    const { cart, config, draft, ebt, isRememberCardsMode } = this;
    const { isDelivery, paymentDetails: payment } = draft;
    const bill = billOf(cart, config, ebt);
    return this.of({ total: cart.total, bill, payment, ebt, isDelivery, isRememberCardsMode });
  }

  /** Those of any order, with what depends on its shopper and branch. */
  of(order: Pick<Sums, 'total' | 'bill' | 'payment' | 'ebt' | 'isDelivery' | 'isRememberCardsMode'>): Sums {
    const { config, user } = this;
    const names = order.payment?.activeCashbackLoyalty?.loyaltyPages?.purchaseSummary;
    return {
      ...order,
      isCreditCustomer: user.isCreditCustomer,
      remainingCredit: user.creditCustomerRemainingSum || 0,
      isMember: !!user.settings.loyaltyClubCardId,
      isClubLost: isNonLoyaltyCardWarning(order.payment, user.settings),
      pointsName:
        names?.[config.language.culture]?.cashbackLabel ?? names?.[config.retailerLanguage.culture]?.cashbackLabel,
      isEbtCashAllowed: !!ebtBranchSettings(config, this.chosen).eBTCashAllowed,
    };
  }
}
