import { Component, inject } from '@angular/core';
import type { UserSettings } from '../../../account/types';
import { User } from '../../../account/user';
import { Cart } from '../../../cart/cart';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { findProblem } from '../../payment/validate';
import { PAYMENT_METHODS } from '../../payments/methods';
import { Payment } from '../../payments/payment/payment';
import { tellProblem } from '../../tell-problem';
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
        [showErrors]="showErrors"
      />
    }
  `,
})
export class UpdateOrderPaymentCtrl {
  private readonly cart = inject(Cart);
  private readonly design = inject(MDesign);
  protected readonly frame = inject(UpdateOrderCtrl);
  private readonly signIn = inject(SignIn);
  private readonly users = inject(User);
  protected user?: UserSettings;
  protected hasFailed = false;
  protected showErrors = false;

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
      if (this.user) frame.forward = () => this.next();
    } catch {
      this.hasFailed = true;
    }
  }

  private next(): unknown {
    const { cart, frame } = this;
    const details = frame.paymentDetails!;
    this.showErrors = true;
    const isEbt = details.paymentMethod === PAYMENT_METHODS.NAMES.EBT;
    // The card may pay all of it.
    const problem = isEbt ? undefined : findProblem(details, frame.isRememberCreditCardsMode, cart);
    return problem ? tellProblem(this.design, problem) : frame.goToStep('summary');
  }
}
