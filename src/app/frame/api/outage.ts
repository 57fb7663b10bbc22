import type { RequestError } from './types';

/** Statuses with which the back end asks to try again later: a timeout, and too many requests. */
const PASSING = [408, 429];

/**
 * Whether the request got no usable response, or the back end failed or asks to try again later. The same request may
 * succeed later.
 */
export const isOutage = (error: unknown): boolean => {
  const { status, statusCode = status } = (error ?? {}) as Partial<RequestError>;
  return Number(statusCode) <= 0 || Number(statusCode) >= 500 || PASSING.includes(statusCode!);
};

/**
 * Returns the text that tells the shopper why data is missing. It depends on the request's status or, without one, on
 * whether the device is online.
 */
export const outageText = (status?: number): string =>
  (status ?? navigator.onLine) ? 'Something went wrong' : 'No Internet connection';

/** Whether the requested object doesn't exist. The link may be old, or another device may have deleted the object. */
export const isNotFound = (error: unknown): boolean => (error as Partial<RequestError>).statusCode === 404;
