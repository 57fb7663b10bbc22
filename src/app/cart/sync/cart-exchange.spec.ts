import type { Provider } from '@angular/core';
import { User } from '../../account/user';
import { createCart, product } from '../../../testing/cart';
import { CART_LINE_TYPES } from '../enums';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** Three branches, of which the last is closed today, and a shopper in the first one. */
const branches = [1, 2, 3].map(id => ({ id, isOnline: id < 3, areas: [{ id: id * 100 }] }));
const standing = { branch: branches[0], branchAreaId: 100, ownBranchId: 1, retailer: { settings: {}, branches } };

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

const ELSEWHERE = { provide: User, useValue: { settings: { id: 3, areaId: 200 } } };

it.each<[string, isRemoved: boolean, config: object, account?: Provider]>([
  ['are removed when the cart is saved', true, {}],
  ['stay if the shopper only browses this branch', false, { isVisiting: true }],
  ['stay if the shopper has yet to choose an area', false, { branchAreaId: 0 }],
  ['stay if the shopper’s account has no area either', false, { branchAreaId: undefined }],
  ['stay if the shopper’s account names another branch', false, {}, ELSEWHERE],
])('before the checkout, products that the branch doesn’t sell %s', async (_, isRemoved, config, record) => {
  localStorage.setItem('serverCartId', '7');
  const { cart, requests, state } = createCart({
    config: { ...standing, ...config },
    answer: async () => ({ cart: { id: 7, lines: [] } }),
    providers: record && [record],
  });
  const isChecked = () => {
    const { skipActiveProductsValidation, excludeCouponValidation } = requests.at(-1)!.data!;
    return !skipActiveProductsValidation && !excludeCouponValidation;
  };
  const checked = [];
  for (const isOrdering of [false, true]) {
    state.includes.mockReturnValue(isOrdering);
    for (const ask of [cart.init, cart.save]) {
      void ask();
      await pass(1000);
      checked.push(isChecked());
    }
  }
  expect(checked).toEqual([false, isRemoved, false, true]);
});

it.each([
  ['the branch in their account', 200, '2'],
  ['the branch in their account, although it is closed today', 300, '3'],
  ['the current branch if it is the one in their account', 100, ':bid'],
  ['the current branch if their account has none', undefined, ':bid'],
])('the first request for a shopper’s cart on a new device names %s', async (_, areaId, branch) => {
  // The shopper's account can't be read at first.
  const user = { settings: {}, timesRead: 0, unread: { statusCode: 0 }, getKnownUserSettings: vi.fn() };
  const read = async () => Object.assign(user, { settings: { id: 3, areaId }, unread: undefined });
  user.getKnownUserSettings.mockRejectedValueOnce(user.unread).mockImplementation(read);
  const { requests } = createCart({
    locals: { userId: 3 },
    config: standing,
    answer: async () => ({ cart: { id: 7, lines: [] } }),
    providers: [{ provide: User, useValue: user }],
  });
  await pass(1000);
  const isAway = branch !== ':bid';
  expect(requests[0].url).toContain(`/branches/${branch}/carts`);
  // The current branch is asked for the cart next, but must not remove anything from it.
  expect(requests.slice(1).map(({ data }) => data!.skipActiveProductsValidation)).toEqual(isAway ? [true] : []);
});

it('looks for the cart in the branch to which the shopper has moved on another device meanwhile', async () => {
  const settings = { id: 3, areaId: 100 };
  const reloadArea = async () => void (settings.areaId = 200);
  const { cart, requests } = createCart({
    locals: { userId: 3 },
    config: standing,
    answer: async () => ({}),
    providers: [{ provide: User, useValue: { settings, timesRead: 1, reloadArea } }],
  });
  await pass(1000);
  void cart.init();
  await pass(1000);
  expect(requests.map(({ url }) => /branches\/(.+)\/carts/.exec(url)![1])).toEqual([':bid', '2']);
});

it.each([
  ['stay if the shopper has moved to another branch on another device meanwhile', false, 200, [true, 1]],
  ['are removed if the shopper has not moved', false, 100, [undefined, 1]],
  ['cost no request for the account if there are none', true, 200, [undefined, 0]],
])('products that the branch doesn’t sell %s', async (_, isActive, areaId, expected) => {
  localStorage.setItem('serverCartId', '7');
  const settings = { id: 3, areaId: 100 };
  const reloadArea = vi.fn(async () => void (settings.areaId = areaId));
  const line = { retailerProductId: 1, quantity: 1, type: CART_LINE_TYPES.PRODUCT, product: product(1, { isActive }) };
  const { cart, requests } = createCart({
    locals: { userId: 3 },
    config: standing,
    answer: async () => ({ cart: { id: 7, lines: [line] } }),
    providers: [{ provide: User, useValue: { settings, reloadArea } }],
  });
  await pass(1000);
  // Some retailers keep such products in the cart, so the second check has to work without another request.
  for (let saves = 2; saves; saves--) {
    void cart.save();
    await pass(1000);
  }
  expect([requests.at(-1)!.data!.skipActiveProductsValidation, reloadArea.mock.calls.length]).toEqual(expected);
});

it('sends a change even if the account doesn’t respond, but first reads the cart again', async () => {
  localStorage.setItem('serverCartId', '7');
  const reloadArea = () => new Promise<void>(() => undefined);
  let quantity = 1;
  const { cart, requests } = createCart({
    locals: { userId: 3 },
    config: standing,
    answer: async ({ data }) => {
      const [sent] = data!.lines as { quantity: number }[];
      if (sent) ({ quantity } = sent);
      const line = { retailerProductId: 1, quantity, type: CART_LINE_TYPES.PRODUCT };
      return { cart: { id: 7, lines: [{ ...line, product: product(1, { isActive: false }) }] } };
    },
    providers: [{ provide: User, useValue: { settings: { id: 3, areaId: 100 }, reloadArea } }],
  });
  await pass(8000);
  cart.plusQuantity(cart.lines['10']);
  await pass(1000);
  // Meanwhile, another device adds four more.
  quantity = 5;
  await pass(30_000);
  expect([quantity, requests.filter(({ data }) => data!.lines.length)]).toEqual([6, [expect.anything()]]);
});

it('switching to another cart of the shopper removes nothing from that cart', async () => {
  localStorage.setItem('serverCartId', '7');
  const answer = async ({ url }: { url: string }) => ({ cart: { id: Number(url.split('/').at(-1)), lines: [] } });
  const { requests, sync } = createCart({ config: standing, answer });
  await pass(1000);
  void sync.switchToCart(9);
  await pass(1000);
  expect(requests.filter(({ data }) => !data?.skipActiveProductsValidation)).toEqual([]);
  expect(requests.at(-1)!.url).toMatch(/9$/);
});
