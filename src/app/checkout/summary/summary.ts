import { Component, DestroyRef, inject } from '@angular/core';
import { AnchorUISref, UISref } from '@uirouter/angular';
import { User } from '../../account/user';
import { DELIVERY_PROVIDERS } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { translate } from '../../frame/filters/translate';
import { tryParseJson } from '../../frame/json';
import { quietly } from '../../frame/quietly';
import { Root } from '../../frame/root';
import { hasMembershipInCart } from '../../loyalty/joining';
import { Loyalty } from '../../loyalty/loyalty';
import { Orders } from '../../orders/orders';
import { getCashbackLabel } from '../../product/running-specials';
import { OrderTime } from '../order-time/order-time';
import { findPaymentProblem } from '../../payments/payment-chooser/validate';
import { lowerToLimits } from '../../payments/ebt-amounts';
import { mainPayment } from '../../payments/order-payments';
import { PAYMENT_METHODS } from '../../payments/methods';
import type { PaymentDetails } from '../../payments/types';
import { OrderContents } from '../order-contents';
import { OrderDraft } from '../order-draft';
import { CheckoutDelivery } from '../process/delivery';
import { CheckoutSteps } from '../process/steps';
import { STEPS } from '../step-order';
import { isChosenTimeAvailable } from '../times/slots';
import { OrderSums } from './order-sums';
import { costRows, paymentMethodText, paymentRows, savingRows, totalAfterPoints } from './rows';
import { SummaryRows, SummaryTotal } from './summary-rows';

/** The last step of the checkout. It sums up the order before the shopper places it. */
@Component({
  selector: 'checkout-summary',
  imports: [AnchorUISref, FILTERS, OrderContents, OrderTime, SummaryRows, SummaryTotal, UISref],
  templateUrl: './summary.html',
  styleUrls: ['./rows.scss', './summary.scss'],
  host: { class: 'stack' },
})
export class CheckoutSummaryCtrl {
  protected readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  private readonly delivery = inject(CheckoutDelivery);
  private readonly destroyed = inject(DestroyRef);
  protected readonly draft = inject(OrderDraft);
  private readonly events = inject(Events);
  protected readonly loyalty = inject(Loyalty);
  protected readonly orders = inject(Orders);
  protected readonly root = inject(Root);
  private readonly steps = inject(CheckoutSteps);
  protected readonly sums = inject(OrderSums);
  protected readonly user = inject(User);

  protected readonly isJoining = hasMembershipInCart;
  protected readonly costRows = costRows;
  protected readonly savingRows = savingRows;
  protected readonly paymentRows = paymentRows;
  protected readonly toPay = totalAfterPoints;
  /** The retailer's explanation why the tip was removed from an order that is picked up. */
  protected tipsText?: string;

  constructor() {
    if (this.steps.isPaymentLast) {
      this.draft.paymentDetails = { paymentMethod: PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT };
    }
    const { paymentDetails, timesDetails } = this.draft;
    const isPaid = (details: PaymentDetails) => !findPaymentProblem(details, this.sums.isRememberCardsMode, this.cart);
    // The step bar lets shoppers skip steps, so the payment or the time may still be missing.
    if (!this.steps.isPaymentLast && !(paymentDetails && isPaid(paymentDetails)))
      void this.steps.goTo(STEPS.PAYMENT, { isCorrection: true });
    else if (!isChosenTimeAvailable(timesDetails)) void this.steps.goTo(STEPS.TIMES, { isCorrection: true });
    else this.start();
  }

  private start(): void {
    const { cart, draft, steps } = this;
    steps.registerStepAndShowTerms({
      counted: { step: 5, option: 'payment summary' },
    });
    this.events.on('cart.update.complete', () => this.refresh(), this.destroyed);
    const { paymentMethod } = draft.paymentDetails ?? {};
    const paymentMethodId = paymentMethod && PAYMENT_METHODS.ID_BY_NAME[paymentMethod];
    // The cart is read again before the order is placed. Its price must not change then.
    cart.paymentMethodId = paymentMethodId;
    this.destroyed.onDestroy(() => (cart.paymentMethodId = undefined));
    quietly(cart.forceUpdate(paymentMethodId ? { paymentMethodId, source: 'checkoutSummary' } : undefined));
    cart.disableLoyalty(this.sums.all.isClubLost);
    // If the shopper has a credit card of the club, but doesn't pay with it, the club's discounts are off now. Turns
    // them on again when this step closes, because the shopper may go back and choose that card.
    this.destroyed.onDestroy(() => cart.disableLoyalty(false));
    this.lowerEbtAmounts();
  }

  /** Called when the back end has returned the cart, because its price may have changed or the tip may be gone. */
  private refresh(): void {
    this.lowerEbtAmounts();
    if (this.cart.tipsWasRemoved) {
      const texts = tryParseJson<ByLanguage>(this.config.retailer!.settings.removeTipsOnPickUpText, {});
      this.tipsText = texts[this.config.language.id];
    }
  }

  /** Lowers the amounts entered for the EBT card to what it may pay for the current cart. */
  private lowerEbtAmounts(): void {
    const { paymentMethod, ebt } = this.draft.paymentDetails ?? {};
    if (paymentMethod === PAYMENT_METHODS.NAMES.EBT && ebt) lowerToLimits(ebt, this.cart.getEBTEligible());
  }

  protected get paymentMethod(): string {
    return paymentMethodText(this.draft.paymentDetails?.paymentMethod);
  }

  /** The last digits of the stored credit card that the shopper has chosen. Undefined if they pay without one. */
  protected get cardDigits(): string | undefined {
    const { paymentDetails: details = {} } = this.draft;
    const { methodId, creditCardId } = mainPayment(details, this.sums.isRememberCardsMode);
    const isByCard = methodId === PAYMENT_METHODS.IDS.CREDIT_CARD && creditCardId;
    return isByCard ? details.creditCard?.lastFourDigits : undefined;
  }

  /** The delivery address, or the pickup point. */
  protected get place(): string {
    const { addressDetails: { apartment, city, text2 } = {}, isDelivery } = this.draft;
    const { pickupPlace, streetLine } = this.delivery;
    if (!isDelivery) return pickupPlace;
    const home = apartment && `${translate('Apartment')} ${apartment}`;
    return [streetLine, home, text2, streetLine?.includes(city || ' ') ? '' : city].filter(Boolean).join(', ');
  }

  /** The retailer's text about a delivery that it arranges manually. */
  protected get shippingText(): string | undefined {
    const { deliveryProviderId, providerExtraData } = this.draft.timesDetails?.branchArea?.area ?? {};
    return deliveryProviderId === DELIVERY_PROVIDERS.MANUAL ? providerExtraData?.shippingInputDescription : undefined;
  }

  /** A text about the cashback that members of the club get for this order. Empty if there is none. */
  protected get cashbackText(): string {
    const { isActive, clientConfig } = this.config.retailer!.loyaltyClubDriver ?? {};
    const { lines, finalPriceForView } = this.cart.total;
    if (!isActive || !clientConfig?.showCashbackLabel || !lines || this.user.isCreditCustomer) return '';
    const { customerSavingLabel = '', customerCouldSaveLabel = '' } = clientConfig.text ?? {};
    const isMember = !!this.user.settings.loyaltyClubCardId;
    return getCashbackLabel(isMember ? customerSavingLabel : customerCouldSaveLabel, finalPriceForView);
  }
}
