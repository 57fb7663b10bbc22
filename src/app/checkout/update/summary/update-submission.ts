import { Injectable, inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import type { UpdateFailure } from '../../../payments/already-placed';
import { OrderAttempt, OutcomeUnknown } from '../../../payments/order-attempt';
import { OrderEdit } from '../../../orders/edit/order-edit';
import { OrderUpdates, UpdateRequest } from '../../../orders/edit/order-updates';
import type { UserConfirmationErrorDialog } from '../../../orders/user-confirmation-error-dialog';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentType } from '../../../payments/methods';
import { isOrderedOnPage } from '../../../payments/offered-methods';
import { mainPayment } from '../../../payments/order-payments';
import { PaymentsService } from '../../../payments/payments-service';
import { isConsentGiven, isConsentMissing, withoutConsent } from '../../../payments/paypal-consent';
import type { EbtPart, OrderPayment, PayOptions } from '../../../payments/types';
import { EbtPins } from '../../../payments/ebt-pins';
import { Ended } from '../../../payments/failures';
import { type After, OrderLookup } from '../../submission/order-lookup';
import { branchAddress, isPaidOnPage, payByCard, payWithMasterPass } from '../../../payments/payment-pages';
import { TotalCheck } from '../../../payments/total-check';
import { UpdateDraft } from '../update-draft';
import { UpdateSteps } from '../update-steps';
import { ChangeSums } from './change-sums';

const { EBT_SNAP, EBT_CASH } = PAYMENT_TYPES;
const { IDS, NAMES } = PAYMENT_METHODS;

/** Pays for the change of a placed order and updates the order: whole, or not at all. */
@Injectable()
export class UpdateSubmission {
  private readonly attempt = inject(OrderAttempt);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly draft = inject(UpdateDraft);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly lookup = inject(OrderLookup);
  private readonly params = inject(UIRouterGlobals).params;
  private readonly payments = inject(PaymentsService);
  private readonly pins = inject(EbtPins);
  private readonly steps = inject(UpdateSteps);
  private readonly sums = inject(ChangeSums);
  private readonly totals = inject(TotalCheck);
  private readonly updates = inject(OrderUpdates);

  async submit(): Promise<void> {
    const { steps } = this;
    if (steps.isSending || !steps.checkOrder()) return;
    steps.isSending = true;
    const shown = this.sums.toPay;
    const after = await this.lookup.alone(() => this.pay(shown)).catch(failure => () => this.stop(failure));
    steps.isSending = false;
    await after?.();
  }

  private async pay(shown: number): Promise<After> {
    const { draft, steps } = this;
    if (isConsentMissing(draft.paymentDetails)) return () => steps.goTo('payment');
    const request = await this.prepare(shown);
    try {
      if (request && draft.isEdit) await this.updates.send(draft.order!, request);
      else if (request) await this.updates.sendApproved(draft.order!, request);
    } catch (failure) {
      if (isConsentGiven(draft.paymentDetails)) draft.paymentDetails = withoutConsent(draft.paymentDetails);
      if (failure instanceof OutcomeUnknown) throw failure;
      return () => this.recover(failure as UpdateFailure);
    }
    return () => this.finish(shown);
  }

  /** Asks for PINs and cards. Answers nothing when the card's page has updated the order itself. */
  private async prepare(shown: number): Promise<UpdateRequest | undefined> {
    const { draft, payments, sums, totals, updates } = this;
    const details = draft.paymentDetails!;
    const order = draft.order!;
    // What the shopper has approved is no cart, and stays as it is.
    const check = async () => void (draft.isEdit && (await totals.check(shown, () => sums.toPay)));
    // Browsers open a window only right after a tap.
    const isByWallet = details.paymentMethod === NAMES.I_CREDIT_MASTER_PASS;
    if (isByWallet) await payWithMasterPass(details, payments, this.design);
    const main = { ...mainPayment(details, draft.isRememberCreditCardsMode), isMain: false };
    const parts = this.ebtPayments();
    const request: UpdateRequest = { ...this.request(order.id), payments: [...parts, main] };
    if (isByWallet) updates.note(order, request);
    await check();

    await this.pins.approve(parts, this.pinOptions, () => updates.note(order, request));
    const isByPage = isPaidOnPage(main, draft);
    if (isByPage) {
      if (await this.payOnPage(main, request)) {
        this.attempt.succeeded();
        return undefined;
      }
      updates.note(order, request);
    }
    if (isByPage || parts.length) await check();
    return request;
  }

  /** Answers the order when the page has updated it. */
  private payOnPage(main: OrderPayment, request: UpdateRequest): ReturnType<typeof payByCard> {
    const { isEdit, order, paymentDetails: details } = this.draft;
    const options: PayOptions = {
      creditCardId: details!.creditCard?.id,
      cvv: details!.cvv,
      orderId: order!.id,
      cartId: isEdit ? request.newCartId : order!.cartId,
      action: isEdit ? 'checkoutUpdate' : 'finishUserConfirm',
      actionData: request,
    };
    return payByCard(main, options, this.payments, {
      mayBeSent: () => this.updates.note(order!, request, isOrderedOnPage(this.config, this.chosen)),
      release: () => this.attempt.failed(),
    });
  }

  private request(orderId: number): UpdateRequest {
    if (!this.draft.isEdit) return { userConfirmationToken: this.params['userConfirmationToken'] };
    const slot = this.updates.newSlot();
    return { ...this.updates.request(orderId), ...(slot.newAreaDeliveryTimeId && slot.newDate && slot) };
  }

  /** What food stamps pay, and cash benefits. */
  private ebtPayments(): OrderPayment[] {
    const { paymentDetails: details, ebtCalculatedAmounts: reckoned } = this.draft;
    const { fsAmount, cbAmount } = details!.ebt ?? {};
    const pay = (typeId: PaymentType, part?: EbtPart, preAuthAmount?: number | null): OrderPayment[] =>
      part && preAuthAmount
        ? [{ methodId: IDS.EBT, typeId, amount: part.amount, preAuthAmount, creditCardId: details!.ebtCard?.id }]
        : [];
    return [...pay(EBT_SNAP, reckoned?.fs, fsAmount), ...pay(EBT_CASH, reckoned?.cb, cbAmount)];
  }

  private get pinOptions(): PayOptions {
    const { isEdit, order } = this.draft;
    const { id: orderId, cartId, branchDeliveryTypeId } = order!;
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    const address = isPickup ? branchAddress(this.chosen) : undefined;
    return { orderId, cartId: isEdit ? undefined : cartId, address, isPickup };
  }

  private async finish(totalAmount: number): Promise<void> {
    const { draft, edit, events } = this;
    const order = draft.order!;
    draft.order = null;
    if (draft.isEdit) {
      // For who comes back to the cart.
      events.emit('update-order-v2-summary', { order });
      await edit.end('saved');
    }
    const isPickAndGo = order.branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
    // There is no way back into an update that is done.
    await this.steps.goTo('finish', { isCorrection: true, params: { order: order.id, totalAmount, isPickAndGo } });
  }

  /** A page was closed or a card refused, which the shopper knows: nothing was sent, so the order waits as it is. */
  private async stop(failure: unknown): Promise<void> {
    if (failure instanceof Error && !(failure instanceof Ended)) console.warn(failure.message);
    if (!this.draft.isEdit && !(failure instanceof Ended)) await this.askAgain(failure as UpdateFailure);
  }

  private async recover(failure: UpdateFailure): Promise<void> {
    const { draft, edit, steps } = this;
    if (!draft.isEdit) return this.askAgain(failure);
    let isInEdit = true;
    await edit.recover(failure, () => {
      isInEdit = false;
      return steps.leave();
    });
    if (isInEdit && isConsentMissing(draft.paymentDetails)) await steps.goTo('payment');
  }

  private async askAgain({ response }: UpdateFailure): Promise<void> {
    const load = () =>
      import('../../../orders/user-confirmation-error-dialog').then(m => m.UserConfirmationErrorDialog);
    const inputs = { errorMessage: response?.error };
    const options = { load, inputs, focusOnOpen: false, clickOutsideToClose: false };
    const isWanted = await this.design.dialog<UserConfirmationErrorDialog, boolean>(options).catch(() => false);
    if (isWanted) await this.submit();
  }
}
