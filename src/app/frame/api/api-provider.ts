import { Injectable, InjectionToken } from '@angular/core';
import type { HttpOptions } from './http';
import type { ApiOptions, RequestError } from './types';

/**
 * Makes each request fit the back end, changing `httpOptions` in place; the request is sent when it resolves. One that
 * can't be sent any more rejects with the answer that the back end would give.
 */
export const SET_PARAMETERS = new InjectionToken<(httpOptions: HttpOptions, apiOptions: ApiOptions) => Promise<void>>(
  'setParameters of Api',
  { factory: () => () => Promise.resolve() },
);

export interface RetryRule {
  status: number | number[];
  /** Retries of one request; no limit when absent. */
  limit?: number;
  /** Decides by calling `retry`: true sends the request again, false fails it. */
  callback: (failure: RequestError, retry: (again: boolean) => void) => void;
}

/** How `Api` works. */
@Injectable({ providedIn: 'root' })
export class ApiProvider {
  /** Methods other than GET and POST travel as POST with "X-HTTP-Method-Override"; the shop needs it nowhere so far. */
  httpMethodOverride = false;
  maxConcurrentRequests = 8;
  readonly retryRules = new Map<string, RetryRule>();

  /** The shop has no such rule: the cart and the order try again by themselves, as they know when that is safe. */
  addRetry(name: string, rule: RetryRule): void {
    this.retryRules.set(name, rule);
  }
}
