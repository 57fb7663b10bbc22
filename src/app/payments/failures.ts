import type { UpdateFailure } from './already-placed';
import type { EbtError } from './ebt-error-dialog';

export type CheckoutFailure = Omit<UpdateFailure, 'response'> & {
  response?: (UpdateFailure['response'] & Partial<EbtError> & { paymentError?: unknown }) | null;
};

export const isSlotGone = (failure: unknown): boolean =>
  (failure as CheckoutFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';
