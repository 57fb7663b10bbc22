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
  branches: Branch[];
  stored?: Partial<StoredArea>;
  event?: (typeof CHOOSE_AREA_EVENT)[keyof typeof CHOOSE_AREA_EVENT];
  mode?: (typeof CHOOSE_AREA_MODE)[keyof typeof CHOOSE_AREA_MODE];
  deliveryMethodDefault?: number | string;
  /** The expected branch id, area id and text. */
  gives: [branch?: number, area?: number, text?: string];
}

it.each<[string, Case]>([
  [
    'no branch if the shopper’s last one is closed and there are several others',
    { branches: [branch(5, { isDisabled: true }), branch(6), branch(7)], stored: { branchId: 5 }, gives: [] },
  ],
  [
    'the first available branch if the shop asks for an area only with the first product',
    { branches: [branch(5, { isOnline: false }), branch(6), branch(7)], event: CART_ACTIVITY, gives: [6] },
  ],
  [
    'the retailer’s default branch',
    { branches: [branch(6), branch(7, { isDefault: true })], event: CART_ACTIVITY, gives: [7] },
  ],
  [
    'the first branch and area for a search engine',
    { branches: [branch(6), branch(7)], stored: { isPrerender: true }, gives: [6, 60, 'area 60'] },
  ],
  [
    'the shopper’s last branch even if it has no areas',
    { branches: [branch(5, { areas: [] }), branch(6)], stored: { branchId: 5 }, gives: [5] },
  ],
  [
    'the first branch even if no branch is available',
    {
      branches: [branch(5, { isDisabled: true }), branch(6, { areas: [area(1, { deliveryTypeId: SCAN_AND_GO })] })],
      gives: [5],
    },
  ],
  [
    'the shopper’s last area with the name that they entered',
    {
      branches: [branch(5, { areas: [area(50, zips)] })],
      stored: { branchId: 5, branchAreaId: 50, branchAreaText: '1002' },
      gives: [5, 50, '1002'],
    },
  ],
  [
    'the shopper’s last area with another name if the one that they entered is gone',
    {
      branches: [branch(5, { areas: [area(50, zips)] })],
      stored: { branchId: 5, branchAreaId: 50, branchAreaText: '9999' },
      gives: [5, 50, '1001'],
    },
  ],
  [
    'the shopper’s last area with its main name if shoppers enter an address',
    {
      branches: [branch(5, { areas: [area(50, zips)] })],
      mode: TYPE_GOOGLE_ADDRESS,
      stored: { branchId: 5, branchAreaId: 50, branchAreaText: '1002' },
      gives: [5, 50, 'area 50'],
    },
  ],
  [
    'the default area if the branch no longer has the shopper’s last one',
    {
      branches: [branch(5, { areas: [area(50), area(51, { isDefault: true, ...zips })] })],
      event: NONE,
      stored: { branchId: 5, branchAreaId: 99, branchAreaText: 'gone' },
      gives: [5, 51, 'area 51'],
    },
  ],
  [
    'no area if the branch has only a pickup point',
    { branches: [branch(5, { areas: [area(50, pickup)] })], event: NONE, gives: [5] },
  ],
  [
    'a pickup point if it is the branch’s first area and the settings allow that',
    {
      branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
      event: NONE,
      deliveryMethodDefault: 1,
      gives: [5, 50, 'area 50'],
    },
  ],
  [
    'a delivery area if the shopper’s last area no longer exists',
    {
      branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
      event: NONE,
      deliveryMethodDefault: 1,
      stored: { branchAreaId: 99, branchAreaText: 'gone' },
      gives: [5, 51, 'area 51'],
    },
  ],
  [
    'a delivery area if the setting for pickup points is a text, not a number',
    {
      branches: [branch(5, { areas: [area(50, pickup), area(51)] })],
      event: NONE,
      deliveryMethodDefault: '1',
      gives: [5, 51, 'area 51'],
    },
  ],
  [
    'the branch in the URL',
    {
      branches: [branch(5), branch(6, { areas: [area(60, zips)] })],
      stored: { branchId: 5, branchAreaId: 50, branchAreaText: 'area 50', queryBranchId: 6 },
      gives: [6, 60, '1001'],
    },
  ],
  [
    'the shopper’s last branch if the branch in the URL is closed',
    {
      branches: [branch(5, { isOnline: false }), branch(6), branch(7)],
      stored: { branchId: 7, branchAreaId: 70, branchAreaText: 'area 70', queryBranchId: 5 },
      gives: [7, 70, 'area 70'],
    },
  ],
  [
    'the only available branch if the branch in the URL is closed',
    { branches: [branch(5, { isOnline: false }), branch(6)], stored: { queryBranchId: 5 }, gives: [6, 60, 'area 60'] },
  ],
])(
  'when the app starts, it selects %s',
  (_, { branches, stored, event = ENTER_SITE, mode = TYPE_AREA, deliveryMethodDefault, gives }) => {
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
