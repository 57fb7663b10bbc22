import { PAYMENT_METHODS, type PaymentMethodId, traitsOf } from './methods';
import type { AddCardOptions, PayOptions } from './types';

/** What the payment pages have to know of the shop and the shopper. */
export interface PaymentsConfig {
  retailerId: number;
  branchId?: number;
  /** Absent for a guest, as is `token`. */
  userId?: number;
  token?: string;
  cartId?: number;
  languageId: number;
  /** Of the back end, with a "/" at its end. */
  domain: string;
  /** Only credit cards may have a window of their own. */
  isInWindow: boolean;
  /** The card's provider runs a page of its own, after which the back end places the order itself. */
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

/** Holds the login token: never log it. */
export function addingPage(methodId: AddedMethodId, config: PaymentsConfig, options: AddCardOptions): string {
  return page(ADDING_PAGES[methodId], config, {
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

/** Holds the login token and maybe a CVV: never log it. */
export function payingPage(methodId: PaymentMethodId, config: PaymentsConfig, options: PayOptions): string {
  return page(traitsOf(methodId).page ?? 'initpayment', config, {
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

/** The back end reads only what is there. */
function page(
  name: string,
  { domain, retailerId, userId, token }: PaymentsConfig,
  query: Record<string, string | number | boolean | undefined>,
): string {
  const given = Object.entries({ token, ...query }).filter(([, value]) => value);
  const text = given.map(([key, value]) => `${key}=${encodeURIComponent(value!)}`).join('&');
  return `${domain || '/'}retailers/${retailerId}/users/${userId}/${name}?${text}`;
}
