import { Component, inject, viewChild } from '@angular/core';
import { ORGANIZATION_TYPES } from '../../account/enums';
import { User } from '../../account/user';
import { DELIVERY_TYPES } from '../../areas/enums';
import { task } from '../../frame/task';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { PaymentChooser } from '../../payments/payment-chooser/payment-chooser';
import type { PaymentDetails } from '../../payments/types';
import { OrderDraft } from '../order-draft';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';
import { hasTime } from '../times/slots';

/** The step that asks how the order is paid. */
@Component({
  selector: 'checkout-payment',
  imports: [LoadFailed, PaymentChooser],
  template: `
    @if (load.hasFailed) {
      <load-failed (retry)="load()" />
    } @else if (isKnown) {
      <payment-chooser
        [paymentDetails]="details"
        [deliveryTypeId]="deliveryTypeId"
        [addressDetails]="draft.addressDetails"
      />
    }
  `,
})
export class CheckoutPaymentCtrl {
  protected readonly draft = inject(OrderDraft);
  private readonly steps = inject(CheckoutSteps);
  private readonly user = inject(User);
  protected readonly details: PaymentDetails = (this.draft.paymentDetails ??= {});
  /** The shopper's cards are. */
  protected isKnown = false;
  /** Nothing can be paid for the shopper's organisation. */
  private isInactive = false;
  private readonly chooser = viewChild(PaymentChooser);

  constructor() {
    const { draft, steps } = this;
    if (!hasTime(draft.timesDetails)) void steps.goTo(STEPS.TIMES, { isCorrection: true });
    // Only a typed address leads here who buys on credit.
    else if (steps.isPaymentLast) void steps.goTo(STEPS.SUMMARY, { isCorrection: true });
    else this.start();
  }

  protected readonly load = task(async () => {
    const { organization } = await this.user.getKnownUserSettings();
    this.isKnown = true;
    const isOrganization = organization && organization.organizationType !== ORGANIZATION_TYPES.NO_OBLIGO;
    this.isInactive = !!isOrganization && !organization.isActive;
  });

  protected get deliveryTypeId() {
    const { DELIVERY, PICKUP } = DELIVERY_TYPES;
    const area = this.draft.timesDetails?.branchArea?.area;
    return area?.deliveryTypeId ?? (this.draft.isDelivery ? DELIVERY : PICKUP);
  }

  private start(): void {
    this.steps.begin({
      validateView: () => this.validateView(),
      nextButtonDisabled: () => this.isInactive,
      counted: { step: 4, option: 'payment details' },
    });
    void this.load();
  }

  private validateView(): ReturnType<PaymentChooser['findProblem']> {
    const chooser = this.chooser();
    // Without one, or with an inactive organisation, the screen says it all.
    return chooser && !this.isInactive ? chooser.findProblem() : {};
  }
}
