import type { RequestError } from './types';

/** No answer came, or the back end couldn't give one: the same request may succeed later. */
export const isOutage = (error: unknown): boolean => {
  const { status } = (error ?? {}) as Partial<RequestError>;
  return status === 0 || Number(status) >= 500;
};
