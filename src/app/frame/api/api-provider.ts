import { Injectable, InjectionToken } from '@angular/core';
import type { HttpOptions } from './http';
import type { ApiOptions, RequestError } from './types';

/**
 * Completes a request for the back end, for example with its host and the login, by changing `httpOptions`. The request
 * is sent after the promise has resolved. If it must not be sent, the promise rejects with the response that the back
 * end would have given.
 */
export const SET_PARAMETERS = new InjectionToken<(httpOptions: HttpOptions, apiOptions: ApiOptions) => Promise<void>>(
  'setParameters of Api',
  { factory: () => () => Promise.resolve() },
);

export interface RetryRule {
  status: number | number[];
  /** How often a request is retried at most. By default, there is no limit. */
  limit?: number;
  /**
   * Called after a failure with one of these statuses. Has to call `retry`: with true to send the request again, or
   * with false to let it fail.
   */
  callback: (failure: RequestError, retry: (again: boolean) => void) => void;
}

/** Settings of `Api`. */
@Injectable({ providedIn: 'root' })
export class ApiProvider {
  /**
   * Whether `Api` sends methods other than GET and POST as a POST with the header "X-HTTP-Method-Override". The shop
   * leaves this off, because its `SET_PARAMETERS` converts these methods for every request.
   */
  httpMethodOverride = false;
  maxConcurrentRequests = 8;
  readonly retryRules = new Map<string, RetryRule>();

  /**
   * Adds a rule for retrying failed requests. The shop adds none: code that needs retries repeats its requests itself,
   * because only that code knows when this is safe.
   */
  addRetry(name: string, rule: RetryRule): void {
    this.retryRules.set(name, rule);
  }
}
