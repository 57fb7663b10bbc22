import { Component, inject } from '@angular/core';
import type { UserSettings } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { Orders } from '../../../orders/orders';
import { findCardProblem, findProblem } from '../../payment-step/validate';
import { ebtEligibleOf, recalculate } from '../../payments/ebt-amounts';
import { findEbtProblem } from '../../payments/ebt-branch-settings';
import { PAYMENT_METHODS } from '../../payments/methods';
import { Payment } from '../../payments/payment-chooser/payment-chooser';
import type { PaymentDetails } from '../../payments/types';
import { tellProblem } from '../../tell-problem';
import type { ValidationResult } from '../../types';
import { MDesign } from '../../../frame/dialogs/m-design';
import { UpdateOrderCtrl } from '../update';
import { SignIn } from './sign-in';

/** The step that asks how the change of an order is paid. */
@Component({
  selector: 'qv-update-payment',
  imports: [LoadFailed, Payment],
  template: `
    @if (hasFailed) {
      <load-failed (retry)="load()" />
    } @else if (user && frame.order) {
      <payment
        [user]="user"
        [paymentDetails]="frame.paymentDetails!"
        [deliveryTypeId]="frame.order.branchDeliveryTypeId!"
        [order]="frame.order"
        [problem]="problem"
      />
    }
  `,
})
export class UpdateOrderPaymentCtrl {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  protected readonly frame = inject(UpdateOrderCtrl);
  private readonly orders = inject(Orders);
  private readonly signIn = inject(SignIn);
  private readonly users = inject(User);
  protected user?: UserSettings;
  protected hasFailed = false;
  /** What keeps the shopper here. */
  protected problem?: ValidationResult;

  constructor() {
    const { frame } = this;
    const settle = frame.paymentDetails ? () => frame.goToStep('summary') : frame.exit;
    if (frame.isUnanswered && settle) {
      void settle();
      return;
    }
    Object.assign(frame, {
      // The shopper chooses again every time.
      paymentDetails: {},
      ebtCalculatedAmounts: undefined,
      back: frame.isEdit ? frame.exit : undefined,
      forward: undefined,
    });
    if (frame.checkOrder()) void this.load();
  }

  protected async load(): Promise<void> {
    const { frame } = this;
    this.hasFailed = false;
    try {
      this.user = await (frame.isEdit ? this.users.getUserSettings() : this.signIn.of(frame.order!));
      if (this.user && this.users.isCreditCustomer) return this.payOnCredit();
      if (this.user) frame.forward = () => this.next();
    } catch {
      this.hasFailed = true;
    }
  }

  /** There is nothing to choose, nor to come back to. */
  private payOnCredit(): Promise<void> {
    this.user = undefined;
    this.frame.paymentDetails = { paymentMethod: PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT };
    return this.frame.goToState(`${this.frame.updateType().stateBase}.summary`, { location: 'replace' });
  }

  private next(): unknown {
    const { cart, frame } = this;
    const details = frame.paymentDetails!;
    const isEbt = details.paymentMethod === PAYMENT_METHODS.NAMES.EBT;
    this.problem = isEbt ? this.findEbtProblem(details) : findProblem(details, frame.isRememberCreditCardsMode, cart);
    return this.problem ? tellProblem(this.design, this.problem) : frame.goToStep('summary');
  }

  /** The credit card may pay all of it, and has to be there in any case. */
  private findEbtProblem(details: PaymentDetails): ValidationResult | undefined {
    const { cart, frame, orders } = this;
    const { ebt } = details;
    // The amounts of an order in edit aren't typed.
    const isTyped = !orders.orderInEdit && !!(ebt?.fsAmount || ebt?.cbAmount);
    const wrong = isTyped && findEbtProblem(ebt, recalculate(ebt, ebtEligibleOf(cart, orders, frame.order!)));
    return wrong || (frame.isRememberCreditCardsMode ? findCardProblem(details) : undefined);
  }
}
