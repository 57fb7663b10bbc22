import { TestBed } from '@angular/core/testing';
import { Http, HttpAnswer, HttpOptions } from './http';
import { isOutage, outageText } from './outage';

const answering = (...texts: string[]) => {
  const fetch = vi.spyOn(globalThis, 'fetch');
  for (const text of texts) fetch.mockResolvedValueOnce(new Response(text));
  return fetch;
};

afterEach(() => vi.restoreAllMocks());

it('adds the parameters of a request to its URL', async () => {
  const fetch = answering('pong');
  const params = { areaId: [1, 2], filters: { must: { term: 'a&b' } }, placeId: undefined, page: 0, all: false };
  const { data } = await TestBed.inject(Http).send({ url: '/areas?x=1', params });
  expect(data).toBe('pong');
  expect(fetch.mock.calls[0][0]).toBe(
    '/areas?x=1&areaId=1&areaId=2&filters=%7B%22must%22%3A%7B%22term%22%3A%22a%26b%22%7D%7D&page=0&all=false',
  );
});

it.each([
  ['a word', 'pong\n'],
  ['a code with special characters', 'aGk/7Q=='],
  ['a number with leading zeros', '0012345678'],
  ['a number with twenty digits', '12345678901234567890'],
])('returns the response as a text if it consists only of %s', async (_, text) => {
  answering(text);
  expect((await TestBed.inject(Http).send({ url: '/' })).data).toBe(text.trim());
});

it.each(['', ' ', 'null'])('callers can read fields of an empty response without an error ("%s")', async text => {
  answering(text);
  const { data } = await TestBed.inject(Http).send({ url: '/' });
  const { id, list = [] } = data as { id?: number; list?: number[] };
  expect([!!data, id, list]).toEqual([false, undefined, []]);
});

it('with the option “unread”, the response needn’t be valid JSON', async () => {
  answering('<!doctype html><p>The cookie is set.');
  expect(await TestBed.inject(Http).send({ url: '/', unread: true })).toMatchObject({ status: 200 });
});

it('with the option “cache”, sends only one request for the same URL', async () => {
  const fetch = answering('{"areas":[1]}', '{"areas":[2]}');
  const http = TestBed.inject(Http);
  const ask = async (id: number) =>
    (await http.send({ url: '/areas', params: { id }, cache: true })).data as { areas: number[] };
  (await ask(1)).areas.pop();
  expect(await ask(1)).toEqual({ areas: [1] });
  expect(await ask(2)).toEqual({ areas: [2] });
  expect(fetch).toHaveBeenCalledTimes(2);
});

it('rejects with status 0 if the connection fails', async () => {
  vi.spyOn(console, 'error').mockReturnValue();
  vi.spyOn(globalThis, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
  await expect(TestBed.inject(Http).send({ url: '/' })).rejects.toMatchObject({ status: 0, data: null });
});

it.each([
  ['the login page of a Wi-Fi network', '<!DOCTYPE html><title>Free Wi-Fi</title>'],
  ['an error message in plain text', 'Fatal error: Out of memory'],
  ['incomplete JSON', '{"products":[{"id":1'],
  ['a response that breaks off', undefined],
])('treats %s as an outage of the back end', async (_, text) => {
  vi.spyOn(console, 'error').mockReturnValue();
  const broken = new ReadableStream({ start: body => body.error(new TypeError('network error')) });
  vi.spyOn(globalThis, 'fetch')
    .mockResolvedValueOnce(new Response(text ?? broken))
    .mockResolvedValueOnce(new Response('{}'));
  const ask = () => TestBed.inject(Http).send({ url: '/', cache: true });
  const failure = await ask().catch((answer: HttpAnswer) => answer);
  expect(failure).toMatchObject({ data: null });
  expect([isOutage(failure), outageText(failure.status)]).toEqual([true, 'Something went wrong']);
  expect(await ask()).toMatchObject({ data: {} });
});

it.each([
  ['an object with a message', { code: 5, message: 'Too busy' }, 'Too busy'],
  ['a number', 500, undefined],
  ['a message in several languages', { message: { en: 'Too busy' } }, undefined],
])('the error of a failure is a text or missing, even if the response contains %s', async (_, error, text) => {
  vi.spyOn(globalThis, 'fetch').mockResolvedValue(new Response(JSON.stringify({ error }), { status: 500 }));
  await expect(TestBed.inject(Http).send({ url: '/' })).rejects.toHaveProperty('data.error', text);
});

describe('a request that gets no response', () => {
  beforeEach(() => vi.useFakeTimers());
  afterEach(() => vi.useRealTimers());

  const asked = (options: Partial<HttpOptions> = {}) => {
    vi.spyOn(console, 'error').mockReturnValue();
    const fetch = vi.spyOn(globalThis, 'fetch').mockReturnValue(new Promise(() => undefined));
    const ended = vi.fn();
    TestBed.inject(Http)
      .send({ url: '/', ...options })
      .catch(ended);
    return { ended, isStopped: () => fetch.mock.calls[0][1]!.signal!.aborted };
  };

  it.each([
    ['one minute', {}, 60],
    ['three minutes if “takesLong” is set', { takesLong: true }, 180],
  ])('fails after %s', async (_, options, seconds) => {
    const { ended, isStopped } = asked(options);
    await vi.advanceTimersByTimeAsync((seconds - 1) * 1000);
    expect(ended).not.toHaveBeenCalled();
    await vi.advanceTimersByTimeAsync(1000);
    const [failure] = ended.mock.calls[0];
    expect([isOutage(failure), outageText(failure.status)]).toEqual([true, 'Something went wrong']);
    expect(isStopped()).toBe(true);
  });
});
