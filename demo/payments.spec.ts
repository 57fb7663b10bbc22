/*
 * Plays a shopper's visits to the sample payment provider, from the back end's route to the
 * message for the app. Requests go through `inject`, so no port is opened. `open` asks the back
 * end for a page and returns the address it redirects to, and `visit` takes such an address,
 * submits the form and reads the message out of the last page. Each test calls `setUp` for its own
 * server and state, so cards, orders or tokens from one test don't reach another.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createDemo } from './server.ts';

/**
 * The id must be the one that `setUp` stores for session `t`, because the routes compare the user
 * in the path with the owner of the token.
 */
const user = '/retailers/1/users/503';
const form = { 'content-type': 'application/x-www-form-urlencoded' };
const login = { authorization: 'Bearer t' };

async function setUp() {
  const { server, state, problems } = await createDemo();
  state.sessions.set('t', 503);
  /** Enters a number on the payment page, and returns the message that the page then sends to the app. */
  const visit = async (address: string, number: string) => {
    // The address names the provider's host, but the same server answers for both hosts, so the
    // path is enough.
    const { pathname } = new URL(address);
    const page = await server.inject(pathname);
    assert.equal(page.statusCode, 200);
    const sent = await server.inject({
      method: 'POST',
      url: pathname,
      headers: form,
      payload: `do=send&number=${number}`,
    });
    // `inject` doesn't follow redirects, so the last page needs its own request. A number ending
    // in 0003 gets a waiting page without a `location`, so it can't be used here.
    const finished = await server.inject(new URL(sent.headers.location!).pathname);
    // Depends on how `finishPage` writes its script: the JSON stands between `message: ` and ` };`
    // on a single line.
    return JSON.parse(/message: (.*) };/.exec(finished.body)![1]);
  };
  const open = async (page: string) => (await server.inject(`${user}/${page}`)).headers.location!;
  return { server, state, problems, visit, open };
}

// The last digits of the number choose the outcome: 11110002 is refused, 11110004 closes the page,
// and 60000001 is accepted. The empty number is accepted too, as for a stored card, where the page
// has no input. An empty list of fields is the strictest case: the message may then hold nothing
// but its name.
for (const [result, page, number, name, fields] of [
  [
    'a payment token for a stored credit card',
    'initpayment?token=t&creditCardId=31&cvv=123',
    '',
    'payment_iframe.finished',
    ['paymentToken', 'authNum'],
  ],
  ['an error if the card is refused', 'initpayment?token=t', '11110002', 'payment_iframe.finished', ['error']],
  ['no result if the page closes early', 'initpayment?token=t', '11110004', 'payment_iframe.finished', []],
  ['no details for an EBT card', '_init-ebt-card?token=t&languageId=1', '60000001', 'add_card_iframe.finished', []],
  ['a payment token for an EBT card', '_init-ebt-payment?token=t', '1234', 'ebt_payment.finished', ['paymentToken']],
  ['the data of a gift card', 'initmaxgiftcard?token=t', '70000001', 'add_card_iframe.finished', ['paymentData']],
  [
    'a payment token and the payer’s id from PayPal',
    'initpaypal?token=t',
    '0505550103',
    'paypal.finished',
    ['paymentToken', 'payerId'],
  ],
  [
    'a payment token from MasterPass',
    'initICreditMasterPass?token=t',
    '0505550103',
    'iCreditMasterPass.finished',
    ['paymentToken', 'authNum'],
  ],
] as const) {
  test(`the sample payment page sends its result to the app once the form is submitted (${result})`, async () => {
    const { visit, open, problems } = await setUp();
    const answer = await visit(await open(page), number);
    assert.equal(answer.name, name);
    for (const field of fields) assert.ok(answer[field], field);
    if (!fields.length) assert.deepEqual(Object.keys(answer), ['name']);
    assert.deepEqual(problems, []);
  });
}

test('the sample payment page gives the reason for a refused card in the language that the app requests', async () => {
  const { visit, open } = await setUp();
  // The message holds the refusal as `error`, and the refusal is itself an object with the
  // translated text in `error`.
  const refused = async (languageId: number) =>
    (await visit(await open(`initpayment?token=t&languageId=${languageId}`), '11110002')).error.error;
  assert.equal(await refused(2), 'Refusal by credit company.');
  assert.match(await refused(1), /חברת האשראי/);
  assert.match(await refused(3), /rechazado/);
});

test('the sample back end opens no payment page with another shopper’s login', async () => {
  const { server } = await setUp();
  // Token `t` belongs to user 503, so it opens nothing for user 501.
  assert.equal((await server.inject('/retailers/1/users/501/initpayment?token=t')).statusCode, 401);
});

test('the sample back end returns the balance of an EBT card or a gift card', async () => {
  const { server, visit, open } = await setUp();
  // The balance route accepts only tokens handed out after a PIN was entered, so this visit has to
  // come first.
  const { paymentToken } = await visit(await open('_init-ebt-payment?token=t'), '1234');
  const ask = (token: string) =>
    server.inject({
      method: 'POST',
      url: `${user}/_ebt-balance?appId=3`,
      headers: login,
      payload: { paymentToken: token },
    });
  assert.deepEqual((await ask(paymentToken)).json(), { fsBalance: 120.5, cbBalance: 64 });
  assert.equal((await ask('guessed')).statusCode, 400);

  const url = `${user}/_giftCard-balance?appId=3&methodId=30&cardNum=`;
  // `??` falls back to the status only if there is no balance, so the 0 of the card ending in 0004
  // stays 0.
  const balances = ['70000001', '70000004', '70000002', '70000003'].map(async number => {
    const answer = await server.inject({ url: url + number, headers: login });
    return answer.json().balance ?? answer.statusCode;
  });
  assert.deepEqual(await Promise.all(balances), [150, 0, 404, 403]);
});

test('the sample back end opens no payment page if the order’s delivery time isn’t available', async () => {
  const { server, state } = await setUp();
  const [area] = state.retailer.branches[0].areas;
  const payload = { action: 'checkout', branchId: 1, areaId: area.id, deliveryTimeId: 1, payments: [] };
  const url = `${user}/_init-external-payment?appId=3`;
  const answer = await server.inject({ method: 'POST', url, headers: login, payload });
  assert.deepEqual([answer.statusCode, answer.json()], [409, { code: 'deliveryTimeNotAvailable' }]);
});

test('the sample payment page tells the app when it has placed the order', async () => {
  const { server, visit } = await setUp();
  const payload = { creditCardId: 31, action: 'checkout', payments: [] };
  const answer = await server.inject({
    method: 'POST',
    url: `${user}/_init-external-payment?appId=3`,
    headers: login,
    payload,
  });
  // The first request only starts the visit and returns its address in the body, not as a
  // redirect. The order is placed when `visit` submits the form.
  assert.equal((await visit(answer.json().url, '')).name, 'external_payment_iframe.finished');
});
