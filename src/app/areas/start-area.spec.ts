import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE, DELIVERY_TYPES } from './enums';
import { StoredArea, chooseStartArea } from './start-area';

const { ENTER_SITE, CART_ACTIVITY, NONE } = CHOOSE_AREA_EVENT;
const { TYPE_AREA, TYPE_GOOGLE_ADDRESS } = CHOOSE_AREA_MODE;
const { DELIVERY, PICKUP, SCAN_AND_GO } = DELIVERY_TYPES;

const area = (id: number, more: Partial<Area> = {}): Area => ({
  id,
  name: `area ${id}`,
  deliveryTypeId: DELIVERY,
  ...more,
});
const branch = (id: number, more: Partial<Branch> = {}): Branch => ({
  id,
  isOnline: true,
  areas: [area(id * 10)],
  ...more,
});
const zips = { names: [{ name: '1001' }, { name: '1002' }] };
const pickup = { deliveryTypeId: PICKUP };

interface Case {
  it: string;
  branches: Branch[];
  stored?: Partial<StoredArea>;
  event?: (typeof CHOOSE_AREA_EVENT)[keyof typeof CHOOSE_AREA_EVENT];
  mode?: (typeof CHOOSE_AREA_MODE)[keyof typeof CHOOSE_AREA_MODE];
  deliveryMethodDefault?: number | string;
  /** The expected branch id, area id and text. */
  gives: [branch?: number, area?: number, text?: string];
}

it.each<Case>([
  {
    it: 'asks when the stored branch is closed and several are open',
    branches: [branch(5, { isDisabled: true }), branch(6), branch(7)],
    stored: { branchId: 5 },
    gives: [],
  },
  {
    it: 'takes the first branch when the shopper is asked later',
    branches: [branch(5, { isOnline: false }), branch(6), branch(7)],
    event: CART_ACTIVITY,
    gives: [6],
  },
  {
    it: 'prefers the default branch',
    branches: [branch(6), branch(7, { isDefault: true })],
    event: CART_ACTIVITY,
    gives: [7],
  },
  {
    it: 'never asks a search engine',
    branches: [branch(6), branch(7)],
    stored: { isPrerender: true },
    gives: [6, 60, 'area 60'],
  },
  {
    it: 'keeps a stored branch without areas',
    branches: [branch(5, { areas: [] }), branch(6)],
    stored: { branchId: 5 },
    gives: [5],
  },
  {
    it: 'takes any branch when none is usable',
    branches: [branch(5, { isDisabled: true }), branch(6, { areas: [area(1, { deliveryTypeId: SCAN_AND_GO })] })],
    gives: [5],
  },
  {
    it: 'keeps the stored text when it is one of the area names',
    branches: [branch(5, { areas: [area(50, zips)] })],
    stored: { branchId: 5, branchAreaId: 50, branchAreaText: '1002' },
    gives: [5, 50, '1002'],
  },
  {
    it: 'replaces a stored text that the area no longer has',
    branches: [branch(5, { areas: [area(50, zips)] })],
    stored: { branchId: 5, branchAreaId: 50, branchAreaText: '9999' },
    gives: [5, 50, '1001'],
  },
  {
    it: 'calls the area by its own name where addresses are typed',
    branches: [branch(5, { areas: [area(50, zips)] })],
    mode: TYPE_GOOGLE_ADDRESS,
    stored: { branchId: 5, branchAreaId: 50, branchAreaText: '1002' },
    gives: [5, 50, 'area 50'],
  },
  {
    it: 'drops the area of another branch for the default one',
    branches: [branch(5, { areas: [area(50), area(51, { isDefault: true, ...zips })] })],
    event: NONE,
    stored: { branchId: 5, branchAreaId: 99, branchAreaText: 'gone' },
    gives: [5, 51, 'area 51'],
  },
  {
    it: 'chooses no pickup point unasked',
    branches: [branch(5, { areas: [area(50, pickup)] })],
    event: NONE,
    gives: [5],
  },
  {
    it: 'chooses a pickup point where the retailer wants the first area of any kind',
    branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
    event: NONE,
    deliveryMethodDefault: 1,
    gives: [5, 50, 'area 50'],
  },
  {
    it: 'prefers delivery to a vanished area over the first of any kind',
    branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
    event: NONE,
    deliveryMethodDefault: 1,
    stored: { branchAreaId: 99, branchAreaText: 'gone' },
    gives: [5, 51, 'area 51'],
  },
  {
    it: "doesn't take the setting's text for its number",
    branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
    event: NONE,
    deliveryMethodDefault: '1',
    gives: [5, 51, 'area 51'],
  },
  {
    it: 'follows an address that names a branch',
    branches: [branch(5), branch(6, { areas: [area(60, zips)] })],
    stored: { branchId: 5, branchAreaId: 50, branchAreaText: 'area 50', queryBranchId: 6 },
    gives: [6, 60, '1001'],
  },
  {
    it: 'stays in the stored branch when the address names a closed one',
    branches: [branch(5, { isOnline: false }), branch(6), branch(7)],
    stored: { branchId: 7, branchAreaId: 70, branchAreaText: 'area 70', queryBranchId: 5 },
    gives: [7, 70, 'area 70'],
  },
  {
    it: 'opens the only branch when the address names a closed one',
    branches: [branch(5, { isOnline: false }), branch(6)],
    stored: { queryBranchId: 5 },
    gives: [6, 60, 'area 60'],
  },
])(
  'chooses the branch and area when the app starts: $it',
  ({ branches, stored, event = ENTER_SITE, mode = TYPE_AREA, deliveryMethodDefault, gives }) => {
    const retailer: RetailerSettings = { id: 1, branches, settings: { deliveryMethodDefault } };
    const start = chooseStartArea(
      { branchId: 0, branchAreaId: null, branchAreaText: null, isPrerender: false, ...stored },
      { retailer, visible: branches, event, mode },
    );
    expect([start.branch?.id, start.branchAreaId, start.branchAreaText]).toEqual([
      ...gives,
      ...Array(3 - gives.length),
    ]);
    expect(start.isQueryBranch).toBe(stored?.queryBranchId !== undefined);
  },
);
