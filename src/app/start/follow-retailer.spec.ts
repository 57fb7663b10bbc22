import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../areas/chosen-area';
import { DELIVERY_TYPES } from '../areas/enums';
import type { Finished } from '../frame/api/types';
import { Config } from '../frame/config/config';
import { Retailer } from '../frame/config/retailer';
import type { RetailerSettings } from '../frame/config/types';
import { Events } from '../frame/events';
import { onDevice } from '../frame/kept';
import { reloadOnRetailerChange } from './follow-retailer';
import { StartAfresh } from './start-afresh';

/** Returns the settings of a retailer with two branches, of which the given ones are open. */
const retailerWith = (...open: number[]) => {
  const areas = [{ id: 10, name: 'Haifa', deliveryTypeId: DELIVERY_TYPES.DELIVERY }];
  return { status: 2, branches: [1, 2].map(id => ({ id, areas, isOnline: open.includes(id) })) } as RetailerSettings;
};

const check = vi.fn();
const reloadUnlessBusy = vi.fn().mockResolvedValue(true);
let config: { retailer?: RetailerSettings };
let retailer: Partial<Retailer>;

/** The shopper's own branch is 1, but they are in branch 2. */
beforeEach(() => {
  vi.clearAllMocks();
  onDevice.setItem('zentaroBranchId', '1');
  config = {};
  retailer = { check };
  TestBed.configureTestingModule({
    providers: [
      { provide: ChosenArea, useValue: { branch: { id: 2 }, branchAreaId: 10 } },
      { provide: Config, useFactory: () => config },
      { provide: Retailer, useFactory: () => retailer },
      { provide: StartAfresh, useValue: { reloadUnlessBusy } },
    ],
  });
  TestBed.runInInjectionContext(reloadOnRetailerChange);
});
afterEach(() => onDevice.removeItem('zentaroBranchId'));

it.each([
  ['doesn’t reload if no branch opens or closes', [2], [2], []],
  ['reloads when the closed branch reopens, but not during an order', [2], [1, 2], [false]],
  ['reloads when the other branch also closes, even during an order', [2], [], [true]],
])('while another branch replaces the shopper’s closed one, the app %s', (_, before, after, starts) => {
  config.retailer = retailerWith(...before);
  Object.assign(retailer, { latestSettings: retailerWith(...after) });
  TestBed.inject(Events).emit('retailer.renewed', retailer.latestSettings!);
  expect(reloadUnlessBusy.mock.calls).toEqual(starts.map(isOver => [{ isOver }]));
});

it('checks after a server error whether the retailer has changed its settings', () => {
  const fail = () => TestBed.inject(Events).emit('qvApi.response', { status: 503 } as Finished);
  fail();
  expect(check).not.toHaveBeenCalled();
  config.retailer = retailerWith(1, 2);
  fail();
  expect(check).toHaveBeenCalledTimes(1);
});
