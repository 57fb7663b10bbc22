import { translate } from '../filters/translate';
import type { Failure, RequestError } from './types';

export const unknownError = (status: number) => `Unknown error (${status})`;

/** What the shopper reads of a failure that needs nothing of its own. */
export function failureText({ error, errorCode, informative }: Failure, status: number): string {
  const code = error || errorCode ? errorCode : 'ST282';
  if (typeof code !== 'string') return translate(error) || unknownError(status);
  return translate('api_error_message')
    .replace('{error_code}', () => code)
    .replace('{error_message}', () => (informative ? ` - ${translate(error)}` : ''));
}

/** The same of a whole failure, which may be that no answer came. */
export function textOfFailure({ data, status }: Pick<RequestError, 'data' | 'status'>): string {
  return status
    ? failureText(data && typeof data === 'object' ? data : {}, status)
    : translate('No Internet connection');
}
