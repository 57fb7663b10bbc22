import { Component, OnInit, inject, input, viewChild } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { ChosenArea } from '../../areas/chosen-area';
import type { PaypalAccount } from '../../account/types';
import { User } from '../../account/user';
import type { DeliveryType } from '../../areas/enums';
import { Cart } from '../../cart/cart';
import { Config } from '../../frame/config/config';
import { ArrowKeys } from '../../frame/widgets/arrow-keys';
import { MDesign } from '../../frame/dialogs/m-design';
import { FILTERS } from '../../frame/filters/filters';
import { creditCardName } from '../../frame/filters/words';
import { translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { tryParseJson } from '../../frame/json';
import { wait } from '../../frame/wait';
import { LoadFailed } from '../../frame/widgets/load-failed';
import { Loyalty } from '../../loyalty/loyalty';
import { PointsRedemption } from '../../loyalty/points-redemption';
import { Orders } from '../../orders/orders';
import type { Order } from '../../orders/types';
import type { Culture } from '../../translations/languages';
import { CHECKOUT_METHODS } from '../../areas/enums';
import { PaymentMethodDescription } from '../payment-method-description';
import type { AddressDetails, ValidationResult } from '../../checkout/types';
import { basicBill } from '../bill';
import { setCashbackClub, applyPointsBalance } from '../cashback';
import { ebtEligibleOf, recalculate } from '../ebt-amounts';
import { findEbtProblem, isEbtOffered } from '../ebt-branch-settings';
import { dropGiftCardsIfOverTotal, redeemedGiftCardIds } from '../gift-cards';
import { PAYMENT_METHODS, traitsOf } from '../methods';
import { isRememberCardsMode, methodsForChange, offeredMethods, partialMethods } from '../offered-methods';
import { PaymentsService } from '../payments-service';
import { StoredCards } from '../stored-cards';
import type { CheckoutPaymentMethod, PaymentDetails } from '../types';
import { isVoucher } from '../voucher';
import { chargeableAccounts, preselectNewOrStored, preselectStored } from './default-choice';
import { EbtPayment } from './ebt-payment/ebt-payment';
import { GiftCardsSection } from './gift-cards/gift-cards';
import { Missing } from './missing';
import { PaymentCards } from './payment-cards/payment-cards';
import { PointsPayment } from './points-payment/points-payment';
import { PromoCode } from './promo-code';
import { findCardProblem, findPaymentProblem, isStoredCardNeeded } from './validate';
import { VoucherPayment } from './voucher-payment/voucher-payment';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.NAMES;

/** How long `findProblemOrAddCode` waits for a request that redeems points or cancels that, in ms. */
const PATIENCE = 10_000;
/** How long `findProblemOrAddCode` waits for the shopper's balance of points, in ms. */
const BALANCE_WITHIN = 4000;

/**
 * Lets the shopper choose how to pay for a new order, or for a change of a placed one. Writes the choices into
 * `paymentDetails`, from which the later steps read them.
 */
@Component({
  selector: 'payment-chooser',
  imports: [
    ArrowKeys,
    EbtPayment,
    FILTERS,
    FormsModule,
    GiftCardsSection,
    LoadFailed,
    Missing,
    PaymentCards,
    PaymentMethodDescription,
    PointsPayment,
    PromoCode,
    QvIcon,
    VoucherPayment,
  ],
  templateUrl: './payment-chooser.html',
  styleUrl: './payment-chooser.scss',
})
export class PaymentChooser implements OnInit {
  private readonly chosen = inject(ChosenArea);
  private readonly cart = inject(Cart);
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly loyalty = inject(Loyalty);
  private readonly orders = inject(Orders);
  private readonly payments = inject(PaymentsService);
  private readonly redemption = inject(PointsRedemption);
  protected readonly stored = inject(StoredCards);
  private readonly users = inject(User);
  protected readonly user = this.users.settings;

  /** How the order is delivered. Each delivery type may have its own payment methods. */
  readonly deliveryTypeId = input.required<DeliveryType>();
  readonly paymentDetails = input.required<PaymentDetails>();
  readonly addressDetails = input<AddressDetails>();
  /**
   * The placed order, if the shopper pays for a change of it. They pay only the difference in price, and can't combine
   * payment methods, except for an EBT card with a credit card.
   */
  readonly order = input<Order>();

  /** What kept the shopper from continuing when they last tried. */
  protected problem?: ValidationResult;
  private readonly promo = viewChild(PromoCode);
  /** Resolves when the request for the shopper's balance of points has succeeded or failed. */
  private pointsAsked: Promise<void> = Promise.resolve();
  protected readonly names = PAYMENT_METHODS.NAMES;
  protected readonly traitsOf = traitsOf;
  protected readonly redeemedGiftCardIds = redeemedGiftCardIds;
  protected readonly isCardNeeded = isStoredCardNeeded;
  protected readonly isVoucher = isVoucher;
  private readonly texts = tryParseJson<Partial<Record<Culture, CreditCardTexts>>>(
    this.config.retailer!.settings.creditCardDisplay,
    {},
  );
  /** URL of a site with the terms of the vouchers. */
  protected readonly voucherSite = this.config.retailer!.settings.tavPlusSiteUrl;
  protected checkoutPaymentMethods: CheckoutPaymentMethod[] = [];
  protected primaryPayments: CheckoutPaymentMethod[] = [];
  /** Methods that can pay a part of the order in addition to the main method, such as gift cards. */
  protected secondaryPayments: CheckoutPaymentMethod[] = [];
  protected isRememberCreditCardsMode = false;
  protected isPickAndGo = false;
  protected isPaypalOpen = false;
  protected tavPlusSeeMore = false;
  /**
   * Whether the gift cards were removed when this step opened, because they would have paid more than the order costs.
   */
  protected hasDropped = false;
  protected readonly backupText =
    'Please provide a credit card as backup. Any additional charges will be made to this payment method';

  ngOnInit(): void {
    const { config, user } = this;
    const details = this.paymentDetails();
    const way = CHECKOUT_METHODS.BY_DELIVERY_TYPE[this.deliveryTypeId()];
    this.isPickAndGo = way === CHECKOUT_METHODS.VALUES.PICK_AND_GO;
    this.isRememberCreditCardsMode = isRememberCardsMode(config, this.chosen, way);
    details.isCvvShownForCheckout = config.retailer!.settings.isCvvShownForCheckout ?? true;
    details.storeCredit ??= user.storeCreditAccountNumber;
    details.paymentsNumber ??= 1;
    preselectStored(details, user);
    const methods = offeredMethods(config, this.deliveryTypeId(), user);
    this.offerAndPreselectMethods(this.order() ? methodsForChange(methods) : methods);
    const { total } = this.cart;
    this.hasDropped = !total.calculating && dropGiftCardsIfOverTotal(details, basicBill(total));
    if (this.order()) return;
    setCashbackClub(details, config, this.loyalty);
    void this.loadPoints();
  }

  /**
   * Returns what keeps the shopper from continuing to the next step, or undefined. Returns a promise if a promo code
   * still has to be checked, or while a request for loyalty points is in progress. Rejects if the request to redeem
   * points, or to cancel that, fails.
   */
  findProblemOrAddCode(): ValidationResult | undefined | Promise<ValidationResult | undefined> {
    const find = () => {
      this.problem = this.order() ? this.findUpdateProblem() : this.findChoiceProblem();
      const promo = this.promo();
      return this.problem ?? (promo?.hasUncheckedCode ? promo.addUncheckedCode() : undefined);
    };
    const details = this.paymentDetails();
    if (details.pointsBalance === 'asked' && this.arePointsUsed) {
      return Promise.race([this.pointsAsked, wait(BALANCE_WITHIN)]).then(() => {
        if (details.pointsBalance === 'asked') this.markPointsFailed();
        return find();
      });
    }
    const { underway } = this.redemption;
    return underway ? Promise.race([underway, wait(PATIENCE)]).then(find) : find();
  }

  /** Whether the shopper has redeemed points, and has chosen a payment method that can be combined with them. */
  private get arePointsUsed(): boolean {
    const { isStandAlonePaymentMethod, userCashbackLoyalty } = this.paymentDetails();
    return !!userCashbackLoyalty?.redeemedPointsAmount && !isStandAlonePaymentMethod;
  }

  private findChoiceProblem(): ValidationResult | undefined {
    const details = this.paymentDetails();
    const isLost = details.pointsBalance === 'failed' && this.arePointsUsed;
    if (isLost && this.presentLoyaltyPointsComponent()) return { selector: 'points-payment button' };
    return findPaymentProblem(details, this.isRememberCreditCardsMode, this.cart);
  }

  /**
   * Returns what keeps the shopper from paying for a change of a placed order. Even if they pay by EBT card, a credit
   * card pays the rest. They have to choose it here, unless they enter it later on its payment page.
   */
  private findUpdateProblem(): ValidationResult | undefined {
    const { cart, isRememberCreditCardsMode, orders } = this;
    const details = this.paymentDetails();
    const { ebt, paymentMethod } = details;
    if (paymentMethod !== EBT) return findPaymentProblem(details, isRememberCreditCardsMode, cart);
    // While an order is being edited, the shopper ticks boxes instead of typing the amounts.
    const isInCart = this.order()?.id === orders.orderInEdit?.id;
    const isTyped = !isInCart && !!(ebt?.fsAmount || ebt?.cbAmount);
    const wrong = isTyped && findEbtProblem(ebt, recalculate(ebt, ebtEligibleOf(cart, orders, this.order())));
    return wrong || (isRememberCreditCardsMode ? findCardProblem(details) : undefined);
  }

  protected get creditCardDisplay(): CreditCardTexts | undefined {
    return this.texts[this.config.language.culture];
  }

  /** The chosen payment method, with the retailer's settings for it. */
  protected get paymentMethodModel(): CheckoutPaymentMethod | undefined {
    const { paymentMethod } = this.paymentDetails();
    return this.checkoutPaymentMethods.find(({ name }) => name === paymentMethod);
  }

  protected get cardsHeading(): string {
    if (this.paymentDetails().paymentMethod === EBT)
      return `${creditCardName(translate('Credit Card'))} (${translate('step')} 2/2)`;
    return creditCardName(translate(this.creditCardDisplay?.sectionTitle || 'Your credit cards'));
  }

  protected get paypalAccounts(): PaypalAccount[] {
    return chargeableAccounts(this.user, this.paymentDetails().paypalPayerId);
  }

  /** Whether the shopper can add gift cards to the chosen payment method. */
  protected get canAddGiftCards(): boolean {
    return this.paymentDetails().paymentMethod === CREDIT_CARD && this.secondaryPayments.length > 0 && !this.order();
  }

  protected presentLoyaltyPointsComponent(): boolean {
    const {
      activeCashbackLoyalty: club,
      userCashbackLoyalty,
      isLoyaltyPackageEnabled,
      pointsBalance,
    } = this.paymentDetails();
    const method = this.paymentMethodModel;
    return (
      !!method &&
      !method.isStandAlone &&
      method.name !== EBT &&
      !!isLoyaltyPackageEnabled &&
      !!club?.loyaltyPages?.paymentDetailsPage?.isActive &&
      (!!pointsBalance || !!club.isMinPointsRequired || !!userCashbackLoyalty?.points)
    );
  }

  protected paymentMethodChanged({ name, isStandAlone }: CheckoutPaymentMethod): void {
    const details = this.paymentDetails();
    if (name === CREDIT_CARD) details.ebt = {};
    if (isStandAlone && name !== EBT) details.giftCards = {};
    // A voucher of one kind can't pay as another kind.
    if (isVoucher(name) && details.tavPlusCard?.method !== name) details.tavPlusCard = undefined;
    details.paymentMethod = name;
    details.isStandAlonePaymentMethod = isStandAlone;
  }

  protected async openPaypalWindow(): Promise<void> {
    const details = this.paymentDetails();
    this.isPaypalOpen = true;
    try {
      const answer = await this.payments.openWallet(PAYMENT_METHODS.IDS.PAYPAL);
      const error = typeof answer?.error === 'object' ? answer.error.error : answer?.error;
      if (error) return await this.design.alert(error);
      if (!answer?.paymentToken) return;
      details.paymentToken = answer.paymentToken;
      details.paypalPayerId = answer.payerId;
      // Drops the earlier choice, so that the account for which the shopper has just given consent is chosen.
      details.paypalAccount = undefined;
      preselectStored(details, await this.stored.reloadAccount());
    } finally {
      this.isPaypalOpen = false;
    }
  }

  /**
   * Loads the stored cards and PayPal accounts again. Called when the shopper taps "retry", because these couldn't be
   * loaded after a change.
   */
  protected reloadStoredCards(): Promise<void> {
    return preselectNewOrStored(
      this.users.getUserSettings(true, { hideError: true }),
      this.paymentDetails(),
      this.user,
    );
  }

  private offerAndPreselectMethods(methods: CheckoutPaymentMethod[]): void {
    const details = this.paymentDetails();
    const withEbt = isEbtOffered(
      this.config,
      this.chosen,
      this.user,
      ebtEligibleOf(this.cart, this.orders, this.order()),
    );
    const offered = methods.filter(({ name }) => name !== EBT || withEbt);
    this.checkoutPaymentMethods = offered;
    this.primaryPayments = offered.filter(({ isPrimary }) => isPrimary);
    this.secondaryPayments = partialMethods(methods);

    // The method that was chosen before may no longer be offered, because the cart or the delivery type has changed.
    const previous = offered.find(({ name }) => name === details.paymentMethod);
    const method = previous ?? this.primaryPayments[0] ?? methods[0];
    details.paymentMethod = method?.name;
    details.isStandAlonePaymentMethod = method?.isStandAlone;
  }

  protected loadPoints(): Promise<void> {
    const details = this.paymentDetails();
    const { userCashbackLoyalty: membership, activeCashbackLoyalty: club } = details;
    if (!membership || !club) return Promise.resolve();
    // If a balance is known, it stays visible until a new one arrives. This is checked again after a failure, because
    // another request may have loaded the balance in the meantime.
    const arePointsKnown = () => details.userCashbackLoyalty?.points !== undefined;
    if (!arePointsKnown()) details.pointsBalance = 'asked';
    const options = { hideError: true, ownLoading: true };
    const answer = this.loyalty.getUserCashbackPoints(membership.id, club.pointsDecimalRound, options);
    return (this.pointsAsked = answer.then(
      points => {
        details.pointsBalance = undefined;
        applyPointsBalance(details, points);
      },
      () => {
        if (!arePointsKnown()) this.markPointsFailed();
      },
    ));
  }

  /** Marks the balance of points as failed to load. Points can't pay without the token that comes with the balance. */
  private markPointsFailed(): void {
    Object.assign(this.paymentDetails(), { pointsBalance: 'failed', isUsedCashbackPoints: false });
  }
}

/** The retailer's own texts for the payment step. */
interface CreditCardTexts {
  pageTitle?: string;
  sectionTitle?: string;
  cardButton?: string;
}
