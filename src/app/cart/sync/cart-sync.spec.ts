import { CartRequest, createCart, product } from '../../../testing/cart';
import type { ServerCartAnswer, ServerLine } from '../types';

const server = (...lines: ServerLine[]): ServerCartAnswer => ({ cart: { id: 7, lines } });
const line = (id: number, quantity: number, more: Partial<ServerLine> = {}): ServerLine => ({
  retailerProductId: id,
  quantity,
  product: product(id),
  ...more,
});
const failure = (statusCode: number, response = {}) => Promise.reject({ statusCode, response });
const sentLines = ({ data }: CartRequest) => data!.lines;
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** A cart whose requests get these responses, one after the other. */
function started(answers: (() => ServerCartAnswer | Promise<ServerCartAnswer>)[], setup = {}) {
  localStorage.setItem('serverCartId', '7');
  return createCart({ answer: async () => (answers.shift() ?? (() => server()))(), ...setup });
}

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

describe('when the app starts', () => {
  it.each([
    ['sends no request for a guest without a cart', {}, { userId: null }, []],
    ['requests a logged-in shopper’s cart', {}, { userId: 3 }, ['undefined /v2/retailers/:rid/branches/:bid/carts']],
    [
      'requests a guest’s cart by its stored id',
      { serverCartId: '7' },
      {},
      ['PATCH /v2/retailers/:rid/branches/:bid/carts/7'],
    ],
    ['ignores invalid data that is stored on the device', { serverCartId: 'x', myCart: '[{"' }, {}, []],
    [
      'creates a cart from lines that an older version of the app has stored',
      { myCart: JSON.stringify([{ id: 1, quantity: 2 }, null]) },
      {},
      ['POST /v2/retailers/:rid/branches/:bid/carts'],
    ],
  ])('%s', async (_name, stored, locals, expected) => {
    Object.assign(localStorage, stored);
    const { cart, requests } = createCart({ locals, answer: async () => server(line(1, 2)) });
    await pass(600);
    const seen = () => [requests.map(({ method, url }) => `${method} ${url}`), Object.keys(cart.lines).length];
    await vi.waitFor(() => expect(seen()).toEqual([expected, expected.length]));
    expect(localStorage.getItem('myCart')).toBeNull();
  });
});

it('changes made within half a second go into one request', async () => {
  const { cart, requests } = started([() => server(line(9, 1))]);
  await pass(0);
  const saves = [cart.addLine({ product: product(5) }), cart.addLine({ product: product(2), quantity: 3 })];
  await pass(400);
  cart.removeLine(cart.lines['90'], true);
  await pass(499);
  expect(requests).toHaveLength(1);
  await pass(1);
  await Promise.all(saves);
  expect(sentLines(requests[1])).toEqual([
    { quantity: 3, retailerProductId: 2, type: 1 },
    { quantity: 1, retailerProductId: 5, type: 1 },
    { delete: true, retailerProductId: 9, isCase: false, type: 1 },
  ]);
});

it('a response updates the cart, except for lines that the shopper has just changed', async () => {
  let answer!: (answer: ServerCartAnswer) => void;
  const slow = () => new Promise<ServerCartAnswer>(resolve => (answer = resolve));
  const last = () => server(line(1, 5), line(2, 6), line(5, 4));
  const { cart, requests, told } = started([() => server(line(1, 1), line(2, 1), line(3, 1), line(4, 1)), slow, last]);
  await pass(0);
  const set = (key: string, quantity: number) => {
    cart.lines[key].quantity = quantity;
    cart.quantityChanged(cart.lines[key]);
  };
  set('10', 5);
  await pass(500);
  set('20', 6);
  cart.removeLine(cart.lines['40'], true);
  await pass(500);
  expect(requests).toHaveLength(2);
  answer(server(line(1, 4), line(2, 1), line(4, 1), line(5, 4)));
  await pass(0);
  expect(Object.values(cart.lines).map(({ id, quantity }) => [id, quantity])).toEqual([
    ['10', 5],
    ['20', 6],
    ['50', 4],
  ]);
  expect(requests).toHaveLength(3);
  expect(told.filter(([name]) => name === 'cart.update.complete')).toHaveLength(2);
  expect(cart.sendingSucceeded).toBe(true);
});

it('if the retailer doesn’t charge for coupons, a coupon still costs nothing after a reload', async () => {
  const from = { retailerProductId: 8, type: 3 as const, quantity: 1, product: product(8, { regularPrice: 5 }) };
  Object.assign(from.product, { isCoupon: true });
  localStorage.setItem('serverCartId', '7');
  const config = { retailer: { isCouponPriceZero: true, settings: {} } };
  const { cart } = createCart({ config, answer: async () => server(from) });
  await pass(0);
  expect(cart.lines['80'].totalPriceForView).toBe(0);
});

it.each([0, 500, 503])('retries at growing intervals when requests fail with status %i', async status => {
  const times: number[] = [];
  const offline = () => {
    times.push(Date.now());
    return failure(status);
  };
  started(Array(8).fill(offline));
  await pass(600_000);
  expect(times.slice(1).map((time, i) => (time - times[i]) / 1000)).toEqual([2.5, 2.5, 2.5, 30, 60, 120, 120]);
});

it('reports an outage after three failures, and retries at once when the device is back online', async () => {
  const answers = Array(8).fill(() => failure(500));
  const { sync, requests } = started(answers);
  await pass(4000);
  expect(sync.isStuck).toBe(false);
  await pass(1100);
  expect(sync.isStuck).toBe(true);
  sync.tryAgain();
  dispatchEvent(new Event('online'));
  await pass(0);
  expect(requests).toHaveLength(4);
  answers.length = 0;
  dispatchEvent(new Event('online'));
  await pass(0);
  expect(sync).toMatchObject({ isStuck: false, sendingSucceeded: true });
});

it.each([400, 500])(
  'if one product makes requests fail with status %i, reports that product and saves the others',
  async status => {
    const bad = { quantity: 1, retailerProductId: 3, type: 1 };
    const lines = { 30: bad, 20: { ...bad, retailerProductId: 2 } };
    localStorage['unsentCartLines'] = JSON.stringify({ cartId: 7, there: {}, lines });
    const held = [line(1, 4)];
    const { cart, requests, told } = started([], {
      answer: async ({ data }: CartRequest) => {
        const ids = data!.lines.map(each => (each as ServerLine).retailerProductId!);
        if (ids.includes(3)) return failure(status, { error: 'No such thing' });
        held.push(...ids.map(id => line(id, 1)));
        return server(...held);
      },
    });
    await pass(0);
    expect(sentLines(requests[0])).toEqual([]);
    expect(Object.keys(cart.lines)).toContain('10');
    await pass(30_000);
    expect(Object.keys(cart.lines)).toEqual(['10', '20']);
    expect(cart.sendingSucceeded).toBe(true);
    const errors = told.filter(([name]) => name === 'cart.lines.error').map(([, payload]) => payload);
    expect(errors).toMatchObject([{ errors: [{ msg: status === 400 ? 'No such thing' : '', requestLine: bad }] }]);
  },
);

it('after the back end refuses to return the cart, requests it again only when the shopper retries', async () => {
  const { sync, requests } = started([() => failure(400), () => failure(400)]);
  await pass(600_000);
  expect(sync.isStuck).toBe(true);
  expect(requests).toHaveLength(1);
  sync.tryAgain();
  sync.tryAgain();
  await pass(0);
  expect(requests).toHaveLength(2);
});

describe('before the back end’s cart has been read', () => {
  it.each([
    ['adding a product increases the back end’s quantity instead of replacing it', 1, false, 5],
    ['adding and then removing a product keeps the back end’s quantity', 1, true, 4],
    ['a new product is added to the back end’s cart', 2, false, 1],
  ])('%s', async (_name, id, isTakenBack, quantity) => {
    const slowly = new Promise(resolve => setTimeout(resolve, 2000));
    const { cart, requests } = started([], {
      answer: () => slowly.then(() => server(line(1, 4, { comments: 'Ripe' }))),
    });
    await cart.addLine({ product: product(id) });
    if (isTakenBack) cart.removeLine(cart.lines['10'], true);
    await pass(2000);
    expect(cart.lines[`${id}0`].quantity).toBe(quantity);
    expect(cart.lines['10'].comments).toBe('Ripe');
    expect(requests.map(each => sentLines(each).length)).toEqual(isTakenBack ? [0, 0] : [0, 1]);
  });

  it('emptying the cart and then adding a product leaves only that product in the back end', async () => {
    const slowly = new Promise(resolve => setTimeout(resolve, 2000));
    const { cart, requests } = started([() => slowly.then(() => server(line(1, 4), line(2, 1)))]);
    await cart.addLine({ product: product(2) });
    void cart.clear();
    await cart.addLine({ product: product(1) });
    await pass(2000);
    expect(Object.values(cart.lines)).toMatchObject([{ id: '10', quantity: 1 }]);
    expect(sentLines(requests[1])).toMatchObject([
      { retailerProductId: 1, quantity: 1 },
      { retailerProductId: 2, delete: true },
    ]);
  });

  it('a new product goes into the cart that another tab has just created', async () => {
    const { cart, requests } = createCart({ answer: async () => server(line(1, 4)) });
    await cart.addLine({ product: product(1) });
    localStorage.setItem('serverCartId', '7');
    await pass(500);
    expect(requests.map(({ method }) => method)).toEqual(['PATCH', 'PATCH']);
    expect(sentLines(requests[1])).toMatchObject([{ quantity: 5 }]);
  });
});

it('emptying the cart also deletes a product whose request is still in progress', async () => {
  const lines = { 20: { quantity: 1, retailerProductId: 2, type: 1 } };
  localStorage['unsentCartLines'] = JSON.stringify({ cartId: 7, lines, there: {} });
  const slowly = () => new Promise(resolve => setTimeout(resolve, 1000)).then(() => server(line(1, 1), line(2, 1)));
  const { cart, requests } = started([() => server(line(1, 1)), slowly]);
  await pass(100);
  void cart.clear();
  await pass(1000);
  expect(cart.lines).toEqual({});
  expect(sentLines(requests[2])).toMatchObject([{ retailerProductId: 1 }, { retailerProductId: 2, delete: true }]);
});

it('when the browser’s “back” restores the page, reads the cart again and resends no changes', async () => {
  const now = () => server(line(1, 3));
  const { cart, requests } = started([() => server(line(1, 1), line(2, 1)), now, now]);
  await pass(0);
  cart.plusQuantity(cart.lines['10']);
  dispatchEvent(new Event('pagehide'));
  // A later page has sent this change.
  localStorage.removeItem('unsentCartLines');
  dispatchEvent(new PageTransitionEvent('pageshow', { persisted: true }));
  await pass(1000);
  expect(requests.slice(1).flatMap(sentLines)).toEqual([]);
  expect(cart.getLines().map(({ id, quantity }) => [id, quantity])).toEqual([['10', 3]]);
});

it('sends a change again if the response has no body', async () => {
  const { cart, requests } = started([() => server(), () => '' as ServerCartAnswer]);
  await pass(0);
  await cart.addLine({ product: product(1) });
  await pass(3000);
  expect(requests.slice(1).map(sentLines)).toMatchObject([[{ quantity: 1 }], [{ quantity: 1 }]]);
});

it('stores the id of a new cart at once, even if the next request fails', async () => {
  const answers = [async () => server(line(1, 1)), () => failure(0)];
  const slowly = () => new Promise(resolve => setTimeout(resolve, 1000));
  const { cart } = createCart({ answer: () => slowly().then(() => answers.shift()!()) });
  await cart.addLine({ product: product(1) });
  await pass(600);
  await cart.addLine({ product: product(2) });
  await pass(2500);
  expect(cart.sendingSucceeded).toBe(false);
  expect(localStorage.getItem('serverCartId')).toBe('7');
});

it.each([403, 404])('creates a shopper’s first cart, also if the search for it returns status %i', async status => {
  const answers = [() => failure(status, { error: 'Cart not found' })];
  const answer = async () => (answers.shift() ?? (() => server(line(1, 1))))();
  const { cart, requests } = createCart({ locals: { userId: 3 }, answer });
  await pass(0);
  await cart.addLine({ product: product(1) });
  await pass(600);
  expect(requests.map(({ method = 'GET' }) => method)).toEqual(['GET', 'POST']);
});

it('if creating a shopper’s cart gets no response, looks for that cart before creating another', async () => {
  const answers = [() => ({}), () => failure(0), () => server(line(1, 1))];
  const { cart, requests } = createCart({
    locals: { userId: 3 },
    answer: async () => (answers.shift() ?? (() => server(line(1, 2))))(),
  });
  await cart.addLine({ product: product(1) });
  await pass(600);
  cart.plusQuantity(cart.lines['10']);
  await pass(4000);
  expect(requests.map(({ method = 'GET' }) => method)).toEqual(['GET', 'POST', 'GET', 'PATCH']);
  expect(sentLines(requests[3])).toMatchObject([{ quantity: 2 }]);
  expect(cart.lines['10'].quantity).toBe(2);
});

it('retries creating a shopper’s first cart at growing intervals if there is no response', async () => {
  const times: number[] = [];
  const { cart, sync } = createCart({
    locals: { userId: 3 },
    answer: async ({ method }) => (method ? (times.push(Date.now()), failure(0)) : {}),
  });
  await cart.addLine({ product: product(1) });
  await pass(300_000);
  expect(times.slice(1).map((time, i) => (time - times[i]) / 1000)).toEqual([2.5, 2.5, 2.5, 30, 60, 120]);
  expect(sync.isStuck).toBe(true);
});

it('if the back end fails on one product, creates the shopper’s first cart with the other products', async () => {
  const { cart, told } = createCart({
    locals: { userId: 3 },
    answer: async ({ method, data }) => {
      if (!method) return {};
      return JSON.stringify(data).includes('"retailerProductId":1,') ? failure(500) : server(line(2, 1));
    },
  });
  await cart.addLines([{ product: product(1) }, { product: product(2) }]);
  await pass(60_000);
  expect(cart.serverCartId).toBe(7);
  const errors = told.filter(([name]) => name === 'cart.lines.error');
  expect(errors).toMatchObject([['cart.lines.error', { errors: [{ line: { id: '10' } }] }]]);
});

it('if the back end has lost the cart, creates a new one with the changes that weren’t saved yet', async () => {
  const lost = () => failure(404, { error: 'Cart not found' });
  const { cart, requests } = started([
    () => server(line(1, 1)),
    lost,
    () => ({ cart: { id: 8, lines: [line(2, 1)] } }),
  ]);
  await pass(0);
  await cart.addLine({ product: product(2) });
  await pass(1000);
  expect(requests.at(-1)).toMatchObject({ method: 'POST', data: { lines: [{ retailerProductId: 2 }] } });
  expect(Object.keys(cart.lines)).toEqual(['20']);
  expect(cart.serverCartId).toBe(8);
});

it('if another device has ordered the cart, the next cart gets only products that were just added here', async () => {
  const lost = () => failure(404, { error: 'Cart not found' });
  const { cart, findOrder, requests } = started([() => server(line(1, 2), line(2, 1), line(3, 1)), lost]);
  const quantities = { 10: 2, 20: 1, 40: 5 };
  findOrder.mockRejectedValueOnce({ statusCode: 0 }).mockResolvedValue({ orderId: 70, quantities });
  await pass(0);
  cart.plusQuantity(cart.lines['10']);
  await cart.addLine({ product: product(4) });
  // The checkout's summary also sends unchanged lines.
  void cart.save({ affectedLines: [cart.lines['10'], cart.lines['20']] });
  await pass(700);
  expect(requests).toHaveLength(2);
  await pass(3000);
  expect(findOrder).toHaveBeenCalledWith(7);
  const begun = requests.find(({ method }) => method === 'POST');
  expect(begun && sentLines(begun)).toMatchObject([1, 4].map(id => ({ quantity: 1, retailerProductId: id })));
});

it('if the back end refuses a new quantity, restores the old one, and saves the other lines', async () => {
  const refuse = () => failure(400, { errors: [{ param: 'lines[0].quantity', msg: 'Too many' }] });
  const { cart, requests, told } = started([() => server(line(1, 1)), refuse, () => server(line(1, 1), line(2, 1))]);
  await pass(0);
  cart.plusQuantity(cart.lines['10']);
  await cart.addLine({ product: product(2) });
  await pass(500);
  const error = told.find(([name]) => name === 'cart.lines.error')![1];
  expect(error).toMatchObject({ errors: [{ msg: 'Too many', line: { id: '10' }, requestLine: { quantity: 2 } }] });
  expect(sentLines(requests[2])).toEqual([{ quantity: 1, retailerProductId: 2, type: 1 }]);
  expect(cart.lines['10']).toMatchObject({ quantity: 1, refused: { quantity: 2, reason: 'Too many' } });
});

it('the cart’s price still includes discounts while forceUpdate sends all lines again', async () => {
  const withGift = () => server({ ...line(1, 1), totalGifts: 3 });
  const { cart, requests } = started([withGift, withGift, () => new Promise(() => 0)]);
  await pass(0);
  const before = cart.total.finalPriceForView;
  void cart.forceUpdate();
  await pass(500);
  expect(sentLines(requests[2])).toHaveLength(1);
  expect([cart.total.giftsForView, cart.total.finalPriceForView]).toEqual([3, before]);
});

it('forceUpdate rejects if the back end refuses a line', async () => {
  const { cart } = started([
    () => server(line(1, 1)),
    () => server(line(1, 1)),
    () => failure(400, { errors: [{ param: 'lines[0].quantity' }] }),
  ]);
  await pass(0);
  const refused = expect(cart.forceUpdate()).rejects.toMatchObject({ statusCode: 400 });
  await pass(500);
  await refused;
});

it('after a logout, ignores the response to a request for the cart that was still in progress', async () => {
  let answer!: (answer: ServerCartAnswer) => void;
  const { cart, requests } = started([() => new Promise(resolve => (answer = resolve))]);
  await pass(0);
  void cart.setTimeTravel({ date: '2030-01-01' });
  void cart.clear(true);
  answer(server(line(1, 1)));
  await pass(600);
  expect(cart).toMatchObject({ lines: {}, serverCartId: undefined, timeTravel: undefined });
  expect(requests).toHaveLength(1);
});

it('a logout while a product is being added leaves nothing for the next shopper’s cart', async () => {
  const { cart, requests, getLocals } = started([() => server(line(1, 1))]);
  await pass(0);
  const settings = await getLocals();
  const slowly = () => new Promise<typeof settings>(resolve => setTimeout(resolve, 1000, settings));
  cart.plusQuantity(cart.lines['10']);
  await pass(400);
  getLocals.mockImplementation(slowly);
  void cart.addLine({ product: product(2) });
  await pass(200);
  void cart.clear(true);
  await pass(5000);
  expect(cart.lines).toEqual({});
  expect(requests).toHaveLength(1);
});

it('sends the chosen payment method with the next changes, even if an earlier request fails', async () => {
  const slowly = () => new Promise<never>((_, reject) => setTimeout(reject, 1000, { statusCode: 0 }));
  const { cart, requests } = started([() => server(), slowly]);
  await pass(0);
  void cart.init().catch(() => undefined);
  void cart.save({ paymentMethodId: 5 });
  await cart.addLine({ product: product(1) });
  await pass(600);
  void cart.init();
  await pass(5000);
  expect(requests.slice(2)).toMatchObject([{ data: { paymentMethodId: 5, lines: [{ retailerProductId: 1 }] } }]);
});

it('sends an order’s Base64 comments as decoded text, or as empty text if they are invalid', async () => {
  const { cart, requests } = started([]);
  const comments = (text: string) => ({ adminComments: text });
  await cart.addLines([
    { product: product(1), ...comments('16nXnNeV150=') },
    { product: product(2), ...comments('%%') },
  ]);
  await pass(500);
  expect(sentLines(requests[1]).map(each => 'adminComments' in each && each.adminComments)).toEqual(['שלום', '']);
});
