import type { CreditCard, EbtCard, PaypalAccount, UserLoyaltyClub } from '../account/types';
import type { DeliveryType } from '../areas/enums';
import type { Names } from '../frame/filters/name';
import type { LoyaltyClientConfig, LoyaltyClubConfig } from '../loyalty/types';
import type { PaymentMethodId, PaymentMethodName, PaymentType } from './methods';

declare module '../frame/config/types' {
  interface RetailerSettings {
    /** The ways to pay, by the order's delivery type. */
    checkoutPaymentMethods?: CheckoutPaymentMethod[];
  }
}

/** A way to pay that the retailer offers. */
export interface CheckoutPaymentMethod {
  name: PaymentMethodName;
  paymentMethodId?: PaymentMethodId;
  branchDeliveryTypeId: DeliveryType;
  /** Chosen on a tab of its own; the others pay a part of the order beside it. */
  isPrimary?: boolean;
  /** Pays everything or nothing: no gift cards or points beside it. */
  isStandAlone?: boolean;
  /** Set by the chooser for gift cards that need their CVV. */
  isCvvRequired?: boolean;
}

/** What the shopper wants to take from an EBT card: from food stamps, and from cash benefits. */
export interface EbtEntered {
  fsAmount?: number | null;
  cbAmount?: number | null;
}

export interface EbtPart {
  /** Goods, without the deposit for weighed products. */
  amount: number;
  amountWithTax: number;
  deposit: number;
  depositWithTax: number;
  /** What the cart doesn't allow. */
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

/** By method id. */
export type GiftCards = Record<string, GiftCardRedemption>;

/** What is on a gift card or voucher. */
export interface GiftCardBalance {
  balance?: number;
  token?: string;
  lastFourDigits?: string;
}

/** Of a voucher that was asked about: what is on it, or why that isn't known and what the shopper typed. */
export interface VoucherAnswer extends GiftCardBalance {
  error?: unknown;
  typed?: string;
}

/** What is on an EBT card: food stamps and cash benefits. */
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

/** The shopper's membership in a club whose points are money. */
interface CashbackMembership extends UserLoyaltyClub {
  points?: number;
  /** Proves the points to the back end. */
  pointsToken?: string;
}

/**
 * How the shopper wants to pay, kept in memory only: it holds card data, so nothing of it may be stored on the device,
 * logged or recorded.
 */
export interface PaymentDetails {
  paymentMethod?: PaymentMethodName;
  isStandAlonePaymentMethod?: boolean;
  /** Instalments. */
  paymentsNumber?: number;
  creditCard?: CreditCard;
  /** As typed: the step is left only with a whole one. */
  cvv?: string;
  isCvvShownForCheckout?: boolean;
  ebtCard?: EbtCard;
  ebt?: EbtEntered;
  /** The number of an account that the shopper has with the retailer. */
  storeCredit?: string;
  paypalAccount?: PaypalAccount;
  paypalPayerId?: string;
  /** An organisation's order confirmation number. */
  orderNumber?: string;
  /** What a payment page answered. */
  paymentToken?: string;
  authNum?: string;

  giftCards?: GiftCards;
  /** A voucher and what it pays of this order. */
  tavPlusCard?: GiftCardBalance & { amount?: number };
  /** As typed, until it is added. */
  promoCode?: string;
  /** The one that isn't taken, and why. */
  refusedPromo?: { code: string; text: string };
  /** One that nobody could look up, as the shopper has read. */
  unknownPromo?: string;
  invitePromotion?: InvitePromotion;

  isLoyaltyPackageEnabled?: boolean;
  userCashbackLoyalty?: CashbackMembership;
  activeCashbackLoyalty?: LoyaltyClubConfig & { name?: string; pointsDecimalRound?: number };
  /** The points pay a part of this order. */
  isUsedCashbackPoints?: boolean;
  /** How many points there are isn't known yet, or can't be had. */
  pointsBalance?: 'asked' | 'failed';
  /** What all of the shopper's points are worth. */
  userPointsToCashback?: number;
  /** The points as a percentage of the least that can be redeemed. */
  percentsPointsOutOfMin?: number;
  isRedeemedNow?: boolean;
  showAnimation?: boolean;
}

/** One payment of an order, as the back end takes it. */
export interface OrderPayment {
  methodId: PaymentMethodId;
  typeId?: PaymentType;
  amount?: number;
  preAuthAmount?: number;
  paymentsNumber?: number;
  /** One payment of an order is, the last one. */
  isMain?: boolean;
  token?: string;
  creditCardId?: number;
  cvv?: string;
  /** The stored card is the loyalty club's. */
  isLoyalty?: boolean;
  billingAgreement?: string | null;
  authNum?: string;
  skip3DS?: boolean;
  isPaymentCompleted?: boolean;
  lastFourDigits?: string;
  queryTransId?: string;
  userLoyaltyClubId?: number;
  /** What of a placed order's payment changes with it. */
  chargeType?: 'charge' | 'refund';
}

/** What a payment page says when it is done. */
export interface PaymentFinish {
  name?: string;
  paymentToken?: string;
  authNum?: string;
  isPaymentCompleted?: boolean;
  /** What was authorised. */
  amount?: number;
  paymentsNumber?: number;
  preAuthWithStaticAmount?: boolean;
  preAuthStaticAmount?: number;
  /** The payment goes on without a token. */
  skip3DS?: boolean;
  /** The back end has placed or updated the order already. */
  actionResponse?: { id: number; isCreditCardLoyalty?: boolean | null };
  payerId?: string;
  paymentData?: GiftCardBalance & { cardNumber?: string; queryTransId?: string };
  /** Why a payment failed. */
  error?: string | { error?: string };
  /** Why a card wasn't added. */
  err?: { error?: string };
}

/** What the page for a new card may know. The payment frame takes the rest. */
export interface AddCardOptions {
  cartId?: number;
  orderId?: number;
  /** The address below may be used for bills. */
  sendUserAddress?: boolean;
  address?: string;
  city?: string;
  country?: string;
  countryCode?: string;
  /** It is a loyalty club's card, the main one's unless another is named. */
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
  /** What the back end does itself once the card is charged, where the card's provider works that way. */
  action?: 'checkout' | 'checkoutUpdate' | 'finishUserConfirm';
  /** The request that it would get for that. */
  actionData?: object;
  isHideCancelIconBtn?: boolean;
}

declare module '../frame/events' {
  interface AppEvents {
    /** The card page that the back end leads to has opened, or has been left again. */
    'init_cart_iframe_redirect.loaded': unknown;
    'init_cart_iframe_redirect.finished': unknown;
  }
}
