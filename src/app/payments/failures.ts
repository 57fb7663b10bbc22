import type { Failure, RequestError } from '../frame/api/types';

/** Why an EBT payment failed, with texts from the back end that are shown to the shopper. */
interface EbtError {
  xErrorCode: string | number;
  details: { title?: string; explanation?: string; instructions?: string };
}

/** A failed request to place or change an order. */
export type OrderFailure = Partial<Omit<RequestError, 'response'>> & {
  response?: (Failure & { orderId?: number; paymentError?: unknown } & Partial<EbtError>) | null;
};

/** Returns the id of the existing order if the request failed because the cart had already been ordered. */
export function existingOrderId({ statusCode, response }: OrderFailure): number | undefined {
  return statusCode === 409 && response?.error === 'Already checked out' ? response.orderId : undefined;
}

/** Whether the order exceeds the shopper's credit. A colleague may have ordered on the same credit meanwhile. */
export const isBeyondCredit = ({ response }: OrderFailure): boolean => response?.code === 'creditCustomerLimited';

/**
 * The alert for an order whose slot is gone. Callers have to show it themselves, because the next step depends on the
 * screen. The general alert for failed requests doesn't appear for this failure.
 */
export const SLOT_GONE = {
  title: 'Time slot unavailable',
  content: "We're sorry, this time slot is no longer available. Please select a different time",
};

export const isSlotGone = (failure: unknown): boolean =>
  (failure as OrderFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';
