import type { CreditCard, EbtCard, PaypalAccount, UserLoyaltyClub } from '../account/types';
import type { DeliveryType } from '../areas/enums';
import type { Names } from '../frame/filters/name';
import type { LoyaltyClientConfig, LoyaltyClubConfig } from '../loyalty/types';
import type { PaymentMethodId, PaymentMethodName, PaymentType } from './methods';

declare module '../frame/config/types' {
  interface RetailerSettings {
    /** The payment methods for all delivery types. */
    checkoutPaymentMethods?: CheckoutPaymentMethod[];
  }
}

/** A payment method that the retailer offers for a delivery type. */
export interface CheckoutPaymentMethod {
  name: PaymentMethodName;
  paymentMethodId?: PaymentMethodId;
  branchDeliveryTypeId: DeliveryType;
  /**
   * Whether the back end offers this as a main method. The others, such as gift cards, pay only a part of the order.
   * Missing for the method that the app itself creates for organisations, although it pays the whole order.
   */
  isPrimary?: boolean;
  /** Whether the method can't be combined with gift cards or points. */
  isStandAlone?: boolean;
  /** Whether the shopper has to enter the CVV of a gift card. Set by the app, not by the back end. */
  isCvvRequired?: boolean;
}

/** The amounts that the shopper has entered for an EBT card: food stamps (`fs`) and cash benefits (`cb`). */
export interface EbtEntered {
  fsAmount?: number | null;
  cbAmount?: number | null;
}

export interface EbtPart {
  /**
   * The amount for products. It doesn't include the deposit, which is paid for weighed products because their weight
   * may still change.
   */
  amount: number;
  amountWithTax: number;
  deposit: number;
  depositWithTax: number;
  /** How much of the entered amount exceeds what the card may pay of the order. */
  exceeding: number;
  taxSaved: number;
}

/** What the amounts entered for an EBT card pay: food stamps, cash benefits, and both together. */
export type EbtCalculatedAmounts = Record<'fs' | 'cb' | 'total', EbtPart>;

/** A gift card that pays a part of the order. */
export interface GiftCardRedemption {
  methodId: PaymentMethodId;
  amount: number;
  cardNumber?: string;
  token?: string;
  lastFourDigits?: string;
  cvv?: string;
  queryTransId?: string;
  paymentsNumber?: number;
}

/** The redeemed gift cards, by the id of their payment method. */
export type GiftCards = Record<string, GiftCardRedemption>;

/** The balance of a gift card or voucher, and the token with which it pays. */
export interface GiftCardBalance {
  balance?: number;
  token?: string;
  lastFourDigits?: string;
}

/** The balance of a voucher. If it couldn't be loaded, the error and the number that the shopper has typed. */
export interface VoucherAnswer extends GiftCardBalance {
  error?: unknown;
  typed?: string;
}

/** The balance of an EBT card: food stamps (`fs`) and cash benefits (`cb`). */
export interface EbtBalance {
  fsBalance?: number;
  cbBalance?: number;
}

export interface InvitePromotion {
  /** The promotion's names. */
  description?: Names;
  promoCode?: string;
  promotionId?: number;
  inviteId?: number | string;
}

/** The shopper's membership in a loyalty club whose points can pay for orders. */
interface CashbackMembership extends UserLoyaltyClub {
  points?: number;
  /** Token that came with the balance of points. It is sent with requests to redeem points or to pay with them. */
  pointsToken?: string;
}

/** How the shopper wants to pay. Never log or store this object, because it contains card data. */
export interface PaymentDetails {
  paymentMethod?: PaymentMethodName;
  isStandAlonePaymentMethod?: boolean;
  /** Number of instalments. */
  paymentsNumber?: number;
  creditCard?: CreditCard;
  /** The CVV as typed, so it may be incomplete. */
  cvv?: string;
  isCvvShownForCheckout?: boolean;
  ebtCard?: EbtCard;
  ebt?: EbtEntered;
  /** The number of an account that the shopper has with the retailer. */
  storeCredit?: string;
  paypalAccount?: PaypalAccount;
  paypalPayerId?: string;
  /** The order confirmation number that shoppers enter if they pay through their organisation. */
  orderNumber?: string;
  /** Token that a payment page has returned. */
  paymentToken?: string;
  authNum?: string;

  giftCards?: GiftCards;
  /** A voucher, its payment method, and the amount that it pays of this order. */
  tavPlusCard?: GiftCardBalance & { amount?: number; method?: PaymentMethodName };
  /** The promo code that is in the field. Empty when it has been added. */
  promoCode?: string;
  /** The promo code that the back end has refused, and the reason. */
  refusedPromo?: { code: string; text: string };
  /** A promo code that couldn't be checked because of an outage. The shopper has been told so. */
  unknownPromo?: string;
  invitePromotion?: InvitePromotion;

  isLoyaltyPackageEnabled?: boolean;
  userCashbackLoyalty?: CashbackMembership;
  activeCashbackLoyalty?: LoyaltyClubConfig & { name?: string; pointsDecimalRound?: number };
  /** Whether the shopper pays a part with points. Has no effect if the payment method can't be combined with points. */
  isUsedCashbackPoints?: boolean;
  /** Set while the balance of points isn't known: "asked" while it is loading, "failed" if it couldn't be loaded. */
  pointsBalance?: 'asked' | 'failed';
  /** The amount that all of the shopper's points are worth. 0 if they have too few to redeem them. */
  userPointsToCashback?: number;
  /** The shopper's points as a percentage of the minimum for redeeming them. 0 if they have enough. */
  percentsPointsOutOfMin?: number;
  isRedeemedNow?: boolean;
  showAnimation?: boolean;
}

/** One payment of an order, as it is sent to the back end. */
export interface OrderPayment {
  methodId: PaymentMethodId;
  typeId?: PaymentType;
  amount?: number;
  preAuthAmount?: number;
  paymentsNumber?: number;
  /** Whether this is the main payment of a new order, which pays what the others leave. It is the last one. */
  isMain?: boolean;
  token?: string;
  creditCardId?: number;
  cvv?: string;
  /** Whether the stored card belongs to the loyalty club. */
  isLoyalty?: boolean;
  billingAgreement?: string | null;
  authNum?: string;
  skip3DS?: boolean;
  isPaymentCompleted?: boolean;
  lastFourDigits?: string;
  queryTransId?: string;
  userLoyaltyClubId?: number;
  /** Whether the change of a placed order charges this amount or refunds it. */
  chargeType?: 'charge' | 'refund';
}

/** The finish message of a payment page, with its result. */
export interface PaymentFinish {
  name?: string;
  paymentToken?: string;
  authNum?: string;
  isPaymentCompleted?: boolean;
  /** The authorised amount. */
  amount?: number;
  paymentsNumber?: number;
  preAuthWithStaticAmount?: boolean;
  preAuthStaticAmount?: number;
  /**
   * Whether the page has skipped the confirmation of the payment (3-D Secure). The order is then sent without a token.
   */
  skip3DS?: boolean;
  /** The order, if the back end has already placed or changed it. */
  actionResponse?: { id: number; isCreditCardLoyalty?: boolean | null };
  payerId?: string;
  paymentData?: GiftCardBalance & { cardNumber?: string; queryTransId?: string };
  /** Why a payment failed. */
  error?: string | { error?: string };
  /** Why a card wasn't added. */
  err?: { error?: string };
}

/** Options for the page on which the shopper adds a card, and for the dialog around it. */
export interface AddCardOptions {
  cartId?: number;
  orderId?: number;
  /** Whether the address below may be used as the billing address. */
  sendUserAddress?: boolean;
  address?: string;
  city?: string;
  country?: string;
  countryCode?: string;
  /**
   * Whether the new card belongs to a loyalty club: to `club`, or else to the retailer's main club. The dialog around
   * the page then shows the club's texts.
   */
  isLoyalty?: boolean;
  club?: LoyaltyClientConfig;
}

export interface PayOptions {
  cartId?: number;
  orderId?: number;
  creditCardId?: number;
  cvv?: string;
  address?: { addressText?: string; city?: string; zipCode?: string };
  isPickup?: boolean;
  deliveryDate?: string;
  /**
   * What the back end does by itself as soon as the card is charged, such as placing the order. Used only if the
   * payment page belongs to the card's provider.
   */
  action?: 'checkout' | 'checkoutUpdate' | 'finishUserConfirm';
  /** The data for this action, which the app would otherwise send in a request of its own. */
  actionData?: object;
  isHideCancelIconBtn?: boolean;
}

declare module '../frame/events' {
  interface AppEvents {
    /** Messages from the page in the payment frame. Both mean that the page has loaded. */
    'init_cart_iframe_redirect.loaded': unknown;
    'init_cart_iframe_redirect.finished': unknown;
  }
}
