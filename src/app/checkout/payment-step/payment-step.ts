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
import { isChosenTimeAvailable } from '../times/slots';

/** The checkout step in which the shopper chooses how to pay. */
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
  /** Whether the shopper's account, which contains their cards, is loaded. */
  protected isKnown = false;
  /** Whether the shopper has to pay through their organisation, but its account is inactive. They can't order then. */
  private isInactive = false;
  private readonly chooser = viewChild(PaymentChooser);

  constructor() {
    const { draft, steps } = this;
    if (!isChosenTimeAvailable(draft.timesDetails)) void steps.goTo(STEPS.TIMES, { isCorrection: true });
    // Shoppers who buy on credit have no payment step, but they may open it by its URL.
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
    this.steps.registerStepAndShowTerms({
      validateView: () => this.validateView(),
      nextButtonDisabled: () => this.isInactive,
      counted: { step: 4, option: 'payment details' },
    });
    void this.load();
  }

  private validateView(): ReturnType<PaymentChooser['findProblemOrAddCode']> {
    const chooser = this.chooser();
    // If the cards can't be loaded, or the organisation is inactive, the screen already shows the problem. The empty
    // object keeps the shopper here without another message.
    return chooser && !this.isInactive ? chooser.findProblemOrAddCode() : {};
  }
}
