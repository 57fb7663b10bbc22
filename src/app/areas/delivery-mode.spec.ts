import { TestBed } from '@angular/core/testing';
import { Config } from '../frame/config/config';
import type { Area } from '../frame/config/types';
import { PermanentFilters } from '../product/permanent-filters';
import { ChosenArea, storedAreaId } from './chosen-area';
import { DeliveryMode } from './delivery-mode';
import { findScheduledAndExpressAreas } from './next-slot';

const scheduled = { id: 10, name: 'Slow' } as Area;
const express = { id: 11, name: 'Fast' } as Area;

/** Sets up a shopper who has chosen an area. `isLinked`: the branch comes from a link, so nothing may be stored. */
function setUp({ mode = '', tags = '', isOffered = true, deliveryModeToggle = 1, isLinked = false }) {
  localStorage.clear();
  Object.assign(localStorage, { zentaroIsAreaChosen: 'true', zentaroBranchAreaId: '11' });
  if (mode) localStorage.setItem('zentaroModeToggle', mode);
  if (tags) localStorage.setItem('zentaro-permanentFilters', `{"1":[${tags}]}`);
  const mobileExpressDelivery = JSON.stringify({ isActive: isOffered, deliveryModeToggle });
  const setBranchArea = vi.fn();
  const setLocalStorageItem = (key: string, value: unknown) => isLinked || localStorage.setItem(key, String(value));
  const retailer = { settings: { mobileExpressDelivery } };
  const config = { retailer, branch: {}, isQueryBranch: isLinked, setBranchArea, setLocalStorageItem };
  TestBed.configureTestingModule({ providers: [ChosenArea, Config].map(provide => ({ provide, useValue: config })) });
  const delivery = TestBed.inject(DeliveryMode);
  const filters = () => JSON.parse(localStorage.getItem('zentaro-permanentFilters') ?? '{"1":[]}')['1'];
  return { delivery, filters, areas: () => setBranchArea.mock.calls.map(([id]) => id) };
}

it.each<[string, { isExpressSupported?: boolean; isOffered?: boolean; mode?: number; tags: number[]; area: number }]>([
  [
    'express delivery stays selected until its slot ends',
    { isExpressSupported: true, mode: 2, tags: [1088], area: 11 },
  ],
  ['express delivery stays selected while its slots aren’t known', { mode: 2, tags: [1088], area: 11 }],
  [
    'scheduled delivery replaces express delivery when the express slot has ended',
    { isExpressSupported: false, mode: 1, tags: [], area: 10 },
  ],
  [
    'scheduled delivery replaces express delivery if the shop no longer offers it',
    { isOffered: false, mode: undefined, tags: [], area: 10 },
  ],
])('%s', (_, { isExpressSupported, isOffered, mode, tags, area }) => {
  const { delivery, filters, areas } = setUp({ mode: '2', tags: '1088', isOffered });
  delivery.setFoundAreasAndMove({
    scheduled,
    express: isExpressSupported === false ? null : express,
    isExpressSupported,
  });
  expect([delivery.mode, filters(), areas().at(-1)]).toEqual([mode, tags, area]);
});

it.each([
  ['express delivery if that is the retailer’s default', { deliveryModeToggle: 2, isExpress: true }],
  ['scheduled delivery if the shopper has chosen it before', { mode: '1', deliveryModeToggle: 2, isExpress: false }],
  ['express delivery if the shop shows only express products', { mode: '1', tags: '1088', isExpress: true }],
  ['scheduled delivery if the shop shows other products', { tags: '5', isExpress: false }],
])('when the app starts, it selects %s', (_, { isExpress, ...setup }) => {
  const { delivery, filters } = setUp(setup);
  const before = filters();
  delivery.applyInitialMode();
  expect(delivery.isExpress).toBe(isExpress);
  expect(filters()).toEqual(isExpress ? [1088] : before);
});

it('if express delivery is selected at the start, the app also selects the branch’s express area', () => {
  const { delivery, areas } = setUp({ deliveryModeToggle: 2 });
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([]);
  delivery.applyInitialMode();
  expect(areas()).toEqual([11]);
});

it('in a branch that a link has opened, a newly chosen delivery mode applies, but isn’t stored', () => {
  const { delivery, filters } = setUp({ mode: '1', isLinked: true });
  delivery.setModeAndArea(2);
  expect([delivery.mode, localStorage.getItem('zentaroModeToggle'), filters()]).toEqual([2, '1', []]);
  expect(TestBed.inject(PermanentFilters).productTags).toEqual([1088]);
  localStorage.removeItem('zentaroModeToggle');
  expect(delivery.mode).toBeUndefined();
});

it('a link to a branch without express delivery doesn’t change the stored delivery mode', () => {
  const { delivery, filters } = setUp({ mode: '2', tags: '1088', isLinked: true });
  delivery.setFoundAreasAndMove({ scheduled, express: null, isExpressSupported: false });
  expect([delivery.isExpress, TestBed.inject(PermanentFilters).productTags]).toEqual([false, []]);
  expect([localStorage.getItem('zentaroModeToggle'), filters()]).toEqual(['2', [1088]]);
  expect(localStorage.getItem('zentaroAreaSupportedExpressDelivery')).toBeNull();
});

it('choosing scheduled delivery also selects an area for it as soon as one is found', () => {
  const { delivery, areas } = setUp({ mode: '2' });
  delivery.setModeAndArea(1);
  expect(areas()).toEqual([]);
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([10]);
});

it('doesn’t select a newly found express area if the shopper has returned to scheduled delivery', () => {
  const { delivery, areas } = setUp({ mode: '1' });
  delivery.setModeAndArea(2);
  delivery.setMode(1);
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([]);
});

it('switching from express back to scheduled delivery returns to the previous pickup point', () => {
  const { delivery } = setUp({ mode: '1' });
  localStorage.setItem('zentaroBranchAreaId', '10');
  const answers = [1, 2].map(type => {
    const ids = type === 1 ? [9, 8] : [7, 10];
    return { areas: ids.map(id => ({ id, deliveryTypeId: type, times: { localDelivery: {} } })) };
  });
  const find = (all: unknown[] = answers) =>
    findScheduledAndExpressAreas(all as never, storedAreaId(), delivery.areaIdBeforeExpress).scheduled;
  // While the shopper is at a pickup point, the response contains only that point.
  const alone = [answers[0], { id: 10, deliveryTypeId: 2 }];
  delivery.setFoundAreasAndMove({ scheduled: find(alone), express, isExpressSupported: true });
  delivery.setModeAndArea(2);
  localStorage.setItem('zentaroBranchAreaId', '11');
  expect(find()?.id).toBe(10);
  // The shopper has moved to another express area.
  localStorage.setItem('zentaroBranchAreaId', '12');
  expect(find()?.id).toBe(9);
});
