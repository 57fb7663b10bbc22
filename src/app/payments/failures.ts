import type { UpdateFailure } from './already-placed';
import type { EbtError } from './ebt-error-dialog';

export type CheckoutFailure = Omit<UpdateFailure, 'response'> & {
  response?: (UpdateFailure['response'] & Partial<EbtError> & { paymentError?: unknown }) | null;
};

/** The shopper has been told, or has thought better of it: nothing more is to be said. */
export class Ended extends Error {}

export const isSlotGone = (failure: unknown): boolean =>
  (failure as CheckoutFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';
