import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { AreaFinder } from '../../areas/area-finder';
import { BranchChoice } from '../../areas/branch-choice';
import { ChosenArea } from '../../areas/chosen-area';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { ShopperArea } from '../../areas/shopper-area';
import { Config } from '../../frame/config/config';
import { Reload } from '../../frame/reload';
import { AreaHandOver } from './area-hand-over';

it.each([
  ['tells only the web server if another retailer delivers to the address', 2, [[2]], 0],
  ['changes the area in the cart and the account if the same retailer delivers to the address', 1, [], 1],
])('%s', async (_, retailerId, told, changes) => {
  const setUserArea = vi.fn(async () => undefined);
  const setRetailerIdCookie = vi.fn(async () => undefined);
  const changeBranch = vi.fn(async () => true);
  const provide = (token: unknown, useValue: object) => ({ provide: token, useValue });
  TestBed.configureTestingModule({
    providers: [
      provide(AreaFinder, { filterDeliveryAreas: async () => ({}) }),
      provide(BranchChoice, { changeBranch }),
      provide(ChosenArea, { makeBranchOwn: () => undefined, setLocalStorageItem: () => undefined }),
      provide(Config, { retailerId: 1, multiRetailers: {} }),
      provide(QvDeliveryAreasService, { setRetailerIdCookie }),
      provide(Reload, { clearLocalStorage: () => undefined }),
      provide(Session, { getUserLoginData: () => undefined }),
      provide(ShopperArea, { setUserArea }),
    ],
  });
  const area = { id: 201, branchId: 9, retailerId, deliveryTypeId: 1 } as const;
  await TestBed.inject(AreaHandOver).moveShopperTo(area, { text1: 'Herzl 5', city: 'Haifa' });
  expect(setRetailerIdCookie.mock.calls).toEqual(told);
  expect(setUserArea).toHaveBeenCalledTimes(changes);
  expect(changeBranch).toHaveBeenCalledOnce();
});
