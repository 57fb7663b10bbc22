import type { Failure, RequestError } from '../frame/api/types';

/** Why a cart didn't become an order. */
export type UpdateFailure = Partial<Omit<RequestError, 'response'>> & {
  response?: (Failure & { orderId?: number }) | null;
};

/** The order that a cart has become before, when that is why the request failed. */
export function alreadyPlaced({ statusCode, response }: UpdateFailure): number | undefined {
  return statusCode === 409 && response?.error === 'Already checked out' ? response.orderId : undefined;
}
