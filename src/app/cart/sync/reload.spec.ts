import { CartRequest, createCart, product } from '../../../testing/cart';
import { trackPage } from '../../../testing/page';
import { Session } from '../../account/session';
import type { ServerCartAnswer } from '../types';

const server = (id: number, quantities: Record<number, number>): ServerCartAnswer => {
  const lines = Object.entries(quantities).map(([key, quantity]) => {
    return { retailerProductId: Number(key), quantity, product: product(Number(key)) };
  });
  return { cart: { id, lines } };
};

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** The setup for a logged-in shopper, or for a guest if there is no `uid`. */
const login = (uid?: number) => ({
  locals: { userId: uid ?? null },
  providers: [{ provide: Session, useValue: { getUserLoginData: () => uid && { uid } } }],
});

/** Opens a page, and returns the lines that it sends to the back end, which always responds with `answer`. */
async function linesSent(answer: ServerCartAnswer, uid?: number) {
  const { requests } = createCart({ answer: async () => answer, ...login(uid) });
  await pass(1000);
  return requests.flatMap(({ url, data }: CartRequest) => (data?.lines ?? []).map(line => ({ ...line, url })));
}

let close: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  localStorage.clear();
  localStorage.setItem('serverCartId', '7');
  close = trackPage();
});
afterEach(() => {
  close();
  vi.useRealTimers();
});

it('if another tab has switched to another cart, products not saved before a reload go there', async () => {
  const { cart } = createCart({ answer: async () => server(7, { 1: 1 }) });
  await pass(0);
  cart.plusQuantity(cart.lines['10']);
  await cart.addLine({ product: product(2) });
  localStorage.setItem('serverCartId', '8');
  close();
  const url = expect.stringMatching('/8$');
  expect(await linesSent(server(8, { 2: 3 }))).toMatchObject([
    { url, retailerProductId: 2, quantity: 4 },
    { url, retailerProductId: 1, quantity: 1 },
  ]);
});

it('products not saved before a reload go into a new cart if another device has ordered the old one', async () => {
  const lines = {
    10: { retailerProductId: 1, quantity: 3, type: 1 },
    20: { retailerProductId: 2, quantity: 1, type: 1 },
  };
  localStorage.setItem('unsentCartLines', JSON.stringify({ cartId: 7, lines, there: { 10: 2 } }));
  const answers = [() => Promise.reject({ statusCode: 404, response: { error: 'Cart not found' } })];
  const { findOrder, requests } = createCart({ answer: async () => (answers.shift() ?? (() => server(8, {})))() });
  findOrder.mockResolvedValue({ orderId: 70, quantities: { 10: 2 } });
  await pass(2000);
  expect(requests.find(({ method }) => method === 'POST')!.data!.lines).toMatchObject([
    { retailerProductId: 1, quantity: 1 },
    { retailerProductId: 2, quantity: 1 },
  ]);
});

it('replaceServerLines deletes only the given order’s products from the cart, even if the page reloads', async () => {
  const { sync } = createCart({ answer: async () => server(7, { 1: 1 }) });
  await pass(0);
  sync.replaceServerLines({ 20: 1 });
  close();
  const deleted = (await linesSent(server(7, { 1: 1, 2: 1, 3: 1 }))).filter(line => 'delete' in line);
  expect(deleted).toMatchObject([{ retailerProductId: 2 }]);
});

it('adding a product in one tab doesn’t undo another tab’s switch to a different cart', async () => {
  const { cart } = createCart({ answer: async () => server(7, {}) });
  await pass(0);
  localStorage.setItem('serverCartId', '8');
  await cart.addLine({ product: product(1) });
  await pass(1000);
  expect(localStorage.getItem('serverCartId')).toBe('8');
});

it('if the login has expired, changes that weren’t saved yet don’t go into a guest’s cart', async () => {
  const isRefused = () => Promise.reject({ statusCode: 403 });
  const session = { getUserLoginData: () => ({ uid: 3 }), isReloading: false };
  const { cart, findOrder, requests } = createCart({
    ...login(3),
    answer: async () => (cart?.isRead ? isRefused() : server(7, { 1: 1 })),
    providers: [{ provide: Session, useValue: session }],
  });
  // This request finds that the login has expired, so the app is about to reload.
  findOrder.mockImplementation(async () => void (session.isReloading = true));
  await pass(20_000);
  cart.plusQuantity(cart.lines['10']);
  await pass(5000);
  expect(findOrder).toHaveBeenCalled();
  expect(requests.filter(({ method }) => method === 'POST')).toEqual([]);
  expect(cart.serverCartId).toBe(7);
});

describe('products that a shopper has added offline', () => {
  const isDown = () => Promise.reject({ statusCode: 0 });

  beforeEach(async () => {
    const { cart } = createCart({ ...login(3), answer: async () => (cart?.isRead ? isDown() : server(7, { 1: 1 })) });
    await pass(0);
    await cart.addLine({ product: product(2) });
    cart.plusQuantity(cart.lines['10']);
    await pass(1000);
    close();
  });

  it('don’t go into another shopper’s cart', async () => {
    expect(await linesSent(server(8, {}), 4)).toEqual([]);
  });

  it.each([
    ['go into the shopper’s cart after the next login', false],
    // The increase of product 1 isn't sent: if the carts are merged, it would replace the old cart's quantity.
    ['go into a cart that the shopper has begun as a guest before the next login', true],
  ])('%s', async (_, hasBegun) => {
    // The app also removes the cart id when a login has expired.
    localStorage.removeItem('serverCartId');
    const here: { uid?: number } = {};
    const answer = async () => server(here.uid ? 7 : 8, { [here.uid ? 1 : 3]: 1 });
    const providers = [{ provide: Session, useValue: { getUserLoginData: () => here.uid && here } }];
    const { cart, events, requests } = createCart({ answer, providers });
    if (hasBegun) await cart.addLine({ product: product(3) });
    await pass(1000);
    const before = requests.length;
    expect(JSON.stringify(requests)).not.toContain('"retailerProductId":2');
    here.uid = 3;
    events.emit('login');
    void cart.save();
    await pass(1000);
    const url = expect.stringMatching(hasBegun ? '/8$' : '/7$');
    expect(requests.slice(before).find(({ data }) => data!.lines.length)).toMatchObject({
      url,
      data: {
        lines: [...(hasBegun ? [] : [{ retailerProductId: 1, quantity: 2 }]), { retailerProductId: 2, quantity: 1 }],
      },
    });
  });
});
