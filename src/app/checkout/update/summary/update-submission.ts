import { inject } from '@angular/core';
import { UIRouterGlobals } from '@uirouter/angular';
import { ChosenArea } from '../../../areas/chosen-area';
import { DELIVERY_TYPES } from '../../../areas/enums';
import { MDesign } from '../../../frame/dialogs/m-design';
import { Events } from '../../../frame/events';
import { wait } from '../../../frame/wait';
import type { UpdateFailure } from '../../../orders/already-placed';
import { OrderAttempt, Unknown } from '../../../orders/order-attempt';
import { OrderUpdates, UpdateRequest } from '../../../orders/order-updates';
import type { UserConfirmationErrorDialog } from '../../../orders/user-confirmation-error-dialog';
import { PAYMENT_METHODS, PAYMENT_TYPES, type PaymentType } from '../../payments/methods';
import { mainPayment } from '../../payments/order-payments';
import { PaymentsService } from '../../payments/payments-service';
import type { EbtPart, OrderPayment, PayOptions } from '../../payments/types';
import { Ended } from '../../submission/failures';
import { type After, OrderLookup } from '../../submission/order-lookup';
import { branchAddress, isPaidOnPage, payByCard, payWithMasterPass, payWithPin } from '../../submission/payment-pages';
import { TotalCheck } from '../../submission/total-check';
import type { UpdateOrderCtrl } from '../update';

const { EBT_SNAP, EBT_CASH } = PAYMENT_TYPES;
const { IDS, NAMES } = PAYMENT_METHODS;
const SCREEN_SETTLES = 200;

/** Pays for the change of a placed order and updates the order: whole, or not at all. */
export class UpdateSubmission {
  private readonly attempt = inject(OrderAttempt);
  private readonly chosen = inject(ChosenArea);
  private readonly design = inject(MDesign);
  private readonly events = inject(Events);
  private readonly lookup = inject(OrderLookup);
  private readonly params = inject(UIRouterGlobals).params;
  private readonly payments = inject(PaymentsService);
  private readonly totals = inject(TotalCheck);
  private readonly updates = inject(OrderUpdates);

  constructor(
    private readonly frame: UpdateOrderCtrl,
    private readonly total: () => number,
  ) {}

  async submit(): Promise<void> {
    const { frame } = this;
    if (frame.checkoutInProgress || !frame.checkOrder()) return;
    frame.checkoutInProgress = true;
    const shown = this.total();
    const after = await this.lookup.alone(() => this.pay(shown)).catch(failure => () => this.stop(failure));
    frame.checkoutInProgress = false;
    await after?.();
  }

  private async pay(shown: number): Promise<After> {
    const { frame } = this;
    const request = await this.prepare(shown);
    try {
      if (request && frame.isEdit) await this.updates.send(frame.order!, request);
      else if (request) await this.updates.sendApproved(frame.order!, request);
    } catch (failure) {
      if (failure instanceof Unknown) throw failure;
      return () => this.recover(failure as UpdateFailure);
    }
    return () => this.finish(shown);
  }

  /** Asks for PINs and cards. Answers nothing when the card's page has updated the order itself. */
  private async prepare(shown: number): Promise<UpdateRequest | undefined> {
    const { frame, payments, totals, updates } = this;
    const details = frame.paymentDetails!;
    const order = frame.order!;
    // What the shopper has approved is no cart, and stays as it is.
    const check = async () => void (frame.isEdit && (await totals.check(shown, this.total)));
    // Browsers open a window only right after a tap.
    const isByWallet = details.paymentMethod === NAMES.I_CREDIT_MASTER_PASS;
    if (isByWallet) await payWithMasterPass(details, payments, this.design);
    const main = { ...mainPayment(details, frame.isRememberCreditCardsMode), isMain: false };
    const request: UpdateRequest = { ...this.request(order.id), payments: [main] };
    if (isByWallet) updates.note(order, request);
    await check();

    const parts = await this.payByEbt();
    request.payments = [...parts, main];
    const isByPage = isPaidOnPage(main, frame);
    if (isByPage) {
      updates.note(order, request);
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
    const { isEdit, order, paymentDetails: details } = this.frame;
    const options: PayOptions = {
      creditCardId: details!.creditCard?.id,
      cvv: details!.cvv,
      orderId: order!.id,
      cartId: isEdit ? request.newCartId : order!.cartId,
      action: isEdit ? 'checkoutUpdate' : 'finishUserConfirm',
      actionData: request,
    };
    return payByCard(main, options, this.payments);
  }

  private request(orderId: number): UpdateRequest {
    if (!this.frame.isEdit) return { userConfirmationToken: this.params['userConfirmationToken'] };
    const slot = this.updates.newSlot(orderId);
    return { ...this.updates.request(orderId), ...(slot.newAreaDeliveryTimeId && slot.newDate && slot) };
  }

  /** One PIN for food stamps, one for cash benefits. */
  private async payByEbt(): Promise<OrderPayment[]> {
    const { paymentDetails: details, ebtCalculatedAmounts: reckoned } = this.frame;
    const { fsAmount, cbAmount } = details!.ebt ?? {};
    const paid: OrderPayment[] = [];
    const pay = async (typeId: PaymentType, { amount }: EbtPart, preAuthAmount: number) => {
      const token = await this.getPinToken(typeId);
      const creditCardId = details!.ebtCard?.id;
      if (token) paid.push({ methodId: IDS.EBT, typeId, amount, preAuthAmount, creditCardId, token });
    };
    if (reckoned && fsAmount) await pay(EBT_SNAP, reckoned.fs, fsAmount);
    if (reckoned && cbAmount) await pay(EBT_CASH, reckoned.cb, cbAmount);
    return paid;
  }

  private getPinToken(typeId: PaymentType): Promise<string | undefined> {
    const { frame, design, payments } = this;
    const { id: orderId, cartId, branchDeliveryTypeId } = frame.order!;
    const isPickup = branchDeliveryTypeId === DELIVERY_TYPES.PICKUP;
    const options = {
      creditCardId: frame.paymentDetails!.ebtCard?.id,
      orderId,
      cartId: frame.isEdit ? undefined : cartId,
      address: isPickup ? branchAddress(this.chosen) : undefined,
      isPickup,
    };
    return payWithPin(typeId, options, payments, design);
  }

  private async finish(totalAmount: number): Promise<void> {
    const { events, frame, updates } = this;
    const order = frame.order!;
    const { stateBase } = frame.updateType();
    frame.order = null;
    if (frame.isEdit) {
      // For who comes back to the cart.
      events.emit('update-order-v2-summary', { order });
      await updates.end();
    }
    const isPickAndGo = order.branchDeliveryTypeId === DELIVERY_TYPES.PICK_AND_GO;
    // There is no way back into an update that is done.
    await frame.goToState(
      `${stateBase}.finish`,
      { location: 'replace' },
      { order: order.id, totalAmount, isPickAndGo },
    );
  }

  /** A page was closed or a card refused, which the shopper knows: nothing was sent, so the order waits as it is. */
  private async stop(failure: unknown): Promise<void> {
    if (failure instanceof Error && !(failure instanceof Ended)) console.warn(failure.message);
    if (!this.frame.isEdit && !(failure instanceof Ended)) await this.askAgain(failure as UpdateFailure);
  }

  private async recover(failure: UpdateFailure): Promise<void> {
    const { frame, updates } = this;
    if (!frame.isEdit) return this.askAgain(failure);
    let isInEdit = true;
    await updates.recover(failure, async () => {
      isInEdit = false;
      await frame.goToState(frame.updateType().exitState);
      await wait(SCREEN_SETTLES);
    });
    if (isInEdit && this.isConsentUsed) await frame.goToStep('payment');
  }

  /** A consent for one payment is used up with it. */
  private get isConsentUsed(): boolean {
    const { paymentMethod, paymentToken } = this.frame.paymentDetails ?? {};
    return paymentMethod === NAMES.PAYPAL && !!paymentToken;
  }

  private async askAgain({ response }: UpdateFailure): Promise<void> {
    const load = () =>
      import('../../../orders/user-confirmation-error-dialog').then(m => m.UserConfirmationErrorDialog);
    const inputs = { errorMessage: response?.error };
    const options = { load, inputs, focusOnOpen: false, clickOutsideToClose: false };
    const isWanted = await this.design.dialog<UserConfirmationErrorDialog, boolean>(options).catch(() => false);
    if (isWanted) await (this.isConsentUsed ? this.frame.goToStep('payment') : this.submit());
  }
}
