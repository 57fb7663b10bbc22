import { Component, inject, viewChild } from '@angular/core';
import { User } from '../../../account/user';
import { MDesign } from '../../../frame/dialogs/m-design';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { PAYMENT_METHODS } from '../../payments/methods';
import { Payment } from '../../payments/payment-chooser/payment-chooser';
import { tellProblem } from '../../tell-problem';
import { UpdateOrderCtrl } from '../update';
import { SignIn } from './sign-in';

/** The step that asks how the change of an order is paid. */
@Component({
  selector: 'qv-update-payment',
  imports: [LoadFailed, Payment],
  template: `
    @if (hasFailed) {
      <load-failed (retry)="load()" />
    } @else if (isKnown && frame.order) {
      <payment
        [paymentDetails]="frame.paymentDetails!"
        [deliveryTypeId]="frame.order.branchDeliveryTypeId!"
        [order]="frame.order"
      />
    }
  `,
})
export class UpdateOrderPaymentCtrl {
  private readonly design = inject(MDesign);
  protected readonly frame = inject(UpdateOrderCtrl);
  private readonly signIn = inject(SignIn);
  private readonly user = inject(User);
  /** The shopper's cards are. */
  protected isKnown = false;
  protected hasFailed = false;
  private readonly chooser = viewChild(Payment);

  constructor() {
    const { frame } = this;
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
      const user = await (frame.isEdit ? this.user.getUserSettings() : this.signIn.of(frame.order!));
      if (!user) return;
      if (user.isCreditCustomer) return this.payOnCredit();
      this.isKnown = true;
      frame.forward = () => this.next();
    } catch {
      this.hasFailed = true;
    }
  }

  /** There is nothing to choose, nor to come back to. */
  private payOnCredit(): Promise<void> {
    this.frame.paymentDetails = { paymentMethod: PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT };
    return this.frame.goToState(`${this.frame.updateType().stateBase}.summary`, { location: 'replace' });
  }

  private async next(): Promise<void> {
    const problem = await this.chooser()!.findProblem();
    await (problem ? tellProblem(this.design, problem) : this.frame.goToStep('summary'));
  }
}
