import { PAYMENT_METHODS } from './methods';
import type { PaymentDetails } from './types';

const { PAYPAL } = PAYMENT_METHODS.NAMES;

/**
 * Whether the shopper has consented to a single PayPal payment. The consent is valid for only one attempt to order. If
 * that attempt fails, the payment is released.
 */
export const hasSingleConsent = ({ paymentMethod, paymentToken, paypalPayerId, paypalAccount }: PaymentDetails = {}) =>
  paymentMethod === PAYPAL && !!paymentToken && !!paypalPayerId && paypalAccount?.payerId === paypalPayerId;

/**
 * Removes the consent to a single PayPal payment. Call this when the order was sent, because the next one needs a new
 * consent.
 */
export const withoutSingleConsent = (details?: PaymentDetails): PaymentDetails | undefined =>
  hasSingleConsent(details)
    ? { ...details, paymentToken: undefined, paypalPayerId: undefined, paypalAccount: undefined }
    : details;

export const isPaypalAccountMissing = ({ paymentMethod, paypalAccount }: PaymentDetails = {}): boolean =>
  paymentMethod === PAYPAL && !paypalAccount;
