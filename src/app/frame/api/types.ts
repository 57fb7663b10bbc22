import type { HttpAnswer, HttpOptions } from './http';

/** What a request wants from the client. */
export interface ApiOptions {
  /** A newer request with the same id aborts the older one. */
  id?: string;
  /** Shows that it is loading; the global indicator when none. */
  loadingElement?: HTMLElement | { element: HTMLElement; activeClass?: string } | null;
  /** The screen itself shows that it is loading, and an outage: no indicator, and no alert. */
  ownLoading?: boolean;
  /** No loading indicator and no "qvApi.error". */
  fireAndForgot?: boolean;
  /** A failure that a retry rule covers isn't retried. */
  doNotRetry?: boolean;
  /** False keeps the client's own method override away. */
  httpMethodOverride?: boolean;
  /** The central alert says nothing of a failure; the caller does. */
  hideError?: boolean;
  /** The same for failures with this status only. */
  expectedStatus?: number;
}

/** What the back end says of a failure. */
export interface Failure {
  error?: string;
  errorCode?: string;
  code?: string;
  status?: string;
  /** The text of `error` is meant for the shopper. */
  informative?: boolean;
  errors?: Record<string, unknown> | unknown[];
  missingProducts?: { title?: string; names?: Record<number, { short?: string }> }[];
}

/** A request that has ended, as "qvApi.response" tells it. */
export interface Finished<T = unknown> extends HttpAnswer<T> {
  /** The body, the same as `data`. */
  response: T;
  statusCode: number;
  /** Without what was sent, which may hold a password or a card. */
  httpOptions: HttpOptions;
  apiOptions: ApiOptions;
  /** It carried a login token, which was the shopper's still when the answer came, or no longer. */
  login?: 'held' | 'ended';
}

/** What a failed request rejects with. */
export interface RequestError extends Finished<Failure | null> {
  /** The retry rule that would have applied, for a request that isn't to be retried. */
  retryName?: string;
}

/** What a request rejects with that was aborted or replaced by a newer one. */
export interface Aborted {
  aborted: true;
  apiOptions: ApiOptions;
  /** The answer or failure, when one had arrived. */
  response?: HttpAnswer;
}

declare module '../events' {
  interface AppEvents {
    'qvApi.error': RequestError;
    'qvApi.response': Finished;
  }
}
