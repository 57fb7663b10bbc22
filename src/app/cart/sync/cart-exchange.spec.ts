import { User } from '../../account/user';
import { createCart } from '../../../testing/cart';

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);

/** Two branches, and who stands in the first. */
const branches = [1, 2].map(id => ({ id, isOnline: true, areas: [{ id: id * 100 }] }));
const standing = { branch: branches[0], branchAreaId: 100, ownBranchId: 1, retailer: { settings: {}, branches } };

beforeEach(() => {
  localStorage.clear();
  vi.useFakeTimers();
});
afterEach(() => vi.useRealTimers());

it.each([
  ['is only looked at', { isVisiting: true, ownBranchId: 2 }],
  ['the shop has taken for who has yet to choose an area', { branchAreaId: 0 }],
])(
  'a branch that %s takes nothing out of the cart that it doesn’t sell, until the shopper orders there',
  async (_, config) => {
    localStorage.setItem('serverCartId', '7');
    const { cart, requests, state } = createCart({
      config: { ...standing, ...config },
      answer: async () => ({ cart: { id: 7, lines: [] } }),
    });
    await pass(1000);
    state.includes.mockReturnValue(true);
    await cart.init();
    const checked = requests.map(({ data }) => !data!.skipActiveProductsValidation && !data!.excludeCouponValidation);
    expect(checked).toEqual([false, true]);
  },
);

const CHOSEN = { zentaroIsAreaChosen: 'true' };

it.each([
  ['is new to them', {}, 200, '2'],
  ['is new to them, as they are to the shop', {}, undefined, ':bid'],
  ['has another shopper’s area', CHOSEN, 200, '2'],
  ['has the area that they have chosen', { ...CHOSEN, zentaroIsAreaOwn: 'true' }, 200, ':bid'],
])('who logs in on a device that %s is asked for their cart where it is at home', async (_, kept, areaId, branch) => {
  Object.assign(localStorage, kept);
  const settings = { id: 3, areaId };
  const { requests } = createCart({
    locals: { userId: 3 },
    config: standing,
    answer: async () => ({ cart: { id: 7, lines: [] } }),
    providers: [{ provide: User, useValue: { settings, getUserSettings: async () => settings } }],
  });
  await pass(1000);
  const isAway = branch !== ':bid';
  expect(requests[0].url).toContain(`/branches/${branch}/carts`);
  // What this branch makes of it is asked without taking anything out.
  expect(requests.slice(1).map(({ data }) => data!.skipActiveProductsValidation)).toEqual(isAway ? [true] : []);
});
