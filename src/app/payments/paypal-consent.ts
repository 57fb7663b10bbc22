import { PAYMENT_METHODS } from './methods';
import type { PaymentDetails } from './types';

const { PAYPAL } = PAYMENT_METHODS.NAMES;

/**
 * The shopper has consented to one payment alone. That goes with the order that it was given for, whatever becomes of it:
 * what no order stands on is released.
 */
export const isConsentGiven = ({ paymentMethod, paymentToken, paypalPayerId, paypalAccount }: PaymentDetails = {}) =>
  paymentMethod === PAYPAL && !!paymentToken && !!paypalPayerId && paypalAccount?.payerId === paypalPayerId;

/** The order has been sent: who wants to pay that way again gives another. */
export const withoutConsent = (details?: PaymentDetails): PaymentDetails | undefined =>
  isConsentGiven(details)
    ? { ...details, paymentToken: undefined, paypalPayerId: undefined, paypalAccount: undefined }
    : details;

export const isConsentMissing = ({ paymentMethod, paypalAccount }: PaymentDetails = {}): boolean =>
  paymentMethod === PAYPAL && !paypalAccount;
