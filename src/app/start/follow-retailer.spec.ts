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
  ['doesn’t reload if the same branches are open', [2], [2], []],
  ['reloads if the shopper’s own branch has reopened, but not during the checkout', [2], [1, 2], [false]],
  ['reloads if the current branch has closed, even during the checkout', [2], [], [true]],
])('after loading the retailer’s settings again, the app %s', (_, before, after, starts) => {
  config.retailer = retailerWith(...before);
  Object.assign(retailer, { latestSettings: retailerWith(...after) });
  TestBed.inject(Events).emit('retailer.renewed', retailer.latestSettings!);
  expect(reloadUnlessBusy.mock.calls).toEqual(starts.map(isOver => [{ isOver }]));
});

it('loads the retailer’s settings again after an error of the back end', () => {
  const fail = () => TestBed.inject(Events).emit('qvApi.response', { status: 503 } as Finished);
  fail();
  expect(check).not.toHaveBeenCalled();
  config.retailer = retailerWith(1, 2);
  fail();
  expect(check).toHaveBeenCalledTimes(1);
});
