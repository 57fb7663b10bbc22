import type { RequestError } from '../api/types';
import type { MDesign } from './m-design';

/** Tells of an outage where no screen can, and answers whether the shopper wants another try. */
export const offerRetry = (design: MDesign, { status }: RequestError): Promise<boolean> =>
  design.confirm({ content: status ? 'Something went wrong' : 'No Internet connection', ok: 'Retry' });
