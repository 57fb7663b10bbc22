import type { Events } from '../events';
import type { ApiOptions, RequestError } from './types';

/**
 * Shows the usual alert for a failed request, even if the request was sent with options that suppress it, such as
 * `hideError`. `apiOptions` replace these options.
 */
export const alertFailure = (events: Events, failure: unknown, apiOptions: ApiOptions = {}): void =>
  events.emit('qvApi.error', { ...(failure as RequestError), apiOptions });
