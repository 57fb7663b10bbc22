import { Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { recalculate } from '../../payments/ebt-amounts';
import { ebtProblems } from '../../payments/ebt-branch-settings';
import { isRememberCardsMode } from '../../payments/offered-methods';
import type { Approval } from '../../payments/payment-pages';
import type { OrderPayment, PaymentFinish } from '../../payments/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { currency, roundCurrency } from '../../frame/filters/currency';
import { translate } from '../../frame/filters/translate';
import { loadWithRetries } from '../../frame/later';
import { quietly } from '../../frame/quietly';
import { type OrderFailure, isSlotGone } from '../../payments/failures';
import { closeUpdateDialog, isUpdateDialogOpen } from '../update-order-v2/close-update-dialog';
import { checkIsPremiumEditOrderToggled } from '../../orders/edit/edit-policy';
import { type ChangeRequest, OrderChange } from '../../orders/edit/order-change';
import { FailedChange } from '../../orders/edit/failed-change';
import { OrderEdit } from '../../orders/edit/order-edit';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import type {
  CardConfirmation,
  UpdateCvvConfirmDialog,
} from '../../orders/edit/update-cvv-confirm-dialog/update-cvv-confirm-dialog';
import { PAYMENT_METHODS, PAYMENT_TYPES } from '../../payments/methods';
import { Cart } from '../../cart/cart';
import { orderTotal } from '../../cart/order-total';
import { priceWithFee } from '../../cart/shown-price';
import type { SlotUpdate } from './cart-checkout';

const { CREDIT_CARD } = PAYMENT_METHODS.IDS;
const { CREDIT } = PAYMENT_TYPES;
/** The screen that divides the price of an order between the shopper's EBT card and their credit card. */
const EBT_SCREEN = 'app.cart.order-update.ebt-payment';

/**
 * Updates a placed order with the contents of the cart. Lets the shopper confirm the payment first, if that is needed.
 */
@Injectable({ providedIn: 'root' })
export class UpdateFromCart {
  private readonly cart = inject(Cart);
  private readonly changes = inject(OrderChange);
  private readonly chosen = inject(ChosenArea);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly edit = inject(OrderEdit);
  private readonly events = inject(Events);
  private readonly failed = inject(FailedChange);
  private readonly injector = inject(Injector);
  private readonly orders = inject(Orders);
  private readonly state = inject(StateService);

  /** The options of the update in progress, if it comes from the dialog for changing the slot. */
  private change?: SlotUpdate;

  /**
   * Updates the order. If there is something to pay now, or if an EBT card pays a part of the order, opens a screen for
   * that instead. `price` is what the shopper has seen in the cart.
   */
  async start(order: Order, price: number, change?: SlotUpdate): Promise<void> {
    this.change = change;
    const charge = this.remainingCharge(order);
    if (charge) {
      await closeUpdateDialog(this.events);
      const screen = this.isEbtRefundDue(order) ? EBT_SCREEN : 'app.cart.order-update';
      if (await this.confirmExtraPayment(charge)) await this.state.go(screen);
      return;
    }
    if (order.paymentData?.ebtPayment) {
      await closeUpdateDialog(this.events, 2000);
      if (this.state.is('app.cart')) await this.state.go(EBT_SCREEN);
      return;
    }

    const { creditCard3DSModes = [], cvvUpdateConfirm } = this.config.retailer!.settings;
    const isByCard = order.paymentData?.mainPayment?.paymentMethodId === CREDIT_CARD;
    // If the update comes from the dialog for changing the slot (`change`), the shopper hasn't seen `price` there.
    // Passes no price to `sendUpdate` then, so that it accepts any total.
    const named = change ? undefined : price;
    if (!cvvUpdateConfirm || !isByCard) return this.sendUpdate(order, named);
    await closeUpdateDialog(this.events);
    const isProved = creditCard3DSModes.length > 0;
    // If cards aren't stored, there is none to choose here: the payment page asks for the card.
    if (isProved && !isRememberCardsMode(this.config, this.chosen, order.branchDeliveryTypeId!)) {
      return this.sendUpdate(order, named, {}, true);
    }
    const confirmation = await this.confirmCard(order, !isProved);
    if (!confirmation) return;
    await this.sendUpdate(order, confirmation.price, isProved ? confirmation : undefined, true);
  }

  /** Returns the amount that has to be paid before the update, or 0 if nothing is due yet. */
  private remainingCharge({ initialCheckoutCharge = 0 }: Order): number {
    const { paymentOnUpdateOrder, paymentOnUpdateOrderMinSum } = this.config.retailer!.settings;
    const difference = roundCurrency(roundCurrency(orderTotal(this.cart.total)) - initialCheckoutCharge);
    const isDue = paymentOnUpdateOrder && difference > (Number(paymentOnUpdateOrderMinSum) || 0);
    return isDue ? difference : 0;
  }

  /**
   * Whether an EBT card has paid more of the order than it may pay now, because the shopper has removed food. Only
   * `EBT_SCREEN` can refund that.
   */
  private isEbtRefundDue({ paymentData }: Order): boolean {
    const { ebtPayment, ebtSNAPPayment, ebtCashPayment } = paymentData ?? {};
    if (!ebtPayment) return false;
    const paid = { fsAmount: ebtSNAPPayment?.preAuthAmount, cbAmount: ebtCashPayment?.preAuthAmount };
    return Object.keys(ebtProblems(paid, recalculate(paid, this.cart.getEBTEligible()))).length > 0;
  }

  private confirmExtraPayment(remainingCharge: number): Promise<boolean> {
    const text = translate('In order to complete the order update, an additional payment is needed');
    return this.design.confirm({
      content: `${text}\n${translate('Remaining balance:')} ${currency(remainingCharge)}`,
      ok: 'Proceed to payment',
      cancel: 'Back to cart',
    });
  }

  /**
   * Asks the shopper to confirm the card that pays the order. If `isFixed`, they can't choose another card. Returns
   * undefined if they cancel.
   */
  private async confirmCard(order: Order, isFixed: boolean): Promise<CardConfirmation | undefined> {
    const load = () =>
      import('../../orders/edit/update-cvv-confirm-dialog/update-cvv-confirm-dialog').then(
        m => m.UpdateCvvConfirmDialog,
      );
    const inputs = { lastFourDigits: order.paymentData?.mainPayment?.lastFourDigits, isFixed };
    const options = { load, inputs, focusOnOpen: false, clickOutsideToClose: false };
    for (;;) {
      const answer = await quietly(this.design.dialog<UpdateCvvConfirmDialog, CardConfirmation>(options));
      if (!answer?.popupAgain) return answer?.proceedToCheckout ? answer : undefined;
      const { StoredCards } = await loadWithRetries(() => import('../../payments/stored-cards'));
      await this.injector
        .get(StoredCards)
        .addCreditCard()
        .catch(reason => {
          // Without a reason, the shopper has only decided not to add a card. The loop asks them again to confirm one.
          if (reason) throw reason;
        });
    }
  }

  /**
   * Sends the update. `price` is the total that the shopper has seen. If the cart's total has changed since, nothing is
   * sent. Without a `price`, any total is accepted. If a `card` is given, the shopper first approves the payment on the
   * card's payment page.
   */
  private async sendUpdate(
    order: Order,
    price?: number,
    card?: Partial<CardConfirmation>,
    withSummary?: boolean,
  ): Promise<void> {
    const shown = price ?? priceWithFee(this.cart);
    const now = () => (price ? priceWithFee(this.cart) : shown);
    const request = this.buildRequest(order);
    const approve: Approval[] = [];
    if (card) {
      const { creditCard, cvv } = card;
      const payment: OrderPayment = { cvv, methodId: CREDIT_CARD, typeId: CREDIT, creditCardId: creditCard?.id };
      // The payment page makes the payment itself. So it gets a copy of the request without the payment, which is added
      // to `request` below.
      const options = { cartId: request.newCartId, action: 'checkoutUpdate' as const, actionData: { ...request } };
      const take = ({ preAuthWithStaticAmount, preAuthStaticAmount }: PaymentFinish) => ({
        ...{ preAuthWithStaticAmount, preAuthStaticAmount },
        preAuthAmount: roundCurrency(shown),
      });
      request.payment = payment;
      approve.push({ payment, options, take });
    }
    const ending = await this.changes.payAndSend(order, request, { total: { shown, now }, approve });
    if (ending.is === 'placed') await this.endSavedEdit(order, withSummary);
    else if (ending.is === 'refused') await this.handleFailure(ending.failure);
    else if (ending.is === 'given up' && ending.reason) throw ending.reason;
  }

  private buildRequest({ id }: Order): ChangeRequest {
    const isChangeDeliveryTime = !!this.change?.isChangeDeliveryTime;
    return {
      ...this.changes.cartChangeFields(id),
      isEnableUpdateTimeSlot: checkIsPremiumEditOrderToggled(),
      ...((this.change || this.edit.slot) && { ...this.changes.newSlotFields(), isChangeDeliveryTime }),
    };
  }

  private async handleFailure(failure: OrderFailure): Promise<void> {
    const leave = () => closeUpdateDialog(this.events);
    // After an outage, the dialog for changing the slot stays open, so that the shopper can try again.
    if (failure.response?.error || isSlotGone(failure)) await leave();
    await this.failed.explainAndMaybeEndEdit(failure, leave);
  }

  private async endSavedEdit(order: Order, withSummary?: boolean): Promise<void> {
    const { edit, events, orders } = this;
    const isMoved = !!this.change && !!edit.slot;
    const refreshed = quietly(orders.getOrderDetails(order.id, { fireAndForgot: true }));
    const updated = withSummary ? await refreshed : undefined;
    events.emit('update-order-v2-summary', { order: updated ?? order, showSummary: !!updated });
    await edit.endEdit('saved');
    if (!isMoved) await closeUpdateDialog(events);
    else if (isUpdateDialogOpen()) events.emit('order.update.timeslot.finish');
    else quietly(orders.openEditOrderDialog('FINISH', false, order.id));
    // If the cart's screen is open, it confirms the update itself.
    if (!this.change && !this.state.is('app.cart')) void this.design.alert('Your order has been updated');
    events.emit('order.update.timeslot.refresh', { order: await refreshed });
  }
}
