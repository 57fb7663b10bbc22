import type { Failure, RequestError } from '../../frame/api/types';
import type { EbtError } from '../payments/ebt-error-dialog';

export type CheckoutFailure = Partial<Omit<RequestError, 'response'>> & {
  response?: (Failure & Partial<EbtError> & { paymentError?: unknown; orderId?: number }) | null;
};

/** The shopper has been told, or has thought better of it: nothing more is to be said. */
export class Ended extends Error {}

/** The order that a cart has become before, when that is why the request failed. */
export function alreadyPlaced({ statusCode, response }: CheckoutFailure): number | undefined {
  return statusCode === 409 && response?.error === 'Already checked out' ? response.orderId : undefined;
}

export const isSlotGone = (failure: unknown): boolean =>
  (failure as CheckoutFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';
