import { translate } from '../filters/translate';
import type { Failure } from './types';

export const unknownError = (status: number) => `Unknown error (${status})`;

/** What the shopper reads of a failure that needs nothing of its own. */
export function failureText({ error, errorCode, informative }: Failure, status: number): string {
  const code = error || errorCode ? errorCode : 'ST282';
  if (typeof code !== 'string') return translate(error) || unknownError(status);
  return translate('api_error_message')
    .replace('{error_code}', () => code)
    .replace('{error_message}', () => (informative ? ` - ${translate(error)}` : ''));
}
