import { Component, OnInit, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import type { PaypalAccount, UserSettings } from '../../../account/types';
import type { DeliveryType } from '../../../areas/enums';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { FILTERS } from '../../../frame/filters/filters';
import { creditCardName } from '../../../frame/filters/words';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { tryParseJson } from '../../../frame/json';
import type { Culture } from '../../../translations/languages';
import { User } from '../../../account/user';
import { CHECKOUT_METHODS } from '../../enums';
import { PaymentMethodDescription } from '../../payment-method-description';
import type { AddressDetails } from '../../types';
import { chargeableAccounts, chooseStored } from '../default-choice';
import { PAYMENT_METHODS, PaymentMethodName } from '../methods';
import { isRememberCardsMode, offeredMethods } from '../offered-methods';
import { PaymentCards } from '../payment-cards/payment-cards';
import { PaymentsService } from '../payments-service';
import type { CheckoutPaymentMethod, PaymentDetails } from '../types';

const { CREDIT_CARD, CALL_CUSTOMER, STORE_CREDIT, EBT, TAV_PLUS, TAV_PLUS_LIGHT, PAYPAL, BIT } = PAYMENT_METHODS.NAMES;

const ICONS: Partial<Record<PaymentMethodName, string>> = {
  [CREDIT_CARD]: 'qv-icons-credit-card-payment',
  [CALL_CUSTOMER]: 'qv-icons-call-customer',
  [STORE_CREDIT]: 'qv-icons-store-credit',
  [EBT]: 'qv-icons-ebt',
  [TAV_PLUS]: 'qv-icons-tav-plus',
  [TAV_PLUS_LIGHT]: 'qv-icons-tav-plus',
  [PAYPAL]: 'qv-icons-wallet',
  [BIT]: 'qv-icons-wallet',
};

/**
 * Lets the shopper choose how to pay an order, of the checkout or one that is being changed. All that is chosen goes
 * into `paymentDetails`, which the host keeps: a new chooser goes on from there.
 */
@Component({
  selector: 'payment',
  imports: [FILTERS, FormsModule, PaymentCards, PaymentMethodDescription, QvIcon],
  templateUrl: './payment.html',
  styleUrl: './payment.scss',
})
export class Payment implements OnInit {
  private readonly config = inject(Config);
  private readonly design = inject(MDesign);
  private readonly payments = inject(PaymentsService);
  private readonly users = inject(User);

  readonly user = input.required<UserSettings>();
  /** How the order comes: each way may have its own methods. */
  readonly deliveryTypeId = input.required<DeliveryType>();
  readonly paymentDetails = input.required<PaymentDetails>();
  readonly addressDetails = input<AddressDetails>();
  /** The shopper wants to go on: what is missing is told beside its field. */
  readonly showErrors = input(false);

  protected readonly names = PAYMENT_METHODS.NAMES;
  protected readonly icons = ICONS;
  protected readonly creditCardDisplay = tryParseJson<Partial<Record<Culture, CreditCardTexts>>>(
    this.config.retailer!.settings.creditCardDisplay,
    {},
  )[this.config.language.culture];
  protected checkoutPaymentMethods: CheckoutPaymentMethod[] = [];
  protected primaryPayments: CheckoutPaymentMethod[] = [];
  protected isRememberCreditCardsMode = false;
  protected isPickAndGo = false;
  protected isPaypalOpen = false;

  ngOnInit(): void {
    const details = this.paymentDetails();
    const user = this.user();
    const way = CHECKOUT_METHODS.BY_DELIVERY_TYPE[this.deliveryTypeId()];
    this.isPickAndGo = way === CHECKOUT_METHODS.VALUES.PICK_AND_GO;
    this.isRememberCreditCardsMode = isRememberCardsMode(this.config, way);
    details.isCvvShownForCheckout = (this.config.retailer!.settings.isCvvShownForCheckout ?? 'true') === 'true';
    details.storeCredit ??= user.storeCreditAccountNumber;
    details.paymentsNumber ??= 1;
    chooseStored(details, user);

    this.checkoutPaymentMethods = offeredMethods(this.config, this.deliveryTypeId(), user);
    this.primaryPayments = this.checkoutPaymentMethods.filter(({ isPrimary }) => isPrimary);
    const method = this.paymentMethodModel ?? this.primaryPayments[0] ?? this.checkoutPaymentMethods[0];
    details.paymentMethod = method?.name;
    details.isStandAlonePaymentMethod = method?.isStandAlone;
  }

  /** The chosen method as the retailer offers it. */
  protected get paymentMethodModel(): CheckoutPaymentMethod | undefined {
    const { paymentMethod } = this.paymentDetails();
    return this.checkoutPaymentMethods.find(({ name }) => name === paymentMethod);
  }

  /** A stored card pays, or what the chosen method leaves over. */
  protected get isCardNeeded(): boolean {
    const cards: (PaymentMethodName | undefined)[] = [CREDIT_CARD, EBT, TAV_PLUS, TAV_PLUS_LIGHT];
    return this.isRememberCreditCardsMode && cards.includes(this.paymentDetails().paymentMethod);
  }

  protected get cardsHeading(): string {
    const isBackup = this.paymentDetails().paymentMethod === EBT;
    if (isBackup) return `${creditCardName(translate('Credit Card'))} (${translate('step')} 2/2)`;
    return creditCardName(translate(this.creditCardDisplay?.sectionTitle || 'Your credit cards'));
  }

  protected get paypalAccounts(): PaypalAccount[] {
    return chargeableAccounts(this.user().paypalAccounts, this.paymentDetails().paypalPayerId);
  }

  protected paymentMethodChanged({ name, isStandAlone }: CheckoutPaymentMethod): void {
    const details = this.paymentDetails();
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
      chooseStored(details, await this.users.getUserSettings(true));
    } finally {
      this.isPaypalOpen = false;
    }
  }
}

/** The retailer's own words for paying by card. */
interface CreditCardTexts {
  pageTitle?: string;
  sectionTitle?: string;
  cardButton?: string;
}
