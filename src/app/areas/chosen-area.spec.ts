import { TestBed } from '@angular/core/testing';
import { User } from '../account/user';
import { Config } from '../frame/config/config';
import type { Branch } from '../frame/config/types';
import { Destination } from '../frame/routing/destination';
import { ChosenArea, storedAreaId, storedBranchId } from './chosen-area';

afterEach(() => localStorage.clear());

const branches = [5, 6].map(id => ({
  id,
  isOnline: true,
  areas: [{ id: id * 100 }, { id: id * 100 + 1 }],
})) as Branch[];

const destination = { isAtOrGoingTo: (_screen: string) => false, nextArrival: async () => undefined };

/** `areaId` is the area in the shopper's account. */
function setUp(areaId?: number): ChosenArea {
  const providers = [
    { provide: Config, useValue: { retailer: { branches }, loginAsData: {} } },
    { provide: User, useValue: { settings: { areaId } } },
    { provide: Destination, useValue: destination },
  ];
  TestBed.configureTestingModule({ providers });
  return TestBed.inject(ChosenArea);
}

it.each<[string, own: string, isVisiting: boolean, areaId?: number]>([
  ['doesn’t count as the shopper’s own if they usually shop in another branch', '5', true],
  ['doesn’t count as the shopper’s own if they haven’t chosen a branch yet', '', true],
  ['counts as the shopper’s own if they have chosen it before', '6', false],
  ['counts as the shopper’s own on a new device if it is in their account', '', false, 600],
  ['doesn’t count as the shopper’s own on a new device if their account has another branch', '', true, 500],
])('a branch that a link has opened %s', (_, own, isVisiting, areaId) => {
  const chosen = setUp(areaId);
  localStorage.setItem('zentaroBranchId', own);
  chosen.isQueryBranch = true;
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['notices that the shopper has chosen another branch in another tab', '5', true],
  ['ignores that the shopper has chosen another retailer in another tab', '11', false],
  ['still has its branch after the device’s storage was cleared', '', false],
])('this tab %s', (_, own, isVisiting) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(false);
  localStorage.setItem('zentaroBranchId', own);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['also applies to this tab', false, '601', 601],
  ['doesn’t apply to this tab if the tabs show different branches', false, '500', 600],
  ['doesn’t apply to this tab if a link has opened this tab’s branch', true, '601', 600],
])('an area chosen in another tab %s', (_, isQueryBranch, stored, area) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  chosen.isQueryBranch = isQueryBranch;
  localStorage.setItem('zentaroBranchAreaId', stored);
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(area);
});

it('during the checkout, an area chosen in another tab doesn’t apply to this tab yet', async () => {
  const isAtOrGoingTo = vi.spyOn(destination, 'isAtOrGoingTo').mockReturnValue(true);
  let arrive: (value?: undefined) => void;
  vi.spyOn(destination, 'nextArrival').mockImplementation(() => new Promise(resolve => (arrive = resolve)));
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchAreaId', '601');
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(600);
  isAtOrGoingTo.mockReturnValue(false);
  arrive!();
  await vi.waitFor(() => expect(chosen.branchAreaId).toBe(601));
  vi.restoreAllMocks();
});

it('choosing an area also stores its branch, even if another tab has stored a different one', () => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchId', '5');
  localStorage.setItem('zentaroBranchAreaId', '500');
  chosen.makeBranchOwn();
  chosen.setBranch(branches[1]);
  expect([chosen.isVisiting, storedBranchId(), storedAreaId()]).toEqual([false, 6, 600]);
});

it('an area that the retailer has added since the app started doesn’t replace the current one during an order', () => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  chosen.setAreaOfOrder({ id: 699, name: 'New' });
  expect([chosen.branchAreaId, storedAreaId()]).toEqual([600, 600]);
  // If the shopper's own area no longer exists, it is cleared instead, so that the app asks for another.
  chosen.setBranchArea(699);
  expect([chosen.branchAreaId, storedAreaId()]).toEqual([0, 0]);
});
