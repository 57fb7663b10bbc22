import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { AreaFinder } from '../../areas/area-finder';
import { BranchChoice } from '../../areas/branch-choice';
import { ChosenArea } from '../../areas/chosen-area';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { ShopperArea } from '../../areas/shopper-area';
import { Config } from '../../frame/config/config';
import { Reload } from '../../frame/reload';
import { getStoredDetails } from '../address/given-details';
import { OrderDraft } from '../order-draft';
import { AreaHandOver, HandedArea } from './area-hand-over';

it.each([
  [
    'if another retailer delivers to the address, tells only the web server, and offers the address there',
    2,
    [[2]],
    false,
  ],
  ['changes the area in the cart and the account if the same retailer delivers to the address', 1, [], true],
])('%s', async (_, retailerId, told, isChanged) => {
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
  // The app may not know the area, because the retailer has added it since the app started.
  const area = { id: 201, name: undefined, branchId: 9, retailerId } as HandedArea;
  const typed = { text1: 'Herzl 5', city: 'Haifa', phone: '0501234567' };
  TestBed.inject(OrderDraft).addressDetails = typed;
  await TestBed.inject(AreaHandOver).moveShopperTo(area, typed);
  expect(setRetailerIdCookie.mock.calls).toEqual(told);
  const sent = { ...area, name: 'Haifa', deliveryTypeId: 1 };
  expect(setUserArea.mock.calls).toEqual(isChanged ? [[sent, undefined]] : []);
  expect(changeBranch).toHaveBeenCalledOnce();
  // The shopper has another id in the other retailer's shop.
  const details = { address: { typed, begun: {} }, mobilePhone: { phoneNumber: typed.phone } };
  expect(getStoredDetails(502)).toEqual(told.length ? details : {});
});
