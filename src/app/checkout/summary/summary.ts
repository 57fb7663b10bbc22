import { Component, DestroyRef, inject } from '@angular/core';
import { UISref } from '@uirouter/angular';
import { lineProducts } from '../../analytics/line-products';
import { DeliveryMode } from '../../areas/delivery-mode';
import { DELIVERY_PROVIDERS } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { orderTotal } from '../../cart/order-total';
import { Config } from '../../frame/config/config';
import type { ByLanguage } from '../../frame/config/settings';
import { Events } from '../../frame/events';
import { FILTERS } from '../../frame/filters/filters';
import { tryParseJson } from '../../frame/json';
import { Root } from '../../frame/root';
import { Orders } from '../../orders/orders';
import { getCashbackLabel } from '../../product/running-specials';
import { OrderTime } from '../order-time/order-time';
import { findProblem } from '../payment/validate';
import { billOf } from '../payments/bill';
import { calculateEBTAmounts, fitEntered } from '../payments/ebt-amounts';
import { ebtBranchSettings } from '../payments/ebt-branch-settings';
import { PAYMENT_METHODS } from '../payments/methods';
import type { PaymentDetails } from '../payments/types';
import { CheckoutProcessCtrl } from '../process/process';
import { STEPS } from '../step-order';
import { hasTime } from '../times/slots';
import { type Sums, costRows, methodsText, paymentRows, savingRows, toPay } from './rows';
import { SummaryRows, SummaryTotal } from './summary-rows';

/** The step that shows the whole order before it is placed. */
@Component({
  selector: 'checkout-summary',
  imports: [FILTERS, OrderTime, SummaryRows, SummaryTotal, UISref],
  templateUrl: './summary.html',
  styleUrls: ['./rows.scss', './summary.scss'],
  host: { '(document:visibilitychange)': 'comeBack()' },
})
export class CheckoutSummaryCtrl {
  protected readonly cart = inject(Cart);
  protected readonly config = inject(Config);
  private readonly destroyed = inject(DestroyRef);
  private readonly events = inject(Events);
  private readonly mode = inject(DeliveryMode);
  protected readonly orders = inject(Orders);
  protected readonly root = inject(Root);
  protected readonly wizard = inject(CheckoutProcessCtrl);

  protected readonly costRows = costRows;
  protected readonly savingRows = savingRows;
  protected readonly paymentRows = paymentRows;
  protected readonly toPay = toPay;
  /** Why the tip is gone from an order that is fetched. */
  protected tipsText?: string;

  constructor() {
    if (this.wizard.isPaymentLast()) {
      this.wizard.paymentDetails = { paymentMethod: PAYMENT_METHODS.NAMES.CUSTOMER_CREDIT };
    }
    const { checkout, paymentDetails, timesDetails } = this.wizard;
    checkout.timesDetails = timesDetails;
    const isPaid = (details: PaymentDetails) => !findProblem(details, this.wizard.isRememberCreditCardsMode, this.cart);
    // The circles of the steps lead here past the others, which may have been left unfinished.
    if (!this.wizard.isPaymentLast() && !(paymentDetails && isPaid(paymentDetails)))
      void this.wizard.goToState(STEPS.PAYMENT, 500);
    else if (!hasTime(timesDetails)) void this.wizard.goToState(STEPS.TIMES, 500);
    else this.start();
  }

  private start(): void {
    const { cart, wizard } = this;
    wizard.begin({
      nextView: () => (wizard.isPaymentLast() ? wizard.goToState(STEPS.PAYMENT) : undefined),
      previousView: () => wizard.goToState(wizard.isPaymentLast() ? STEPS.TIMES : STEPS.PAYMENT),
      total: () => toPay(this.sums),
      counted: { step: 5, option: 'payment summary' },
    });
    wizard.checkout.isActiveMobileExpress = this.mode.isOffered;
    this.events.on('cart.update.complete', () => this.refresh(), this.destroyed);
    void cart.forceUpdate();
    cart.disableLoyalty(wizard.isNonLoyaltyCardWarning());
    const { paymentMethod } = wizard.paymentDetails ?? {};
    if (paymentMethod) {
      const paymentMethodId = PAYMENT_METHODS.ID_BY_NAME[paymentMethod];
      cart.save({ paymentMethodId, source: 'checkoutSummary' }).catch(() => undefined);
    }
    this.calculateEbt();
  }

  /** Another tab or device may have changed the cart meanwhile, and what is ordered is what the back end has. */
  protected comeBack(): void {
    if (!document.hidden && !this.wizard.checkoutInProgress) this.cart.init().catch(() => undefined);
  }

  /** The back end has priced the cart anew. */
  private refresh(): void {
    this.calculateEbt();
    if (this.cart.tipsWasRemoved) {
      const texts = tryParseJson<ByLanguage>(this.config.retailer!.settings.removeTipsOnPickUpText, {});
      this.tipsText = texts[this.config.language.id];
    }
    this.note();
  }

  private calculateEbt(): void {
    const { wizard } = this;
    const { paymentDetails } = wizard;
    const ebt = paymentDetails?.paymentMethod === PAYMENT_METHODS.NAMES.EBT ? paymentDetails.ebt : undefined;
    const eligible = this.cart.getEBTEligible();
    if (ebt) fitEntered(ebt, eligible);
    wizard.ebtCalculatedAmounts = calculateEBTAmounts(ebt, eligible);
  }

  /** What analytics is told of the order once it is placed. */
  private note(): void {
    const { checkout, isDelivery } = this.wizard;
    const { total } = this.cart;
    const lines = this.cart.getLines();
    const coupon = lines.find(({ type }) => type === CART_LINE_TYPES.COUPON)?.product;
    Object.assign(checkout, {
      dataLayerCartProducts: lineProducts(lines),
      deliveryType: isDelivery ? 'Delivery' : 'Pickup',
      taxAmount: cents(total.tax),
      shippingCost: cents(total.deliveryCost.finalPriceWithTax || total.deliveryCost.priceWithTax),
      grandTotal: cents(orderTotal(total)),
      couponData: String(coupon?.localName ?? coupon?.id ?? ''),
    });
  }

  protected get sums(): Sums {
    const { cart, config, root, wizard } = this;
    const { paymentDetails: payment, ebtCalculatedAmounts: ebt, user } = wizard;
    const names = payment?.activeCashbackLoyalty?.loyaltyPages?.purchaseSummary;
    return {
      total: cart.total,
      bill: billOf(cart, config, ebt),
      payment,
      ebt,
      isDelivery: wizard.isDelivery,
      isCreditCustomer: root.isCreditCustomer,
      remainingCredit: root.creditCustomerRemainingSum || 0,
      isMember: !!user.settings.loyaltyClubCardId,
      isClubLost: wizard.isNonLoyaltyCardWarning(),
      pointsName:
        names?.[config.language.culture]?.cashbackLabel ?? names?.[config.retailerLanguage.culture]?.cashbackLabel,
      isEbtCashAllowed: !!ebtBranchSettings(config).eBTCashAllowed,
      isRememberCardsMode: wizard.isRememberCreditCardsMode,
    };
  }

  protected get paymentMethod(): string {
    return methodsText(this.wizard.paymentDetails?.paymentMethod);
  }

  /** What is said of an order that the retailer has brought by hand. */
  protected get shippingText(): string | undefined {
    const { deliveryProviderId, providerExtraData } = this.wizard.timesDetails?.branchArea?.area ?? {};
    return deliveryProviderId === DELIVERY_PROVIDERS.MANUAL ? providerExtraData?.shippingInputDescription : undefined;
  }

  /** What the club pays back of this order, or would pay back. */
  protected get cashback(): string {
    const { isActive, clientConfig } = this.config.retailer!.loyaltyClubDriver ?? {};
    const { lines, finalPriceForView } = this.cart.total;
    if (!isActive || !clientConfig?.showCashbackLabel || !lines || this.root.isCreditCustomer) return '';
    const { customerSavingLabel = '', customerCouldSaveLabel = '' } = clientConfig.text ?? {};
    const isMember = !!this.wizard.user.settings.loyaltyClubCardId;
    return getCashbackLabel(isMember ? customerSavingLabel : customerCouldSaveLabel, finalPriceForView);
  }

  protected get clubScreen(): string {
    const { clientConfig } = this.config.retailer!.loyaltyClubDriver ?? {};
    return clientConfig?.extendedLoyaltyClub ? 'app.extendedLoyaltyClub' : 'app.loyaltyClub';
  }
}

const cents = (amount: number) => Math.round(amount * 100) / 100;
