import type { Events } from '../events';
import type { ApiOptions, RequestError } from './types';

/**
 * Shows the central alert for a failed request whose options have suppressed it. `apiOptions` replace those options.
 */
export const alertFailure = (events: Events, failure: unknown, apiOptions: ApiOptions = {}): void =>
  events.emit('qvApi.error', { ...(failure as RequestError), apiOptions });
