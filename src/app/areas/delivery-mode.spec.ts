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

it.each([
  { name: 'open slot', isExpressSupported: true, mode: 2, tags: [1088], area: 11 },
  { name: 'unknown availability', mode: 2, tags: [1088], area: 11 },
  { name: 'no open slot: scheduled delivery', isExpressSupported: false, mode: 1, tags: [], area: 10 },
  { name: 'no longer offered: scheduled delivery', isOffered: false, mode: undefined, tags: [], area: 10 },
])('keeps express mode only while it is available ($name)', ({ isExpressSupported, isOffered, mode, tags, area }) => {
  const { delivery, filters, areas } = setUp({ mode: '2', tags: '1088', isOffered });
  delivery.setFoundAreasAndMove({
    scheduled,
    express: isExpressSupported === false ? null : express,
    isExpressSupported,
  });
  expect([delivery.mode, filters(), areas().at(-1)]).toEqual([mode, tags, area]);
});

it.each([
  { name: 'express if it is the default', deliveryModeToggle: 2, isExpress: true },
  { name: 'scheduled if the shopper has chosen it', mode: '1', deliveryModeToggle: 2, isExpress: false },
  { name: 'express if express products are shown', mode: '1', tags: '1088', isExpress: true },
  { name: 'scheduled if other products are shown', tags: '5', isExpress: false },
])('selects the delivery mode when the app starts: $name', ({ isExpress, ...setup }) => {
  const { delivery, filters } = setUp(setup);
  const before = filters();
  delivery.applyInitialMode();
  expect(delivery.isExpress).toBe(isExpress);
  expect(filters()).toEqual(isExpress ? [1088] : before);
});

it('if the app starts in express mode, it selects the branch’s express area', () => {
  const { delivery, areas } = setUp({ deliveryModeToggle: 2 });
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([]);
  delivery.applyInitialMode();
  expect(areas()).toEqual([11]);
});

it('in a branch that a link has opened, the chosen delivery mode isn’t stored', () => {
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

it('choosing a delivery mode selects the matching area as soon as the app has found it', () => {
  const { delivery, areas } = setUp({ mode: '2' });
  delivery.setModeAndArea(1);
  expect(areas()).toEqual([]);
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([10]);
});

it('doesn’t select the express area if the shopper has meanwhile returned to scheduled delivery', () => {
  const { delivery, areas } = setUp({ mode: '1' });
  delivery.setModeAndArea(2);
  delivery.setMode(1);
  delivery.setFoundAreasAndMove({ scheduled, express, isExpressSupported: true });
  expect(areas()).toEqual([]);
});

it('after express delivery, finds the shopper’s previous area or pickup point again', () => {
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
