import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { type ChangeAnswer, type ChangeRequest, OrderChange } from '../../../orders/edit/order-change';
import { FailedChange } from '../../../orders/edit/failed-change';
import { OrderEdit } from '../../../orders/edit/order-edit';
import type { Order } from '../../../orders/types';
import type { UserConfirmationErrorDialog } from '../../../orders/user-confirmation-error-dialog';
import type { OrderFailure } from '../../../payments/failures';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentType } from '../../../payments/methods';
import { mainPayment } from '../../../payments/order-payments';
import type { Ending } from '../../../payments/attempt-outcome';
import { type Approval, PaymentPages, branchAddress } from '../../../payments/payment-pages';
import { isPaypalAccountMissing, withoutSingleConsent } from '../../../payments/paypal-consent';
import type { EbtPart, OrderPayment, PayOptions } from '../../../payments/types';
import { OrderEnd } from '../../submission/order-end';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { ChangeSums } from './change-sums';

const { EBT_SNAP, EBT_CASH } = PAYMENT_TYPES;
const { IDS } = PAYMENT_METHODS;

/** Pays for the update of a placed order, sends it, and tells the shopper how that ended. */
@Injectable()
export class UpdateSubmission {
  private readonly change = inject(OrderChange);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly end = inject(OrderEnd);
  private readonly events = inject(Events);
  private readonly failed = inject(FailedChange);
  private readonly pages = inject(PaymentPages);
  private readonly params = inject(UIRouterGlobals).params;
  private readonly steps = inject(UpdateSteps);
  private readonly sums = inject(ChangeSums);

  async submit(): Promise<void> {
    const { draft, steps } = this;
    if (steps.isSending || !steps.checkOrderOrLeave()) return;
    steps.isSending = true;
    const order = draft.order!;
    const shown = this.sums.toPay;
    const ending = isPaypalAccountMissing(draft.paymentDetails) ? undefined : await this.payAndSend(order, shown);
    steps.isSending = false;
    if (ending?.is === 'placed') return this.endEditAndConfirm(order, shown);
    if (ending?.is === 'given up' && !steps.checkOrderOrLeave()) return;
    if (ending?.is === 'refused' && draft.isEdit && !(await this.explainAndMaybeStay(ending.failure))) return;
    if (ending?.is === 'refused' && !draft.isEdit) return this.offerRetry(ending.failure);
    // If a payment page was closed or has failed, offers a retry, but only for changes that the store has made.
    if (ending?.is === 'given up' && ending.reason && !draft.isEdit) return this.offerRetry(ending.reason);
    if (isPaypalAccountMissing(draft.paymentDetails)) await steps.goTo('payment');
  }

  private async payAndSend(order: Order, shown: number): Promise<Ending<ChangeAnswer>> {
    const { draft, sums } = this;
    const main = { ...mainPayment(draft.paymentDetails!, draft.isRememberCreditCardsMode), isMain: false };
    const request: ChangeRequest = { ...this.buildRequest(order.id), payments: [...this.ebtPayments(), main] };
    const total = { shown, now: () => sums.toPay };
    const ending = await this.change.payAndSend(order, request, { total, approve: this.approvals(order, request) });
    const isSent = ending.is === 'refused' || ending.is === 'unknown';
    if (isSent) draft.paymentDetails = withoutSingleConsent(draft.paymentDetails);
    return ending;
  }

  private buildRequest(orderId: number): ChangeRequest {
    if (!this.draft.isEdit) return { userConfirmationToken: this.params['userConfirmationToken'] };
    const slot = this.change.newSlotFields();
    return { ...this.change.cartChangeFields(orderId), ...(slot.newAreaDeliveryTimeId && slot.newDate && slot) };
  }

  /** Returns the payments of the EBT card: by food stamps and by cash benefits. */
  private ebtPayments(): OrderPayment[] {
    const { paymentDetails: details, ebtCalculatedAmounts: reckoned } = this.draft;
    const { fsAmount, cbAmount } = details!.ebt ?? {};
    const ebtPayment = (typeId: PaymentType, part?: EbtPart, preAuthAmount?: number | null): OrderPayment[] =>
      part && preAuthAmount
        ? [{ methodId: IDS.EBT, typeId, amount: part.amount, preAuthAmount, creditCardId: details!.ebtCard?.id }]
        : [];
    return [...ebtPayment(EBT_SNAP, reckoned?.fs, fsAmount), ...ebtPayment(EBT_CASH, reckoned?.cb, cbAmount)];
  }

  /**
   * Returns the payments that the shopper has to approve on separate pages. Those by EBT card, which need a PIN, come
   * first.
   */
  private approvals(order: Order, request: ChangeRequest): Approval[] {
    const { draft } = this;
    const { isEdit } = draft;
    const { id: orderId, cartId, branchDeliveryTypeId } = order;
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    const address = isPickup ? branchAddress(this.chosen) : undefined;
    const byPin: PayOptions = { orderId, cartId: isEdit ? undefined : cartId, address, isPickup };
    const byCard: PayOptions = {
      orderId,
      cartId: isEdit ? request.newCartId : cartId,
      action: isEdit ? 'checkoutUpdate' : 'finishUserConfirm',
      actionData: request,
    };
    const { isRememberCreditCardsMode: isRememberCardsMode, paymentDetails } = draft;
    const { creditCard } = paymentDetails!;
    return this.pages.approvals(request.payments!, { isRememberCardsMode, creditCard, byPin, byCard });
  }

  private async endEditAndConfirm(order: Order, totalAmount: number): Promise<void> {
    const { draft, edit, end, events } = this;
    draft.order = null;
    // Notifies the cart's screen, which has stayed open behind this one.
    if (draft.isEdit) events.emit('update-order-v2-summary', { order });
    const isPickAndGo = order.branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
    const endEdit = draft.isEdit ? () => edit.endEdit('saved') : undefined;
    await end.showChange({ order: order.id, totalAmount, isPickAndGo }, endEdit);
  }

  /** Handles a refused update. Returns whether the order is still being edited. */
  private async explainAndMaybeStay(failure: OrderFailure): Promise<boolean> {
    let isInEdit = true;
    await this.failed.explainAndMaybeEndEdit(failure, () => {
      isInEdit = false;
      return this.steps.leave();
    });
    return isInEdit;
  }

  private async offerRetry(reason: unknown): Promise<void> {
    const load = () =>
      import('../../../orders/user-confirmation-error-dialog').then(m => m.UserConfirmationErrorDialog);
    const inputs = { errorMessage: (reason as OrderFailure).response?.error };
    const options = { load, inputs, focusOnOpen: false, clickOutsideToClose: false };
    const isWanted = await this.design.dialog<UserConfirmationErrorDialog, boolean>(options).catch(() => false);
    if (isWanted) await this.submit();
  }
}
