import { Injectable, NgZone, inject } from '@angular/core';
import type { EarlyAnswer } from '../mobile-data';
import { withQuery } from './address';
import { normalizeFields } from './answer-form';
import { withTimeout } from './time-limit';

export interface HttpOptions {
  url: string;
  /** "GET" by default. */
  method?: string;
  /** Parameters for the URL's query, as `withQuery` writes them. */
  params?: Record<string, unknown>;
  /** The body. It is sent as JSON, unless it is a form, a file or a text. */
  data?: unknown;
  headers?: Record<string, string>;
  /**
   * Caches a successful response until the page is closed or reloads. Further requests with this option and the same
   * URL get the cached response.
   */
  cache?: boolean;
  /** Sends the request even if the page is closed or reloads meanwhile. Only possible with a small body. */
  keepalive?: boolean;
  /**
   * Whether only the status of a successful response counts. Its body isn't parsed, and may be anything, such as a web
   * page.
   */
  unread?: boolean;
  /**
   * Whether to wait three minutes for the response instead of one. For requests that send a file, or for which the back
   * end asks a bank.
   */
  takesLong?: boolean;
  /** For a request on behalf of a logged-in shopper: returns false if this login has ended, or is ending. */
  isLoginHeld?: () => boolean;
}

export interface HttpAnswer<T = unknown> {
  /**
   * The body, converted by `normalizeFields`. Null if there was no usable response. For an empty body, this is an empty
   * text, which is falsy, and can be destructured like an object without fields.
   */
  data: T;
  /**
   * The HTTP status. It is 0 if there was no response, and `UNREADABLE` if the response was unusable or took too long.
   */
  status: number;
  statusText: string;
  headers: Headers;
  config: HttpOptions;
}

/**
 * Status if the response was cut off or can't be parsed, or if it didn't arrive in time although the device is online.
 */
const UNREADABLE = -1;

const MINUTE = 60_000;

/**
 * Matches responses that are a single word instead of JSON, such as "pong", "OK" or a code. A code may also contain
 * special characters.
 */
const IS_WORD = /^[^\s<>{}[\]"]+$/;

/** Sends the requests of `Api`. All other code has to use `Api` instead. */
@Injectable({ providedIn: 'root' })
export class Http {
  private readonly zone = inject(NgZone);
  private readonly cached = new Map<string, Answered>();

  /** Returns the response. If the request fails, rejects with the response, too. */
  async send(config: HttpOptions): Promise<HttpAnswer> {
    const answer: HttpAnswer = { data: null, status: 0, statusText: '', headers: new Headers(), config };
    const { url, params = {}, cache } = config;
    const address = withQuery(url, params);
    try {
      // Runs outside Angular's zone, because nothing on the screen changes before the whole response has arrived.
      const limit = config.takesLong ? 3 * MINUTE : MINUTE;
      const fetchAnswer = () =>
        this.zone.runOutsideAngular(() => withTimeout(limit, signal => fetchWithText(address, config, signal)));
      const answered = (cache && this.cached.get(address)) || (await fetchAnswer());
      const { text, ...head } = answered;
      answer.status = UNREADABLE;
      const isSuccess = head.status < 300;
      const data = config.unread && isSuccess ? '' : parseBody(text, { isSuccess, url });
      Object.assign(answer, head, { data });
      if (cache && isSuccess) this.cached.set(address, answered);
    } catch (error) {
      console.error(error);
      if ((error as Error).name === 'TimeoutError' && navigator.onLine) answer.status = UNREADABLE;
    }
    return answer.status >= 200 && answer.status < 300 ? answer : Promise.reject(answer);
  }
}

/** A response. It has no `text` if the connection broke off before the end. */
type Answered = Omit<EarlyAnswer, 'text'> & { text?: string };

/**
 * URLs of the requests in progress. A second request for the same URL is sent with "no-store". Otherwise, Chromium
 * would hold it back until the first one gets its response, which may never come.
 */
const underway = new Set<string>();

async function fetchWithText(
  address: string,
  { method = 'GET', data, headers, keepalive }: HttpOptions,
  signal: AbortSignal,
): Promise<Answered> {
  const early = await takeEarlyAnswer(address + (headers?.['Authorization'] ?? ''));
  if (early) return early;
  const asIs = data === undefined || typeof data === 'string' || data instanceof FormData || data instanceof Blob;
  const isAgain = underway.has(address);
  underway.add(address);
  try {
    const response = await fetch(address, {
      method,
      headers: { Accept: 'application/json, */*', ...(!asIs && { 'Content-Type': 'application/json' }), ...headers },
      body: asIs ? data : JSON.stringify(data),
      cache: isAgain ? 'no-store' : undefined,
      keepalive,
      signal,
    });
    const { status, statusText } = response;
    const text = await response.text().catch(() => undefined);
    return { status, statusText, headers: response.headers, text };
  } finally {
    if (!isAgain) underway.delete(address);
  }
}

/**
 * Returns the response if the start page has sent the same request before the app ran. Each of these responses is used
 * only once.
 */
function takeEarlyAnswer(key: string): Promise<EarlyAnswer | undefined> | undefined {
  const answer = qv.early?.[key];
  delete qv.early?.[key];
  return answer;
}

/**
 * Parses the body of a response. Throws an error if the body was cut off, or if a successful response contains neither
 * JSON nor a single word. For example, a Wi-Fi network may have returned its login page.
 */
function parseBody(text: string | undefined, { url, isSuccess }: { url: string; isSuccess: boolean }): unknown {
  if (text === undefined) throw new Error('The answer was cut off');
  const word = text.trim();
  if (!word || word === 'null') return '';
  try {
    const value: unknown = JSON.parse(word);
    // Returns a code with many digits as a text, because a number would round it.
    if (typeof value === 'number' && String(value) !== word) return word;
    const body = normalizeFields(value, url);
    return isSuccess ? body : withTextAsError(body);
  } catch (error) {
    if (isSuccess && !IS_WORD.test(word)) throw error;
    return word;
  }
}

/**
 * Returns the body of a failure with a text in its field `error`, because callers show it to the shopper. A server in
 * front of the back end may have sent an object that contains the text as `message`.
 */
function withTextAsError(body: unknown): unknown {
  const { error } = Object(body) as { error?: { message?: unknown } | string };
  if (!error || typeof error === 'string') return body;
  return { ...(body as object), error: typeof error.message === 'string' ? error.message : undefined };
}
