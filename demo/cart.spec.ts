import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ServerCart, ServerCartAnswer } from '../src/app/cart/types.ts';
import { priceCart } from '../src/testing/priced.ts';
import { seededRandom } from '../src/testing/random.ts';
import { cartTotal } from './cart.ts';
import { MEMBERSHIP_PRODUCTS } from './data/loyalty.ts';
import { createDemo } from './server.ts';

const carts = '/v2/retailers/1/branches/1/carts';

async function start() {
  const demo = await createDemo();
  const ask = async (method: 'GET' | 'POST' | 'PATCH', path: string, payload?: object, user?: string) => {
    const headers = user ? { authorization: `Bearer ${user}` } : {};
    const answer = await demo.server.inject({ method, url: `${path}?appId=3`, payload, headers });
    return { status: answer.statusCode, ...(answer.json() as ServerCartAnswer & { errors?: object[] }) };
  };
  const login = async (username: string) => {
    const url = '/retailers/1/sessions?appId=3';
    const answer = await demo.server.inject({ method: 'POST', url, payload: { username, password: 'basket123' } });
    return (answer.json() as { token: string }).token;
  };
  return { ...demo, ask, login };
}

const line = (retailerProductId: number, quantity = 1, more: object = {}) => ({
  retailerProductId,
  quantity,
  type: 1,
  ...more,
});
const contents = (cart?: ServerCart) =>
  cart?.lines.map(({ retailerProductId, quantity }) => [retailerProductId, quantity]);

test('after a login, a guest’s cart can be merged with the shopper’s older cart', async () => {
  const { ask, login, server } = await start();
  const dana = await login('dana@greenbasket.example');
  const { cart: old } = await ask('POST', carts, { lines: [line(1002, 2)] }, dana);
  const { cart: guest } = await ask('POST', carts, { lines: [line(1025)] });
  const { otherCart } = await ask('PATCH', `${carts}/${guest!.id}`, { lines: [] }, dana);
  assert.deepEqual(otherCart, { id: old!.id, linesCount: 1 });
  assert.equal((await ask('PATCH', `${carts}/${guest!.id}`, { lines: [] })).status, 403);

  const { cart } = await ask('PATCH', `${carts}/${guest!.id}`, { lines: [], deleteCart: old!.id, merge: true }, dana);
  assert.deepEqual(
    contents(cart)!.map(([id]) => id),
    [1025, 1002],
  );
  assert.equal((await ask('PATCH', `${carts}/${old!.id}`, { lines: [] }, dana)).status, 404);
  await server.close();
});

test('the sample back end refuses a cart if the quantity of any product in it is too high', async () => {
  const { ask, server } = await start();
  const { status, errors } = await ask('POST', carts, { lines: [line(1025), line(1026, 501)] });
  assert.equal(status, 400);
  assert.deepEqual(errors, [{ param: 'lines[1].quantity', msg: 'We have no more than 500 of it' }]);
  await server.close();
});

test('the app and the sample back end calculate the same total for a cart', async () => {
  const { state, ask, server } = await start();
  const products = state.products.filter(({ branch }) => branch.isVisible && !branch.isOutOfStock);
  const next = seededRandom(1);
  const random = (below: number) => Math.floor(next() * below);
  for (let run = 0; run < 200; run++) {
    const lines = Array.from({ length: 1 + random(30) }, () => {
      const { id, branch, isWeighable, weight } = products[random(products.length)];
      const byWeight = isWeighable && (!weight || random(2));
      const isCase = !!branch.case && !random(3);
      return line(id, byWeight ? (1 + random(60)) / 20 : 1 + random(9), { isCase, soldBy: byWeight ? 'Weight' : null });
    });
    if (!random(4)) lines.push(line(MEMBERSHIP_PRODUCTS.renewal, 1, { type: 4 }));
    const { cart } = await ask('POST', carts, { lines });
    const there = cartTotal(state, state.carts.get(cart!.id)!);
    const { finalPriceWithTax: charged, finalPriceForView: shown } = priceCart(cart!, true).total;
    const isSame = [charged, shown].every(here => Math.abs(here - there) < 0.005);
    assert.ok(isSame, `${charged} charged, ${shown} shown, ${there} there: ${JSON.stringify(lines)}`);
  }
  await server.close();
});

test('a product with a sale price costs that price in the cart', async () => {
  const { state, ask, server } = await start();
  const products = state.products.filter(({ branch, isWeighable }) => branch.salePrice && !isWeighable);
  const { cart } = await ask('POST', carts, { lines: products.map(({ id }) => line(id)) });
  for (const [at, { names, branch }] of products.entries()) {
    const { totalGifts = 0 } = cart!.lines[at];
    assert.equal((branch.regularPrice! - totalGifts).toFixed(2), branch.salePrice!.toFixed(2), names[2].short);
  }
  await server.close();
});

test('the special "2 + 1 free" applies from three pieces on', async () => {
  const { state, ask, server } = await start();
  const { special, products } = state.specials.find(({ reward }) => reward.type === 1)!;
  const reminderOf = async (quantity: number) => {
    const { cart } = await ask('POST', carts, { lines: [line(products[0].id, quantity)] });
    const { awarded, remaining } = cart!.specialReminders!.inCart![special.id];
    return { awarded, remaining, isCheaper: cart!.lines[0].totalGifts! > 0 };
  };
  assert.deepEqual(await reminderOf(2), { awarded: false, remaining: 1, isCheaper: false });
  assert.deepEqual(await reminderOf(3), { awarded: true, remaining: 0, isCheaper: true });
  await server.close();
});
