import type { RequestError } from './types';

/** Refusals that mean "later": too slow, too many. */
const PASSING = [408, 429];

/** No answer came, or the back end couldn't give one: the same request may succeed later. */
export const isOutage = (error: unknown): boolean => {
  const { status, statusCode = status } = (error ?? {}) as Partial<RequestError>;
  return Number(statusCode) <= 0 || Number(statusCode) >= 500 || PASSING.includes(statusCode!);
};

/** The text that says why nothing came: by the request's status, or else as far as the device knows. */
export const whatFailed = (status?: number): string =>
  (status ?? navigator.onLine) ? 'Something went wrong' : 'No Internet connection';

/** What was asked for isn't there, or not any more: a link was old, or another device has deleted it. */
export const isGone = (error: unknown): boolean => (error as Partial<RequestError>).statusCode === 404;
