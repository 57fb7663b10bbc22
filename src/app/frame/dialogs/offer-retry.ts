import { whatFailed } from '../api/outage';
import type { RequestError } from '../api/types';
import type { MDesign } from './m-design';

/** Tells of an outage where no screen can, and answers whether the shopper wants another try. */
export const offerRetry = (design: MDesign, { status }: RequestError): Promise<boolean> =>
  design.confirm({ content: whatFailed(status), ok: 'Retry' });
