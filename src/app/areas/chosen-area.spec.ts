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
  ['a branch other than the shopper’s own', '5', true],
  ['a branch, for a shopper without a branch of their own', '', true],
  ['the shopper’s own branch', '6', false],
  ['the branch in the shopper’s account, on a new device', '', false, 600],
  ['a branch other than the one in the shopper’s account, on a new device', '', true, 500],
])('after a link to %s, isVisiting is $2', (_, own, isVisiting, areaId) => {
  const chosen = setUp(areaId);
  localStorage.setItem('zentaroBranchId', own);
  chosen.isQueryBranch = true;
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['moves to another branch', '5', true],
  ['moves to another retailer', '11', false],
  ['clears the device’s storage', '', false],
])('after the shopper %s in another tab, isVisiting is $2 in this tab', (_, own, isVisiting) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(false);
  localStorage.setItem('zentaroBranchId', own);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['this tab switches to the area if both tabs show the same branch', false, '601', 601],
  ['this tab keeps its area if the other tab shows another branch', false, '500', 600],
  ['this tab keeps its area if a link has opened its branch', true, '601', 600],
])('when the shopper chooses an area in another tab, %s', (_, isQueryBranch, stored, area) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  chosen.isQueryBranch = isQueryBranch;
  localStorage.setItem('zentaroBranchAreaId', stored);
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(area);
});

it('during the checkout, an area chosen in another tab applies only after the shopper has left the checkout', async () => {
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

it('choosing an area stores the branch of this tab, even if another tab has stored another branch before', () => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchId', '5');
  localStorage.setItem('zentaroBranchAreaId', '500');
  chosen.makeBranchOwn();
  chosen.setBranch(branches[1]);
  expect([chosen.isVisiting, storedBranchId(), storedAreaId()]).toEqual([false, 6, 600]);
});
