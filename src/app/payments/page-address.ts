import { PAYMENT_METHODS, type PaymentMethodId, traitsOf } from './methods';
import type { AddCardOptions, PayOptions } from './types';

/** What the payment pages need to know about the shop and the shopper. */
export interface PaymentsConfig {
  retailerId: number;
  branchId?: number;
  /** Missing for a guest, like `token`. */
  userId?: number;
  token?: string;
  cartId?: number;
  languageId: number;
  /** URL of the back end, with a "/" at its end. */
  domain: string;
  /** Whether the page of a credit card opens in a window instead of a frame. False for all other payment methods. */
  isInWindow: boolean;
  /**
   * Whether the page belongs to the card's provider. The back end then places or changes the order itself when the card
   * is charged.
   */
  isExternalFlow: boolean;
}

const { CREDIT_CARD, EBT, MAX_GIFT_CARD, FINITI } = PAYMENT_METHODS.IDS;

const ADDING_PAGES = {
  [CREDIT_CARD]: 'initcardinfo',
  [EBT]: '_init-ebt-card',
  [MAX_GIFT_CARD]: 'initmaxgiftcard',
  [FINITI]: 'initfinitione',
};

export type AddedMethodId = keyof typeof ADDING_PAGES;

/** Returns the URL of the page on which the shopper adds a card. It contains the login token, so never log it. */
export function addCardUrl(methodId: AddedMethodId, config: PaymentsConfig, options: AddCardOptions): string {
  return pageUrl(ADDING_PAGES[methodId], config, {
    cartId: options.cartId || config.cartId,
    orderId: options.orderId,
    branchId: config.branchId,
    languageId: config.languageId,
    addUserAddress: !!options.sendUserAddress,
    address: options.address,
    city: options.city,
    country: options.country,
    countryCode: options.countryCode,
  });
}

/**
 * Returns the URL of the page on which the shopper pays. It contains the login token and maybe a CVV, so never log it.
 */
export function paymentUrl(methodId: PaymentMethodId, config: PaymentsConfig, options: PayOptions): string {
  return pageUrl(traitsOf(methodId).page ?? 'initpayment', config, {
    cartId: options.cartId || config.cartId,
    orderId: options.orderId,
    creditCardId: options.creditCardId,
    cvv: options.cvv,
    languageId: config.languageId,
    addressText: options.address?.addressText,
    city: options.address?.city,
    zipCode: options.address?.zipCode,
    isPickup: options.isPickup && 1,
    deliveryDate: options.deliveryDate,
  });
}

/** Returns the URL of a payment page. Leaves out parameters that are empty or false. */
function pageUrl(
  name: string,
  { domain, retailerId, userId, token }: PaymentsConfig,
  query: Record<string, string | number | boolean | undefined>,
): string {
  const given = Object.entries({ token, ...query }).filter(([, value]) => value);
  const text = given.map(([key, value]) => `${key}=${encodeURIComponent(value!)}`).join('&');
  return `${domain || '/'}retailers/${retailerId}/users/${userId}/${name}?${text}`;
}
