import { isOutage, outageText } from '../api/outage';
import type { RequestError } from '../api/types';
import type { MDesign } from './m-design';

/**
 * Tells the shopper about an outage in a dialog, for requests whose failure no screen shows. Returns whether the
 * shopper wants to try again.
 */
export const offerRetry = (design: MDesign, { status }: RequestError): Promise<boolean> =>
  design.confirm({ content: outageText(status), ok: 'Retry' });

/**
 * Returns the result of `get`. After an outage, asks the shopper whether to call it again, as long as `isWanted`
 * returns true.
 */
export const getOrOfferRetry = <T>(design: MDesign, isWanted: () => boolean, get: () => Promise<T>): Promise<T> =>
  get().catch(async (failure: RequestError) => {
    if (!isOutage(failure) || !isWanted() || !(await offerRetry(design, failure))) throw failure;
    return getOrOfferRetry(design, isWanted, get);
  });
