import { TestBed } from '@angular/core/testing';
import { Events } from '../events';
import { Api } from './api';
import { ApiProvider, SET_PARAMETERS } from './api-provider';
import { Http, HttpAnswer, HttpOptions } from './http';
import { Loading } from './loading';
import type { Aborted, RequestError } from './types';

/** Collects the requests. A test responds to each of them with `answer`. */
class FakeHttp {
  readonly sent: { url: string; config: HttpOptions; answer: (data?: unknown, status?: number) => Promise<void> }[] =
    [];

  send(config: HttpOptions): Promise<HttpAnswer> {
    return new Promise((resolve, reject) => {
      const answer = async (data: unknown = null, status = 200) => {
        const all = { data, status, statusText: '', headers: new Headers(), config };
        if (status < 300) resolve(all);
        else reject(all);
        await settled();
      };
      this.sent.push({ url: config.url, config, answer });
    });
  }
}

const settled = () => new Promise(resolve => setTimeout(resolve));

function setUp(setParameters: (http: HttpOptions) => Promise<void> = async () => undefined) {
  const http = new FakeHttp();
  TestBed.configureTestingModule({
    providers: [
      { provide: Http, useValue: http },
      { provide: SET_PARAMETERS, useValue: setParameters },
    ],
  });
  const heard: string[] = [];
  const events = TestBed.inject(Events);
  events.on('qvApi.error', ({ httpOptions }) => heard.push(`error ${httpOptions.url}`));
  events.on('qvApi.response', ({ httpOptions }) => heard.push(`response ${httpOptions.url}`));
  const loading = TestBed.inject(Loading);
  return { api: TestBed.inject(Api), http, heard, loading, urls: () => http.sent.map(({ url }) => url) };
}

it('sends at most eight requests at a time, and queues the others', async () => {
  const hooks = new Map<string, () => void>();
  const { api, http, urls } = setUp(({ url }) =>
    url.startsWith('late') ? new Promise(resolve => hooks.set(url, resolve)) : Promise.resolve(),
  );
  for (const url of ['late 1', 'late 2', ...'abcdefgh']) api.request({ url }).catch(() => undefined);
  await settled();
  expect(urls()).toEqual([...'abcdefgh']);
  hooks.get('late 2')!();
  await settled();
  hooks.get('late 1')!();
  await settled();
  expect(http.sent).toHaveLength(8);
  await http.sent[5].answer();
  expect(urls().slice(8)).toEqual(['late 2']);
  await http.sent[0].answer(null, 500);
  expect(urls().slice(8)).toEqual(['late 2', 'late 1']);
});

describe('an aborted request', () => {
  it('isn’t reported as an error if a newer request with the same id replaces it', async () => {
    const { api, http, heard, loading } = setUp();
    const element = document.createElement('i');
    const first = api.request({ url: 'old' }, { id: 'search', loadingElement: element }).catch(e => e as Aborted);
    await settled();
    expect(loading.getCount(element)).toBe(1);
    const second = api.request({ url: 'new' }, { id: 'search', loadingElement: element });
    expect(loading.getCount(element)).toBe(0);
    await settled();
    expect(loading.getCount(element)).toBe(1);
    await http.sent[0].answer('stale');
    expect(await first).toMatchObject({ aborted: true, response: { data: 'stale' } });
    expect(loading.getCount(element)).toBe(1);
    await http.sent[1].answer('fresh');
    expect(await second).toBe('fresh');
    expect(loading.getCount(element)).toBe(0);
    expect(heard).toEqual(['response new']);
  });

  it('is never sent if it was still waiting in the queue', async () => {
    const { api, http, heard, urls } = setUp();
    TestBed.inject(ApiProvider).maxConcurrentRequests = 1;
    void api.request({ url: 'busy' });
    const waiting = api.request({ url: 'old' }, { id: 'x' }).catch(e => e as Aborted);
    await settled();
    expect(api.abort('x')).toBeUndefined();
    expect(api.abort('x')).toEqual(new Error("request doesn't exist"));
    void api.request({ url: 'next' });
    await settled();
    await http.sent[0].answer();
    expect(await waiting).toEqual({ aborted: true, apiOptions: { id: 'x' } });
    expect(urls()).toEqual(['busy', 'next']);
    expect(heard).toEqual(['response busy']);
  });
});

it.each([
  ['with a loading indicator', { options: {}, events: ['error a', 'response a'], count: 1 }],
  ['in the background', { options: { fireAndForgot: true }, events: ['response a'], count: 0 }],
])('the error of a failed request contains none of the sent card data (%s)', async (_, { options, events, count }) => {
  const { api, http, heard, loading } = setUp();
  const secret = { data: { cvv: 'secret' }, params: { card: 'secret' }, headers: { Authorization: 'secret' } };
  const failure = api.request({ url: 'a', ...secret }, options).catch(e => e as RequestError);
  await settled();
  expect(loading.getCount()).toBe(count);
  await http.sent[0].answer({ error: 'Sold out' }, 409);
  expect(await failure).toMatchObject({
    statusCode: 409,
    response: { error: 'Sold out' },
    httpOptions: { url: 'a' },
  });
  expect(JSON.stringify(await failure)).not.toContain('secret');
  expect(loading.getCount()).toBe(0);
  expect(heard).toEqual(events);
});

describe('a rule for repeating failed requests', () => {
  const start = async (options = {}) => {
    const all = setUp();
    const decide: ((again: boolean) => void)[] = [];
    TestBed.inject(ApiProvider).addRetry('busy', {
      status: [503],
      limit: 2,
      callback: (_, retry) => decide.push(retry),
    });
    const result = all.api.request({ url: 'a' }, { id: 'a', ...options }).catch(e => e as RequestError);
    await settled();
    await all.http.sent[0].answer(null, 503);
    return { ...all, decide, result };
  };

  it('repeats a request only as often as its limit allows', async () => {
    const { http, decide, result, heard, loading } = await start();
    for (const index of [0, 1]) {
      expect(heard).not.toContain('error a');
      decide[index](true);
      await settled();
      await http.sent[index + 1].answer(null, 503);
    }
    expect(decide).toHaveLength(2);
    expect(await result).toMatchObject({ status: 503 });
    expect(heard.filter(event => event === 'error a')).toHaveLength(1);
    expect(loading.getCount()).toBe(0);
  });

  it('returns the response if the repeated request succeeds', async () => {
    const { http, decide, result } = await start();
    decide[0](true);
    await settled();
    await http.sent[1].answer('done');
    expect(await result).toBe('done');
  });

  it('doesn’t apply to a request with the option “doNotRetry”', async () => {
    const { decide, result } = await start({ doNotRetry: true });
    expect(await result).toMatchObject({ retryName: 'busy' });
    expect(decide).toEqual([]);
  });
});
