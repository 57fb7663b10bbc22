import type { Failure, RequestError } from '../frame/api/types';

/** What the back end says of a failed EBT payment, in its own words. */
interface EbtError {
  xErrorCode: string | number;
  details: { title?: string; explanation?: string; instructions?: string };
}

/** Why a cart didn't become an order, or the change of one. */
export type OrderFailure = Partial<Omit<RequestError, 'response'>> & {
  response?: (Failure & { orderId?: number; paymentError?: unknown } & Partial<EbtError>) | null;
};

/** The order that a cart has become before, when that is why the request failed. */
export function alreadyPlaced({ statusCode, response }: OrderFailure): number | undefined {
  return statusCode === 409 && response?.error === 'Already checked out' ? response.orderId : undefined;
}

/** A colleague has ordered on the same credit meanwhile. */
export const isBeyondCredit = ({ response }: OrderFailure): boolean => response?.code === 'creditCustomerLimited';

/** Nobody else tells of that: what there is to do about it depends on the screen. */
export const SLOT_GONE = {
  title: 'Time slot unavailable',
  content: "We're sorry, this time slot is no longer available. Please select a different time",
};

export const isSlotGone = (failure: unknown): boolean =>
  (failure as OrderFailure | undefined)?.response?.code === 'deliveryTimeNotAvailable';
