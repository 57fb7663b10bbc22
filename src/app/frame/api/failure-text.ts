import { translate } from '../filters/translate';
import type { Failure, RequestError } from './types';

export const unknownErrorText = (status: number) => `Unknown error (${status})`;

/** Returns the text that tells the shopper about a failure. Takes the body of the response and its status. */
export function failureText({ error, errorCode, informative }: Failure, status: number): string {
  const code = error || errorCode ? errorCode : 'ST282';
  if (typeof code !== 'string') return translate(error) || unknownErrorText(status);
  return translate('api_error_message')
    .replace('{error_code}', () => code)
    .replace('{error_message}', () => (informative ? ` - ${translate(error)}` : ''));
}

/** Returns the text that tells the shopper about a failed request, also if it got no response. */
export function requestErrorText({ data, status }: Pick<RequestError, 'data' | 'status'>): string {
  return status
    ? failureText(data && typeof data === 'object' ? data : {}, status)
    : translate('No Internet connection');
}
