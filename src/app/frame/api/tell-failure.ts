import type { Events } from '../events';
import type { ApiOptions, RequestError } from './types';

/** Hands a failure that its request kept from the central alert to that after all, whatever the request wanted. */
export const tellFailure = (events: Events, failure: unknown, apiOptions: ApiOptions = {}): void =>
  events.emit('qvApi.error', { ...(failure as RequestError), apiOptions });
