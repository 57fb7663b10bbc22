import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../../areas/chosen-area';
import { Session } from '../../account/session';
import { Config } from '../../frame/config/config';
import { Retailer } from '../../frame/config/retailer';
import { setParameters } from './set-parameters';
import type { HttpOptions } from '../../frame/api/http';

const login = { getUserLoginData: () => ({ uid: 12 }), getAuthorizationToken: () => 'Bearer abc' };
const guest = { getUserLoginData: () => undefined, getAuthorizationToken: () => undefined };

function setUp({ host = 'https://shop.example/', session = login as object } = {}) {
  let choose!: (id: number) => void;
  const config = {
    retailerId: 1,
    branch: { id: 5 } as { id: number } | undefined,
    waitForBranchId: async () =>
      config.branch?.id ?? new Promise(resolve => (choose = id => resolve((config.branch = { id })))),
  };
  const retailer = {
    getRetailerMainDomain: async () => host,
    isBackEndUrl: (url: string) => url.startsWith('https://shop.example/'),
  };
  TestBed.resetTestingModule().configureTestingModule({
    providers: [
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: Retailer, useValue: retailer },
      { provide: Session, useValue: session },
    ],
  });
  const send = async (http: HttpOptions) => {
    await TestBed.runInInjectionContext(() => setParameters(http));
    return http;
  };
  return { config, send, choose: (id: number) => choose(id) };
}

it.each([
  ['v2/retailers/:rid/users/:uid', 'https://shop.example/v2/retailers/1/users/12', 'https://shop.example/'],
  ['/branches/:bid/x/:bid', 'https://shop.example/branches/5/x/5', 'https://shop.example/'],
  ['frontend/1', 'https://shop.example/frontend/1', 'https://shop.example'],
  ['https://other.example/:rid', 'https://other.example/1', 'https://shop.example/'],
])('sends a request for %s to %s', async (url, sent, host) => {
  expect((await setUp({ host }).send({ url })).url).toBe(sent);
});

it('rejects a request whose path contains ".."', async () => {
  await expect(setUp().send({ url: '/payments/..' })).rejects.toMatchObject({ status: 404 });
});

it('sends a PATCH request as a POST request with the method in a header', async () => {
  const { send } = setUp({ session: guest });
  const { method, params, headers } = await send({ url: 'carts', method: 'patch', params: { a: 1 } });
  expect({ method, params }).toEqual({ method: 'POST', params: { a: 1, appId: 3 } });
  expect(headers).toEqual({
    'X-HTTP-Method-Override': 'PATCH',
    'x-client-version': '1.0.0',
    'x-client-commit': '0000000',
  });
});

it('sends the login token only to the back end', async () => {
  const token = async (url: string) => (await setUp().send({ url })).headers?.['Authorization'];
  expect(await token('carts')).toBe('Bearer abc');
  expect(await token('https://shop.example/carts')).toBe('Bearer abc');
  expect(await token('https://shop.example.evil/carts')).toBeUndefined();
});

it('delays a request about the branch until the shopper has chosen one', async () => {
  const { config, send, choose } = setUp();
  config.branch = undefined;
  const sent: string[] = [];
  const requests = ['/branches/:bid/carts', '/tree'].map(url => send({ url }).then(http => sent.push(http.url)));
  await requests[1];
  expect(sent).toEqual(['https://shop.example/tree']);
  choose(6);
  await requests[0];
  expect(sent[1]).toBe('https://shop.example/branches/6/carts');
});

it.each([
  ['the shopper has logged out', undefined],
  ['another shopper has logged in', { uid: 13 }],
  ['the page has begun to reload for another shopper', { uid: 12 }, true],
])('rejects a request about the shopper’s account if %s meanwhile', async (_, then, isReloadingForNext?: boolean) => {
  const getUserLoginData = vi.fn().mockReturnValueOnce({ uid: 12 }).mockReturnValue(then);
  const session = { getUserLoginData, getAuthorizationToken: () => 'Bearer abc', isReloadingForNext };
  const { send } = setUp({ session });
  await expect(send({ url: 'users/:uid/orders', method: 'POST' })).rejects.toMatchObject({ status: 401 });
});
