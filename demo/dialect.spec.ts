import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeFields } from '../src/app/frame/api/answer-form.ts';
import { inDialect } from './data/dialect.ts';
import { createDemo } from './server.ts';
import { greenBasket } from './shops.ts';

const branch = '/v2/retailers/1/branches/1';
const addresses = [
  '/v2/retailers/1/tree',
  '/v2/retailers/1/product-tags?from=0&size=50',
  '/v2/retailers/1/home-page-components?from=0&size=50&isActive=true&isFull=true',
  '/v2/retailers/1/limit-configurations/limitations',
  `${branch}/products?from=0&size=400`,
  `${branch}/specials?from=0&size=50`,
  `${branch}/bumpers/recipes/301`,
  `${branch}/areas?deliveryTypeId=1&languageId=2`,
  `${branch}/carts`,
  `${branch}/users/501/coupons?extended=true&countonly=false`,
  `${branch}/users/501/shopLists/1`,
  '/retailers/1/users/501?refreshObligo=false',
  '/retailers/1/users/501/orders?start=0&max=20',
  '/retailers/1/users/tickets/customer',
  '/v2/google-maps/address?address=Haifa&languageId=2',
];

test('the app reads the same data, whether the back end sends ids as numbers or as text', async () => {
  const { server, state } = await createDemo(greenBasket);
  state.sessions.set('token', 501);
  const headers = { authorization: 'Bearer token', 'api-version': '2.0' };
  const lines = [{ retailerProductId: state.products[0].id, quantity: 2, type: 1 }];
  await server.inject({ method: 'POST', url: `${branch}/carts?appId=3`, headers, payload: { lines } });
  for (const address of addresses) {
    const url = `${address}${address.includes('?') ? '&' : '?'}appId=3`;
    const { body, statusCode } = await server.inject({ url, headers });
    assert.equal(statusCode, 200, `${address}: ${body}`);
    const read = (json: string) => normalizeFields(JSON.parse(json), address.split('?')[0]);
    for (const dialect of ['text-ids', 'number-digits'] as const)
      assert.deepEqual(read(inDialect(body, dialect)), read(body), `${address} with ${dialect}`);
  }
  await server.close();
});
