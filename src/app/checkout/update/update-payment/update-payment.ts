import { Component, inject, viewChild } from '@angular/core';
import { User } from '../../../account/user';
import { MDesign } from '../../../frame/dialogs/m-design';
import { task } from '../../../frame/task';
import { LoadFailed } from '../../../frame/widgets/load-failed';
import { PAYMENT_METHODS } from '../../../payments/methods';
import { PaymentChooser } from '../../../payments/payment-chooser/payment-chooser';
import { alertOrFocusProblem } from '../../tell-problem';
import { ChangeSums } from '../summary/change-sums';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { SignIn } from './sign-in';

/** The step that asks how to pay for the update of an order. */
@Component({
  selector: 'qv-update-payment',
  imports: [LoadFailed, PaymentChooser],
  template: `
    @if (load.hasFailed) {
      <load-failed (retry)="load()" />
    } @else if (isKnown && draft.order) {
      <payment-chooser
        [paymentDetails]="draft.paymentDetails!"
        [deliveryTypeId]="draft.order.branchDeliveryTypeId!"
        [order]="draft.order"
      />
    }
  `,
  providers: [ChangeSums],
})
export class UpdateOrderPaymentCtrl {
  private readonly design = inject(MDesign);
  protected readonly draft = inject(UpdateDraft);
  private readonly signIn = inject(SignIn);
  private readonly steps = inject(UpdateSteps);
  private readonly sums = inject(ChangeSums);
  private readonly user = inject(User);
  /** Whether the shopper's account is loaded, so that they can choose one of their cards. */
  protected isKnown = false;
  private readonly chooser = viewChild(PaymentChooser);

  constructor() {
    const { draft, steps } = this;
    // The shopper chooses a payment method again each time that this step opens.
    draft.paymentDetails = {};
    draft.ebtCalculatedAmounts = undefined;
    steps.setStep({ back: steps.exit });
    if (steps.checkOrderOrLeave()) void this.load();
  }

  protected readonly load = task(async () => {
    const { draft, steps } = this;
    const user = await (draft.isEdit ? this.user.getKnownUserSettings() : this.signIn.signInAsOwner(draft.order!));
    if (!user) return;
    if (user.isCreditCustomer) return this.skipWithCustomerCredit();
    this.isKnown = true;
    steps.setStep({
      name: 'Payment',
      back: steps.exit,
      forward: () => this.validateAndOpenSummary(),
      due: () => this.sums.amountDue,
    });
  });

  /** Skips this step for a shopper who buys on credit, because they have no other payment method to choose. */
  private skipWithCustomerCredit(): Promise<void> {
    this.draft.paymentDetails = { paymentMethod: PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT };
    return this.steps.goTo('summary', { isCorrection: true });
  }

  private async validateAndOpenSummary(): Promise<void> {
    const problem = await this.chooser()!.findProblemOrAddCode();
    await (problem ? alertOrFocusProblem(this.design, problem) : this.steps.goTo('summary'));
  }
}
