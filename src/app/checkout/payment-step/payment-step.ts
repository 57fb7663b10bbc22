import { Component, DestroyRef, inject, viewChild } from '@angular/core';
import { ORGANIZATION_TYPES } from '../../account/enums';
import type { UserSettings } from '../../account/types';
import { User } from '../../account/user';
import { DELIVERY_TYPES } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { Payment } from '../payments/payment-chooser/payment-chooser';
import type { PaymentDetails } from '../payments/types';
import { OrderDraft } from '../order-draft';
import { CheckoutProcessCtrl } from '../process/process';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';
import { hasTime } from '../times/slots';
import type { CheckoutStep, ValidationResult } from '../types';
import { findProblem } from './validate';

/** The step that asks how the order is paid. */
@Component({
  selector: 'checkout-payment',
  imports: [LoadFailed, Payment],
  template: `
    @if (hasFailed) {
      <load-failed (retry)="load(true)" />
    } @else if (user) {
      <payment
        [user]="user"
        [paymentDetails]="details"
        [deliveryTypeId]="deliveryTypeId"
        [addressDetails]="draft.addressDetails"
        [problem]="problem"
      />
    }
  `,
})
export class CheckoutPaymentCtrl {
  private readonly cart = inject(Cart);
  protected readonly draft = inject(OrderDraft);
  private readonly steps = inject(CheckoutSteps);
  private readonly users = inject(User);
  private readonly wizard = inject(CheckoutProcessCtrl);
  protected readonly details: PaymentDetails = (this.draft.paymentDetails ??= {});
  protected user?: UserSettings;
  protected hasFailed = false;
  /** What keeps the shopper here. */
  protected problem?: ValidationResult;
  private readonly chooser = viewChild(Payment);

  constructor() {
    const { draft, steps } = this;
    inject(DestroyRef).onDestroy(() => (steps.nextButtonDisabled = false));
    if (hasTime(draft.timesDetails)) this.start();
    else void steps.goTo(STEPS.TIMES, 500);
  }

  protected async load(force = false): Promise<void> {
    this.hasFailed = false;
    try {
      this.user = await this.users.getUserSettings(force);
      const { organization } = this.user;
      const isOrganization = organization && organization.organizationType !== ORGANIZATION_TYPES.NO_OBLIGO;
      this.steps.nextButtonDisabled = !!isOrganization && !organization.isActive;
    } catch {
      this.hasFailed = true;
    }
  }

  protected get deliveryTypeId() {
    const { DELIVERY, PICKUP } = DELIVERY_TYPES;
    const area = this.draft.timesDetails?.branchArea?.area;
    return area?.deliveryTypeId ?? (this.draft.isDelivery ? DELIVERY : PICKUP);
  }

  private start(): void {
    const { steps } = this;
    steps.begin({
      nextView: () => (steps.isPaymentLast ? undefined : steps.goTo(STEPS.SUMMARY)),
      previousView: () => steps.goTo(steps.isPaymentLast ? STEPS.SUMMARY : STEPS.TIMES),
      validateView: () => this.validateView(),
      counted: { step: 4, option: 'payment details' },
    });
    void this.load();
  }

  private validateView(): ReturnType<NonNullable<CheckoutStep['validateView']>> {
    // Points may be to pay a part.
    const isWaiting = this.details.pointsBalance === 'asked';
    return isWaiting ? this.chooser()!.pointsAsked.then(() => this.findProblem()) : this.findProblem();
  }

  private findProblem(): ValidationResult | undefined {
    // Said on the screen.
    if (this.steps.nextButtonDisabled) return {};
    const { pointsBalance, userCashbackLoyalty } = this.details;
    if (pointsBalance === 'failed' && userCashbackLoyalty?.redeemedPointsAmount) {
      return { selector: 'points-payment button' };
    }
    return (this.problem = findProblem(this.details, this.wizard.isRememberCreditCardsMode, this.cart));
  }
}
