import type { HttpAnswer, HttpOptions } from './http';

/** Options for how `Api` handles a request. */
export interface ApiOptions {
  /** A newer request with the same id aborts the older one. */
  id?: string;
  /**
   * The element that is shown while the request is in progress. By default, it is the page's loading indicator. With
   * `activeClass`, the element gets this class instead of being shown.
   */
  loadingElement?: HTMLElement | { element: HTMLElement; activeClass?: string } | null;
  /**
   * Whether the screen itself shows that it is loading, and tells the shopper about an outage. If so, `Api` shows no
   * loading indicator, and the shopper gets no alert for an outage.
   */
  ownLoading?: boolean;
  /** Whether to send the request in the background: without a loading indicator, and without an alert if it fails. */
  fireAndForgot?: boolean;
  /** Whether the retry rules don't apply to this request. */
  doNotRetry?: boolean;
  /** False turns off `ApiProvider.httpMethodOverride` for this request. */
  httpMethodOverride?: boolean;
  /** Whether the shopper gets no alert if the request fails, because the caller handles the failure. */
  hideError?: boolean;
  /** The shopper gets no alert if the request fails with this status. */
  expectedStatus?: number;
}

/** The body of a response that reports a failure. */
export interface Failure {
  error?: string;
  errorCode?: string;
  code?: string;
  status?: string;
  /** Whether the alert contains `error` in addition to `errorCode`. Without `errorCode`, it always contains `error`. */
  informative?: boolean;
  errors?: Record<string, unknown> | unknown[];
  missingProducts?: { title?: string; names?: Record<number, { short?: string }> }[];
}

/** A request that has ended. The event "qvApi.response" contains this. */
export interface Finished<T = unknown> extends HttpAnswer<T> {
  /** The body, the same as `data`. */
  response: T;
  statusCode: number;
  /** Lacks the data that was sent, because it may contain a password or a card number. */
  httpOptions: HttpOptions;
  apiOptions: ApiOptions;
  /**
   * For a request on behalf of a logged-in shopper: "ended" if this login had ended, or was ending, when the response
   * arrived.
   */
  login?: 'held' | 'ended';
}

/** What a failed request rejects with. */
export interface RequestError extends Finished<Failure | null> {
  /** The name of the retry rule that would have handled this failure without `doNotRetry`. */
  retryName?: string;
}

/** The error with which a request rejects if it was aborted, for example by a newer one with the same id. */
export interface Aborted {
  aborted: true;
  apiOptions: ApiOptions;
  /** The response, if there is one. It may be a failure. */
  response?: HttpAnswer;
}

declare module '../events' {
  interface AppEvents {
    'qvApi.error': RequestError;
    'qvApi.response': Finished;
  }
}
