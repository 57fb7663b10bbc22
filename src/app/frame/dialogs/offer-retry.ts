import { isOutage, whatFailed } from '../api/outage';
import type { RequestError } from '../api/types';
import type { MDesign } from './m-design';

/** Tells of an outage where no screen can, and answers whether the shopper wants another try. */
export const offerRetry = (design: MDesign, { status }: RequestError): Promise<boolean> =>
  design.confirm({ content: whatFailed(status), ok: 'Retry' });

/** Gets what a link asks for, after an outage as often as the shopper tries, while it `isWanted`. */
export const withRetries = <T>(design: MDesign, isWanted: () => boolean, get: () => Promise<T>): Promise<T> =>
  get().catch(async (failure: RequestError) => {
    if (!isOutage(failure) || !isWanted() || !(await offerRetry(design, failure))) throw failure;
    return withRetries(design, isWanted, get);
  });
