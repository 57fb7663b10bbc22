import { Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import type { OrderPayment } from '../../payments/types';
import type { After } from '../../checkout/submission/order-lookup';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { currency, roundCurrency } from '../../frame/filters/currency';
import { translate } from '../../frame/filters/translate';
import { insist } from '../../frame/later';
import { type UpdateFailure, alreadyPlaced } from '../../payments/already-placed';
import { closeUpdateDialog, isUpdateDialogOpen } from '../../orders/edit/close-update-dialog';
import { checkIsPremiumEditOrderToggled } from '../../orders/edit/edit-policy';
import { orderLookup } from '../../orders/lookup';
import { OrderAttempt, OutcomeUnknown } from '../../payments/order-attempt';
import { OrderEdit } from '../../orders/edit/order-edit';
import { OrderUpdates, UpdateRequest } from '../../orders/edit/order-updates';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import type {
  CardConfirmation,
  UpdateCvvConfirmDialog,
} from '../../orders/edit/update-cvv-confirm-dialog/update-cvv-confirm-dialog';
import { PAYMENT_METHODS, PAYMENT_TYPES } from '../../payments/methods';
import { Cart } from '../cart';
import { orderTotal } from '../order-total';
import { priceWithFee } from '../shown-price';
import type { SlotUpdate } from './cart-checkout';

const { CREDIT_CARD } = PAYMENT_METHODS.IDS;

/** Sends a placed order as the cart has changed it, after what its payment needs. */
@Injectable({ providedIn: 'root' })
export class UpdateFromCart {
  private readonly attempt = inject(OrderAttempt);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly injector = inject(Injector);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);
  private readonly updates = inject(OrderUpdates);

  /** Of the update under way, where it comes from the dialog that gives orders other slots. */
  private change?: SlotUpdate;

  /**
   * For the price that the shopper has read in the cart. Ends at once where the order is updated on a screen of its own,
   * or the shopper thinks better of it.
   */
  async start(order: Order, price: number, change?: SlotUpdate): Promise<void> {
    this.change = change;
    const charge = this.remainingCharge(order);
    if (charge) {
      await closeUpdateDialog(this.events);
      if (await this.askForPayment(charge)) await this.state.go('app.cart.order-update');
      return;
    }
    if (order.paymentData?.ebtPayment) {
      await closeUpdateDialog(this.events);
      await this.state.go('app.cart.order-update.ebt-payment');
      return;
    }

    const { creditCard3DSModes = [], cvvUpdateConfirm } = this.config.retailer!.settings;
    const isByCard = order.paymentData?.mainPayment?.paymentMethodId === CREDIT_CARD;
    if (!cvvUpdateConfirm || !isByCard) {
      return this.alone(async () => {
        // The dialog for other slots names no price.
        if (!change) await this.check(price);
        return this.send(order, this.request(order));
      });
    }
    await closeUpdateDialog(this.events);
    const confirmation = await this.confirmCard(order, !creditCard3DSModes.length);
    if (!confirmation) return;
    await this.alone(async () => {
      await this.check(confirmation.price);
      const payment = creditCard3DSModes.length ? await this.pay(order, confirmation) : undefined;
      if (payment === 'done') {
        this.attempt.succeeded();
        return () => this.finish(order, true);
      }
      const request = this.request(order, payment);
      if (payment) {
        this.updates.note(order, request);
        await this.check(confirmation.price);
      }
      return this.send(order, request, true);
    });
  }

  /** Fails when the order costs something else by now, perhaps because of another device; the shopper is told then. */
  private async check(price: number): Promise<void> {
    const { TotalCheck } = await insist(() => import('../../payments/total-check'));
    await this.injector.get(TotalCheck).check(price, () => priceWithFee(this.cart));
  }

  private async alone(work: () => Promise<After>): Promise<void> {
    const lookup = await orderLookup(this.injector);
    const after = await lookup.alone(work);
    await after?.();
  }

  /** What is to be paid now, where the retailer doesn't wait for the delivery. */
  private remainingCharge({ initialCheckoutCharge = 0 }: Order): number {
    const { paymentOnUpdateOrder, paymentOnUpdateOrderMinSum } = this.config.retailer!.settings;
    const difference = roundCurrency(roundCurrency(orderTotal(this.cart.total)) - initialCheckoutCharge);
    const isDue = paymentOnUpdateOrder && difference > (Number(paymentOnUpdateOrderMinSum) || 0);
    return isDue ? difference : 0;
  }

  private askForPayment(remainingCharge: number): Promise<boolean> {
    const text = translate('In order to complete the order update, an additional payment is needed');
    return this.design.confirm({
      content: `${text}\n${translate('Remaining balance:')} ${currency(remainingCharge)}`,
      ok: 'Proceed to payment',
      cancel: 'Back to cart',
    });
  }

  /** Lets the shopper say once more with which card, unless only the order's own can be charged, and prove it. */
  private async confirmCard(order: Order, isFixed: boolean): Promise<CardConfirmation | undefined> {
    const load = () =>
      import('../../orders/edit/update-cvv-confirm-dialog/update-cvv-confirm-dialog').then(
        m => m.UpdateCvvConfirmDialog,
      );
    const inputs = { lastFourDigits: order.paymentData?.mainPayment?.lastFourDigits, isFixed };
    const options = { load, inputs, focusOnOpen: false, clickOutsideToClose: false };
    for (;;) {
      const answer = await this.design.dialog<UpdateCvvConfirmDialog, CardConfirmation>(options).catch(() => undefined);
      if (!answer?.popupAgain) return answer?.proceedToCheckout ? answer : undefined;
      const { StoredCards } = await insist(() => import('../../payments/stored-cards'));
      await this.injector
        .get(StoredCards)
        .addCreditCard()
        .catch(reason => {
          // Without a reason the shopper thought better of it, and is asked again.
          if (reason) throw reason;
        });
    }
  }

  /** Charges the card on its provider's page. The back end may have updated the order there already. */
  private async pay(order: Order, { creditCard, cvv }: CardConfirmation): Promise<OrderPayment | 'done'> {
    const { PaymentsService } = await insist(() => import('../../payments/payments-service'));
    const actionData = this.request(order);
    const options = { creditCardId: creditCard!.id, cvv, action: 'checkoutUpdate' as const, actionData };
    this.updates.note(order, actionData);
    try {
      const {
        paymentToken: token,
        authNum,
        actionResponse,
        ...answer
      } = await this.injector.get(PaymentsService).payWithCreditCard(options);
      if (actionResponse) return 'done';
      const { preAuthWithStaticAmount, preAuthStaticAmount } = answer;
      return {
        cvv,
        methodId: CREDIT_CARD,
        typeId: PAYMENT_TYPES.CREDIT,
        token,
        authNum,
        creditCardId: creditCard!.id,
        preAuthAmount: priceWithFee(this.cart),
        ...{ preAuthWithStaticAmount, preAuthStaticAmount },
      };
    } catch (error) {
      if (alreadyPlaced(error as UpdateFailure)) return 'done';
      throw error;
    }
  }

  private request({ id }: Order, payment?: OrderPayment | null): UpdateRequest {
    const isChangeDeliveryTime = !!this.change?.isChangeDeliveryTime;
    return {
      ...this.updates.request(id),
      payment,
      isEnableUpdateTimeSlot: checkIsPremiumEditOrderToggled(),
      ...(this.change && { ...this.updates.newSlot(), isChangeDeliveryTime }),
    };
  }

  private async send(order: Order, request: UpdateRequest, withSummary?: boolean): Promise<After> {
    try {
      await this.updates.send(order, request);
    } catch (error) {
      if (error instanceof OutcomeUnknown) throw error;
      return () => this.recover(error as UpdateFailure);
    }
    return () => this.finish(order, withSummary);
  }

  private async recover(failure: UpdateFailure): Promise<void> {
    const leave = () => closeUpdateDialog(this.events);
    // After an outage the shopper may try again from the dialog.
    if (failure.response?.error) await leave();
    await this.edit.recover(failure, leave);
  }

  private async finish(order: Order, withSummary?: boolean): Promise<void> {
    const { edit, events, orders } = this;
    const isMoved = !!this.change && !!edit.slot;
    const refreshed = orders.getOrderDetails(order.id, { fireAndForgot: true }).catch(() => undefined);
    const updated = withSummary ? await refreshed : undefined;
    events.emit('update-order-v2-summary', { order: updated ?? order, showSummary: !!updated });
    await edit.end('saved');
    if (!isMoved) await closeUpdateDialog(events);
    else if (isUpdateDialogOpen()) events.emit('order.update.timeslot.finish');
    else orders.openEditOrderDialog('FINISH', false, order.id).catch(() => undefined);
    events.emit('order.update.timeslot.refresh', { order: await refreshed });
  }
}
