import { PAYMENT_METHODS } from './methods';
import type { PaymentDetails } from './types';

const { PAYPAL } = PAYMENT_METHODS.NAMES;

/**
 * Whether the shopper has consented to a single payment from the chosen PayPal account. Only one order can use this
 * consent: if that order fails, the app cancels the payment.
 */
export const hasSingleConsent = ({ paymentMethod, paymentToken, paypalPayerId, paypalAccount }: PaymentDetails = {}) =>
  paymentMethod === PAYPAL && !!paymentToken && !!paypalPayerId && paypalAccount?.payerId === paypalPayerId;

/**
 * Returns the payment details without the consent to a single PayPal payment. Call this after an order was sent,
 * because the next one needs a new consent.
 */
export const withoutSingleConsent = (details?: PaymentDetails): PaymentDetails | undefined =>
  hasSingleConsent(details)
    ? { ...details, paymentToken: undefined, paypalPayerId: undefined, paypalAccount: undefined }
    : details;

export const isPaypalAccountMissing = ({ paymentMethod, paypalAccount }: PaymentDetails = {}): boolean =>
  paymentMethod === PAYPAL && !paypalAccount;
