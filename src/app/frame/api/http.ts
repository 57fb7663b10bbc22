import { Injectable, NgZone, inject } from '@angular/core';
import type { EarlyAnswer } from '../mobile-data';
import { withQuery } from './address';
import { inForm } from './answer-form';
import { within } from './time-limit';

export interface HttpOptions {
  url: string;
  /** "GET" unless said otherwise. */
  method?: string;
  /** As `withQuery` takes them. */
  params?: Record<string, unknown>;
  /** The body: JSON, unless it is a form, a file or a text. */
  data?: unknown;
  headers?: Record<string, string>;
  /** Keeps a successful answer for the life of the app and gives it to the same request again. */
  cache?: boolean;
  /** Arrives though the page is left or loads anew meanwhile. For small bodies only. */
  keepalive?: boolean;
  /** Nothing is read of a success, so its status alone counts: a web server may say it in a sentence or a page. */
  unread?: boolean;
  /** The answer may need minutes instead of one: a bank is asked, or a file is sent. */
  takesLong?: boolean;
  /** For a request that is made in somebody's name: whether that shopper's login still holds. */
  isLoginHeld?: () => boolean;
}

export interface HttpAnswer<T = unknown> {
  /**
   * What came, in the form of `inForm`; null without an answer. One that holds nothing is an empty text, which can be taken
   * apart like a record that has no fields, and is false.
   */
  data: T;
  /** 0 when no answer came, and `UNREADABLE` when there was one. */
  status: number;
  statusText: string;
  headers: Headers;
  config: HttpOptions;
}

/** Of an answer that was cut off, isn't the back end's or doesn't come: the network is there. */
const UNREADABLE = -1;

const MINUTE = 60_000;

/** Some answers are no JSON but "pong", "OK" or a code, which may have other signs than letters and digits. */
const IS_WORD = /^[^\s<>{}[\]"]+$/;

/** Sends requests as they are. What goes to the back end goes through `Api`. */
@Injectable({ providedIn: 'root' })
export class Http {
  private readonly zone = inject(NgZone);
  private readonly cached = new Map<string, Answered>();

  /** Rejects with the answer when its status tells of a failure. */
  async send(config: HttpOptions): Promise<HttpAnswer> {
    const answer: HttpAnswer = { data: null, status: 0, statusText: '', headers: new Headers(), config };
    const { url, params = {}, cache } = config;
    const address = withQuery(url, params);
    try {
      // Nothing changes on the screen before the whole answer is in.
      const limit = config.takesLong ? 3 * MINUTE : MINUTE;
      const fetched = () =>
        this.zone.runOutsideAngular(() => within(limit, signal => fetchWhole(address, config, signal)));
      const answered = (cache && this.cached.get(address)) || (await fetched());
      const { text, ...head } = answered;
      answer.status = UNREADABLE;
      const isSuccess = head.status < 300;
      const data = config.unread && isSuccess ? '' : parsed(text, { isSuccess, url });
      Object.assign(answer, head, { data });
      if (cache && isSuccess) this.cached.set(address, answered);
    } catch (error) {
      console.error(error);
      if ((error as Error).name === 'TimeoutError' && navigator.onLine) answer.status = UNREADABLE;
    }
    return answer.status >= 200 && answer.status < 300 ? answer : Promise.reject(answer);
  }
}

/** The text is missing when the connection broke off within it. */
type Answered = Omit<EarlyAnswer, 'text'> & { text?: string };

/** What is being asked. Chromium would keep the same question waiting for that answer, which may never come. */
const underway = new Set<string>();

async function fetchWhole(
  address: string,
  { method = 'GET', data, headers, keepalive }: HttpOptions,
  signal: AbortSignal,
): Promise<Answered> {
  const early = await takeEarly(address + (headers?.['Authorization'] ?? ''));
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

/** The answer to what the start page has asked for already. It answers once. */
function takeEarly(key: string): Promise<EarlyAnswer | undefined> | undefined {
  const answer = qv.early?.[key];
  delete qv.early?.[key];
  return answer;
}

/**
 * The value of an answer. A success that can't be read is none: the login page of a train's network, an error's text, or
 * an answer that was cut off.
 */
function parsed(text: string | undefined, { url, isSuccess }: { url: string; isSuccess: boolean }): unknown {
  if (text === undefined) throw new Error('The answer was cut off');
  const word = text.trim();
  if (!word || word === 'null') return '';
  try {
    const value: unknown = JSON.parse(word);
    // A code of many digits isn't meant as a number, which would round it.
    return typeof value === 'number' && String(value) !== word ? word : inForm(value, url);
  } catch (error) {
    if (isSuccess && !IS_WORD.test(word)) throw error;
    return word;
  }
}
