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
  ['different branch', '5', true],
  ['no branch of their own', '', true],
  ['not for their own branch', '6', false],
  ['new device, but not for the branch in their account', '', false, 600],
  ['new device, different branch than in their account', '', true, 500],
])('notices that a link has opened another branch than the shopper’s own (%s)', (_, own, isVisiting, areaId) => {
  const chosen = setUp(areaId);
  localStorage.setItem('zentaroBranchId', own);
  chosen.isQueryBranch = true;
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['another branch of the retailer', '5', true],
  ['not for another retailer', '11', false],
  ['not if the device’s storage is cleared', '', false],
])('notices in this tab that another tab has changed the shopper’s branch (%s)', (_, own, isVisiting) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(false);
  localStorage.setItem('zentaroBranchId', own);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['same branch', false, '601', 601],
  ['not if the tabs show different branches', false, '500', 600],
  ['not if a link has opened this tab’s branch', true, '601', 600],
])('an area chosen in another tab also applies to this tab (%s)', (_, isQueryBranch, stored, area) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  chosen.isQueryBranch = isQueryBranch;
  localStorage.setItem('zentaroBranchAreaId', stored);
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(area);
});

it('an area chosen in another tab doesn’t apply to this tab until the shopper leaves the checkout', async () => {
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

it('choosing an area stores this tab’s branch, even if another tab has stored a different one', () => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchId', '5');
  localStorage.setItem('zentaroBranchAreaId', '500');
  chosen.makeBranchOwn();
  chosen.setBranch(branches[1]);
  expect([chosen.isVisiting, storedBranchId(), storedAreaId()]).toEqual([false, 6, 600]);
});
