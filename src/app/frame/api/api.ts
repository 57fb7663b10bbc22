import { Injectable, inject } from '@angular/core';
import { Events } from '../events';
import { ApiProvider, SET_PARAMETERS } from './api-provider';
import { Http, HttpAnswer, HttpOptions } from './http';
import { Loading } from './loading';
import { Press, Presses } from './presses';
import type { Aborted, ApiOptions, Finished, RequestError } from './types';

/** A request that hasn't ended yet. */
interface Call {
  http: HttpOptions;
  api: ApiOptions;
  retries: number;
  /** The tap that has caused the request, if any. */
  press: Press | null;
  /**
   * Hides the loading indicator that the request has shown, unless another request of the same screen still needs it.
   * Undefined if the request shows none.
   */
  lower?: () => void;
  resolve: (body: unknown) => void;
  reject: (reason: RequestError | Aborted) => void;
}

/** Sends the app's requests to the back end. Use this instead of `Http`. */
@Injectable({ providedIn: 'root' })
export class Api {
  private readonly http = inject(Http);
  private readonly events = inject(Events);
  private readonly loading = inject(Loading);
  private readonly presses = inject(Presses);
  private readonly provider = inject(ApiProvider);
  private readonly setParameters = inject(SET_PARAMETERS);
  private inFlight = 0;
  private readonly queue: Call[] = [];
  /** The newest request for each `id`. Older ones with the same id are aborted. */
  private readonly newest = new Map<string, Call>();

  /**
   * Sends a request to the back end, and returns the body of the response. Rejects with a `RequestError`, or with
   * `Aborted`.
   */
  async request<T = unknown>(httpOptions: HttpOptions, apiOptions: ApiOptions = {}): Promise<T> {
    const http = {
      method: 'GET',
      ...httpOptions,
      params: { ...httpOptions.params },
      headers: { ...httpOptions.headers },
    };
    if (this.provider.httpMethodOverride && apiOptions.httpMethodOverride !== false) overrideMethod(http);
    return new Promise<unknown>((resolve, reject) => {
      const call: Call = { http, api: apiOptions, retries: 0, press: this.presses.current, resolve, reject };
      if (apiOptions.id) {
        this.abort(apiOptions.id);
        this.newest.set(apiOptions.id, call);
      }
      this.prepareAndQueue(call);
    }) as Promise<T>;
  }

  /**
   * Aborts the request with this id. Returns an error if there is no such request.
   *
   * If the request is still queued, it isn't sent. Its promise doesn't reject at once, but when its turn in the queue
   * comes, or when the response arrives.
   */
  abort(id: string): Error | void {
    const call = this.newest.get(id);
    if (!call) return new Error("request doesn't exist");
    this.newest.delete(id);
    lowerLoadingCount(call);
  }

  private prepareAndQueue(call: Call): void {
    this.setParameters(call.http, call.api).then(
      () => {
        this.queue.push(call);
        this.startQueued();
      },
      (refusal: HttpAnswer) => this.finish(call, refusal, true),
    );
  }

  private startQueued(): void {
    while (this.queue.length && this.inFlight < this.provider.maxConcurrentRequests) {
      const call = this.queue.shift()!;
      if (this.isAborted(call)) call.reject({ aborted: true, apiOptions: call.api });
      else void this.start(call);
    }
  }

  private isAborted(call: Call): boolean {
    return !!call.api.id && this.newest.get(call.api.id) !== call;
  }

  private async start(call: Call): Promise<void> {
    this.inFlight++;
    const { fireAndForgot, ownLoading, loadingElement } = call.api;
    if (!fireAndForgot && !ownLoading) call.lower = this.loading.showLoading(loadingElement, call.press);
    const answer = await this.http.send(call.http).then(
      answer => ({ answer, failed: false }),
      (answer: HttpAnswer) => ({ answer, failed: true }),
    );
    this.inFlight--;
    this.finish(call, answer.answer, answer.failed);
    this.startQueued();
  }

  private finish(call: Call, answer: HttpAnswer, failed: boolean): void {
    // Removes the login token and the sent data. Otherwise, listeners would get them, and an uncaught error would show
    // them in the console.
    const { url, method, isLoginHeld, headers: { Authorization: _token, ...headers } = {} } = call.http;
    call.http.headers = headers;
    const httpOptions = { url, method, headers };
    answer = { ...answer, config: httpOptions };
    if (this.isAborted(call)) return call.reject({ aborted: true, apiOptions: call.api, response: answer });
    const record: Finished = {
      ...(isLoginHeld && { login: isLoginHeld() ? 'held' : 'ended' }),
      httpOptions,
      apiOptions: call.api,
      response: answer.data,
      statusCode: answer.status,
      ...answer,
    };
    const retrying = failed && this.retryOrReject(call, record as RequestError);
    if (!failed) call.resolve(answer.data);
    if (!retrying && call.api.id) this.newest.delete(call.api.id);
    lowerLoadingCount(call);
    this.events.emit('qvApi.response', record);
  }

  /** Rejects the request, unless a retry rule handles the failure. Returns whether one does. */
  private retryOrReject(call: Call, failure: RequestError): boolean {
    const [name, rule] =
      [...this.provider.retryRules].find(([, { status }]) => [status].flat().includes(failure.status)) ?? [];
    const covered = rule && call.retries < (rule.limit ?? Infinity);
    if (covered && !call.api.doNotRetry) {
      call.retries++;
      rule.callback(failure, again => {
        if (again) return this.prepareAndQueue(call);
        if (call.api.id && !this.isAborted(call)) this.newest.delete(call.api.id);
        call.reject(failure);
      });
      return true;
    }
    if (covered) failure.retryName = name;
    if (!call.api.fireAndForgot) this.events.emit('qvApi.error', failure);
    call.reject(failure);
    return false;
  }
}

/** Turns methods such as PUT into a POST with a header that names the method, because the back end expects this. */
export function overrideMethod(http: HttpOptions): void {
  const method = (http.method ?? 'GET').toUpperCase();
  if (method === 'GET' || method === 'POST') return;
  http.headers = { ...http.headers, 'X-HTTP-Method-Override': method };
  http.method = 'POST';
}

function lowerLoadingCount(call: Call): void {
  call.lower?.();
  call.lower = undefined;
}
