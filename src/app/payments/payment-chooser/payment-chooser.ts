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
import { costOf } from '../bill';
import { findCashbackClub, takePoints } from '../cashback';
import { ebtEligibleOf, recalculate } from '../ebt-amounts';
import { findEbtProblem, isEbtOffered } from '../ebt-branch-settings';
import { dropExceedingGiftCards, redeemedGiftCardIds } from '../gift-cards';
import { PAYMENT_METHODS, traitsOf } from '../methods';
import { isRememberCardsMode, methodsForChange, offeredMethods, partialMethods } from '../offered-methods';
import { PaymentsService } from '../payments-service';
import { StoredCards } from '../stored-cards';
import type { CheckoutPaymentMethod, PaymentDetails } from '../types';
import { isVoucher } from '../voucher';
import { chargeableAccounts, chooseAfter, chooseStored } from './default-choice';
import { EbtPayment } from './ebt-payment/ebt-payment';
import { GiftCardsSection } from './gift-cards/gift-cards';
import { Missing } from './missing';
import { PaymentCards } from './payment-cards/payment-cards';
import { PointsPayment } from './points-payment/points-payment';
import { PromoCode } from './promo-code';
import { findCardProblem, findProblem, isCardNeeded } from './validate';
import { VoucherPayment } from './voucher-payment/voucher-payment';

const { CREDIT_CARD, EBT } = PAYMENT_METHODS.NAMES;

/** So long the step waits for points that are being redeemed or taken back. */
const PATIENCE = 10_000;
/** And so long for how many there are. */
const BALANCE_WITHIN = 4000;

/**
 * Lets the shopper choose how to pay an order, of the checkout or one that is being changed. All that is chosen goes
 * into `paymentDetails`, which the host keeps: a new chooser goes on from there.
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

  /** How the order comes: each way may have its own methods. */
  readonly deliveryTypeId = input.required<DeliveryType>();
  readonly paymentDetails = input.required<PaymentDetails>();
  readonly addressDetails = input<AddressDetails>();
  /** Placed already: only what it costs more is paid, all of it one way but for an EBT card. */
  readonly order = input<Order>();

  /** Why the shopper couldn't go on, which is said beside its field. */
  protected problem?: ValidationResult;
  private readonly promo = viewChild(PromoCode);
  /** Settles when it is known how many points the shopper has, or that nobody can say. */
  private pointsAsked: Promise<void> = Promise.resolve();
  protected readonly names = PAYMENT_METHODS.NAMES;
  protected readonly traitsOf = traitsOf;
  protected readonly redeemedGiftCardIds = redeemedGiftCardIds;
  protected readonly isCardNeeded = isCardNeeded;
  protected readonly isVoucher = isVoucher;
  private readonly texts = tryParseJson<Partial<Record<Culture, CreditCardTexts>>>(
    this.config.retailer!.settings.creditCardDisplay,
    {},
  );
  /** Of whoever issues the vouchers. */
  protected readonly voucherSite = this.config.retailer!.settings.tavPlusSiteUrl;
  protected checkoutPaymentMethods: CheckoutPaymentMethod[] = [];
  protected primaryPayments: CheckoutPaymentMethod[] = [];
  /** Gift cards and the like. */
  protected secondaryPayments: CheckoutPaymentMethod[] = [];
  protected isRememberCreditCardsMode = false;
  protected isPickAndGo = false;
  protected isPaypalOpen = false;
  protected tavPlusSeeMore = false;
  /** The gift cards that were chosen before have gone. */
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
    chooseStored(details, user);
    const methods = offeredMethods(config, this.deliveryTypeId(), user);
    this.offerMethods(this.order() ? methodsForChange(methods) : methods);
    const { total } = this.cart;
    this.hasDropped = !total.calculating && dropExceedingGiftCards(details, costOf(total));
    if (this.order()) return;
    findCashbackClub(details, config, this.loyalty);
    void this.askPoints();
  }

  /**
   * What keeps the shopper from paying that way. It is known at once, unless a promo code is still to be added, or points
   * may be to pay a part. Fails when these couldn't be redeemed or taken back, of which the shopper has been told. Without
   * any answer they may go on: the next step shows what is to be paid as far as is known.
   */
  findProblem(): ValidationResult | undefined | Promise<ValidationResult | undefined> {
    const find = () => {
      this.problem = this.order() ? this.findUpdateProblem() : this.findOrderProblem();
      const promo = this.promo();
      return this.problem ?? (promo?.isLeft ? promo.addLeft() : undefined);
    };
    const details = this.paymentDetails();
    if (details.pointsBalance === 'asked' && this.areRedeemed) {
      return Promise.race([this.pointsAsked, wait(BALANCE_WITHIN)]).then(() => {
        if (details.pointsBalance === 'asked') this.missPoints();
        return find();
      });
    }
    const { underway } = this.redemption;
    return underway ? Promise.race([underway, wait(PATIENCE)]).then(find) : find();
  }

  /** Points are to pay a part. Another way to pay takes none. */
  private get areRedeemed(): boolean {
    const { isStandAlonePaymentMethod, userCashbackLoyalty } = this.paymentDetails();
    return !!userCashbackLoyalty?.redeemedPointsAmount && !isStandAlonePaymentMethod;
  }

  private findOrderProblem(): ValidationResult | undefined {
    const details = this.paymentDetails();
    const isLost = details.pointsBalance === 'failed' && this.areRedeemed;
    if (isLost && this.presentLoyaltyPointsComponent()) return { selector: 'points-payment button' };
    return findProblem(details, this.isRememberCreditCardsMode, this.cart);
  }

  /** Where an EBT card pays, the credit card may pay all of it, and has to be there in any case. */
  private findUpdateProblem(): ValidationResult | undefined {
    const { cart, isRememberCreditCardsMode, orders } = this;
    const details = this.paymentDetails();
    const { ebt, paymentMethod } = details;
    if (paymentMethod !== EBT) return findProblem(details, isRememberCreditCardsMode, cart);
    // The amounts of an order in edit aren't typed.
    const isTyped = !orders.orderInEdit && !!(ebt?.fsAmount || ebt?.cbAmount);
    const wrong = isTyped && findEbtProblem(ebt, recalculate(ebt, ebtEligibleOf(cart, orders, this.order())));
    return wrong || (isRememberCreditCardsMode ? findCardProblem(details) : undefined);
  }

  protected get creditCardDisplay(): CreditCardTexts | undefined {
    return this.texts[this.config.language.culture];
  }

  /** The chosen method as the retailer offers it. */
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

  /** The main method takes others beside it. */
  protected get withGiftCards(): boolean {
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
      // The one that has just consented.
      details.paypalAccount = undefined;
      chooseStored(details, await this.stored.readAgain());
    } finally {
      this.isPaypalOpen = false;
    }
  }

  /** Another try, where what was added on a payment page isn't among the stored cards and accounts yet. */
  protected readStored(): Promise<void> {
    return chooseAfter(this.users.getUserSettings(true, { hideError: true }), this.paymentDetails(), this.user);
  }

  private offerMethods(methods: CheckoutPaymentMethod[]): void {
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

    // What was chosen before may not be offered any more: the cart has changed, or the order comes another way.
    const previous = offered.find(({ name }) => name === details.paymentMethod);
    const method = previous ?? this.primaryPayments[0] ?? methods[0];
    details.paymentMethod = method?.name;
    details.isStandAlonePaymentMethod = method?.isStandAlone;
  }

  protected askPoints(): Promise<void> {
    const details = this.paymentDetails();
    const { userCashbackLoyalty: membership, activeCashbackLoyalty: club } = details;
    if (!membership || !club) return Promise.resolve();
    // What was known before stays until there is news, also from another try that was quicker.
    const areKnown = () => details.userCashbackLoyalty?.points !== undefined;
    if (!areKnown()) details.pointsBalance = 'asked';
    const options = { hideError: true, ownLoading: true };
    const answer = this.loyalty.getUserCashbackPoints(membership.id, club.pointsDecimalRound, options);
    return (this.pointsAsked = answer.then(
      points => {
        details.pointsBalance = undefined;
        takePoints(details, points);
      },
      () => {
        if (!areKnown()) this.missPoints();
      },
    ));
  }

  /** Without a proof of the points they can't pay. */
  private missPoints(): void {
    Object.assign(this.paymentDetails(), { pointsBalance: 'failed', isUsedCashbackPoints: false });
  }
}

/** The retailer's own words for paying by card. */
interface CreditCardTexts {
  pageTitle?: string;
  sectionTitle?: string;
  cardButton?: string;
}
