import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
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

it('who has logged out and in again on their own phone still has the cart of the branch that they had chosen', async () => {
  Object.assign(localStorage, { zentaroBranchAreaId: '100', zentaroIsAreaChosen: 'true', zentaroIsAreaOwn: 'true' });
  const urls: string[] = [];
  const open = (uid: number) => {
    const settings = { id: uid, areaId: 200 };
    return createCart({
      locals: { userId: uid },
      config: standing,
      answer: async ({ url }) => (urls.push(url), {}),
      providers: [
        { provide: Session, useValue: { getUserLoginData: () => ({ uid }) } },
        { provide: User, useValue: { settings, getUserSettings: async () => settings } },
      ],
    });
  };
  open(3).events.emit('session.ended');
  localStorage.removeItem('zentaroIsAreaOwn');
  for (const uid of [3, 4]) {
    TestBed.resetTestingModule();
    urls.length = 0;
    open(uid);
    await pass(1000);
    expect(urls[0]).toContain(uid === 3 ? '/:bid/' : '/2/');
  }
});

const CHOSEN = { zentaroIsAreaChosen: 'true' };

it.each([
  ['is new to them', {}, 200, '2'],
  ['is new to them, as they are to the shop', {}, undefined, ':bid'],
  ['has another shopper’s area', CHOSEN, 200, '2'],
  ['has the area that they have chosen', { ...CHOSEN, zentaroIsAreaOwn: 'true' }, 200, ':bid'],
])('who logs in on a device that %s is asked for their cart where it is at home', async (_, kept, areaId, branch) => {
  Object.assign(localStorage, kept);
  // On a bad line their record can't be read at once.
  const user = { settings: {}, unread: { statusCode: 0 }, getKnownUserSettings: vi.fn() };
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
  // What this branch makes of it is asked without taking anything out.
  expect(requests.slice(1).map(({ data }) => data!.skipActiveProductsValidation)).toEqual(isAway ? [true] : []);
});
