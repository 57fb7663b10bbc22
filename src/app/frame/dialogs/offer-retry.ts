import { isOutage, whatFailed } from '../api/outage';
import type { RequestError } from '../api/types';
import type { MDesign } from './m-design';

/** Shows a dialog about an outage, if no screen can show it. Returns whether the shopper wants to try again. */
export const offerRetry = (design: MDesign, { status }: RequestError): Promise<boolean> =>
  design.confirm({ content: whatFailed(status), ok: 'Retry' });

/**
 * Returns the result of `get`. After an outage, asks the shopper whether to call it again, as long as `isWanted`
 * returns true.
 */
export const withRetries = <T>(design: MDesign, isWanted: () => boolean, get: () => Promise<T>): Promise<T> =>
  get().catch(async (failure: RequestError) => {
    if (!isOutage(failure) || !isWanted() || !(await offerRetry(design, failure))) throw failure;
    return withRetries(design, isWanted, get);
  });
