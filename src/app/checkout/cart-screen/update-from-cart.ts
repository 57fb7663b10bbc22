import { Injectable, Injector, inject } from '@angular/core';
import { StateService } from '@uirouter/angular';
import { ChosenArea } from '../../areas/chosen-area';
import { isRememberCardsMode } from '../../payments/offered-methods';
import type { Approval } from '../../payments/payment-pages';
import type { OrderPayment, PaymentFinish } from '../../payments/types';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Events } from '../../frame/events';
import { currency, roundCurrency } from '../../frame/filters/currency';
import { translate } from '../../frame/filters/translate';
import { insist } from '../../frame/later';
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

/** Sends a placed order as the cart has changed it, after what its payment needs. */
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
      await closeUpdateDialog(this.events, 2000);
      if (this.state.is('app.cart')) await this.state.go('app.cart.order-update.ebt-payment');
      return;
    }

    const { creditCard3DSModes = [], cvvUpdateConfirm } = this.config.retailer!.settings;
    const isByCard = order.paymentData?.mainPayment?.paymentMethodId === CREDIT_CARD;
    // The dialog for other slots names no price.
    const named = change ? undefined : price;
    if (!cvvUpdateConfirm || !isByCard) return this.send(order, named);
    await closeUpdateDialog(this.events);
    const isProved = creditCard3DSModes.length > 0;
    // There is none to choose where cards aren't kept: their page asks for one.
    if (isProved && !isRememberCardsMode(this.config, this.chosen, order.branchDeliveryTypeId!)) {
      return this.send(order, named, {}, true);
    }
    const confirmation = await this.confirmCard(order, !isProved);
    if (!confirmation) return;
    await this.send(order, confirmation.price, isProved ? confirmation : undefined, true);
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
      const answer = await quietly(this.design.dialog<UpdateCvvConfirmDialog, CardConfirmation>(options));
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

  /** Charges the card on its provider's page first, if there is one. Without a price the order may cost what it does. */
  private async send(
    order: Order,
    price?: number,
    card?: Partial<CardConfirmation>,
    withSummary?: boolean,
  ): Promise<void> {
    const shown = price ?? priceWithFee(this.cart);
    const now = () => (price ? priceWithFee(this.cart) : shown);
    const request = this.request(order);
    const approve: Approval[] = [];
    if (card) {
      const { creditCard, cvv } = card;
      const payment: OrderPayment = { cvv, methodId: CREDIT_CARD, typeId: CREDIT, creditCardId: creditCard?.id };
      // The page gets a copy: the request itself is about to hold the payment, which is made only there.
      const options = { action: 'checkoutUpdate' as const, actionData: { ...request } };
      const take = ({ preAuthWithStaticAmount, preAuthStaticAmount }: PaymentFinish) => ({
        ...{ preAuthWithStaticAmount, preAuthStaticAmount },
        preAuthAmount: shown,
      });
      request.payment = payment;
      approve.push({ payment, options, take });
    }
    const ending = await this.changes.run(order, request, { total: { shown, now }, approve });
    if (ending.is === 'placed') await this.finish(order, withSummary);
    else if (ending.is === 'refused') await this.recover(ending.failure);
    else if (ending.is === 'given up' && ending.reason) throw ending.reason;
  }

  private request({ id }: Order): ChangeRequest {
    const isChangeDeliveryTime = !!this.change?.isChangeDeliveryTime;
    return {
      ...this.changes.request(id),
      isEnableUpdateTimeSlot: checkIsPremiumEditOrderToggled(),
      ...((this.change || this.edit.slot) && { ...this.changes.newSlot(), isChangeDeliveryTime }),
    };
  }

  private async recover(failure: OrderFailure): Promise<void> {
    const leave = () => closeUpdateDialog(this.events);
    // After an outage the shopper may try again from the dialog.
    if (failure.response?.error || isSlotGone(failure)) await leave();
    await this.failed.recover(failure, leave);
  }

  private async finish(order: Order, withSummary?: boolean): Promise<void> {
    const { edit, events, orders } = this;
    const isMoved = !!this.change && !!edit.slot;
    const refreshed = quietly(orders.getOrderDetails(order.id, { fireAndForgot: true }));
    const updated = withSummary ? await refreshed : undefined;
    events.emit('update-order-v2-summary', { order: updated ?? order, showSummary: !!updated });
    await edit.end('saved');
    if (!isMoved) await closeUpdateDialog(events);
    else if (isUpdateDialogOpen()) events.emit('order.update.timeslot.finish');
    else quietly(orders.openEditOrderDialog('FINISH', false, order.id));
    // The cart's screen says it itself.
    if (!this.change && !this.state.is('app.cart')) {
      void this.design.alert(`${translate('Your order')} ${translate('has been updated')}`);
    }
    events.emit('order.update.timeslot.refresh', { order: await refreshed });
  }
}
