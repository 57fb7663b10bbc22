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

const destination = { isFor: (_screen: string) => false, arrival: async () => undefined };

/** The shopper's record may name their area. */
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
  ['another branch than the own one', '5', true],
  ['a branch, for who has none yet', '', true],
  ['the own branch', '6', false],
  ['the own branch, on a new device', '', false, 600],
  ['another branch, on a new device', '', true, 500],
])('a link to %s: the shopper only looks at it? %s', (_, own, isVisiting, areaId) => {
  const chosen = setUp(areaId);
  localStorage.setItem('zentaroBranchId', own);
  chosen.isQueryBranch = true;
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['moves to another branch', '5', true],
  ['shops at another retailer of the site', '11', false],
  ['empties the device', '', false],
])('who %s in another tab only looks at the branch here? %s', (_, own, isVisiting) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  expect(chosen.isVisiting).toBe(false);
  localStorage.setItem('zentaroBranchId', own);
  expect(chosen.isVisiting).toBe(isVisiting);
});

it.each([
  ['an area of the branch is there in all tabs', false, '601', 601],
  ['an area of another branch stays here until the tab loads anew', false, '500', 600],
  ['an area changes nothing where a link leads', true, '601', 600],
])('who chooses %s', (_, isQueryBranch, stored, area) => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  chosen.isQueryBranch = isQueryBranch;
  localStorage.setItem('zentaroBranchAreaId', stored);
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(area);
});

it('an order that is being placed keeps its area, though another is chosen in another tab, until the checkout is left', async () => {
  const isFor = vi.spyOn(destination, 'isFor').mockReturnValue(true);
  let arrive: (value?: undefined) => void;
  vi.spyOn(destination, 'arrival').mockImplementation(() => new Promise(resolve => (arrive = resolve)));
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchAreaId', '601');
  dispatchEvent(new StorageEvent('storage', { key: 'zentaroBranchAreaId' }));
  expect(chosen.branchAreaId).toBe(600);
  isFor.mockReturnValue(false);
  arrive!();
  await vi.waitFor(() => expect(chosen.branchAreaId).toBe(601));
  vi.restoreAllMocks();
});

it('who chooses an area of a branch from which they have moved away in another tab is at home there again', () => {
  const chosen = setUp();
  chosen.setBranch(branches[1]);
  chosen.setBranchArea(600);
  localStorage.setItem('zentaroBranchId', '5');
  localStorage.setItem('zentaroBranchAreaId', '500');
  chosen.endLink();
  chosen.setBranch(branches[1]);
  expect([chosen.isVisiting, storedBranchId(), storedAreaId()]).toEqual([false, 6, 600]);
});
