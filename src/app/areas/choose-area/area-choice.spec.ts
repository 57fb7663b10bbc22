import { TestBed } from '@angular/core/testing';
import { ChosenArea } from '../chosen-area';
import { Cart } from '../../cart/cart';
import { Loading } from '../../frame/api/loading';
import { Config } from '../../frame/config/config';
import type { Area } from '../../frame/config/types';
import { BranchChoice } from '../branch-choice';
import { QvDeliveryAreasService } from '../delivery-areas';
import { ShopperArea } from '../shopper-area';
import type { IndexedArea } from '../types';
import { AreaChoice } from './area-choice';

const area = (id: number, branchId: number, { deliveryTypeId = 1, retailerId = 1 } = {}) =>
  ({ id, name: `Area ${id}`, deliveryTypeId, branch: { id: branchId }, retailer: { id: retailerId } }) as IndexedArea;

/** Sets up a returning shopper in branch 5. `order` records the steps of a change of area. */
function setUp({ isUsable = true, isExpress = false, cookieFails = false } = {}) {
  localStorage.clear();
  for (const key of ['userLoginData', 'zentaroExternalCheckoutData', 'serverCartId']) localStorage[key] = 'kept';
  const order: string[] = [];
  const step = (name: string) => vi.fn(async () => void order.push(name));
  const config = {
    retailerId: 1,
    retailer: { settings: { mobileExpressDelivery: `{"isActive":${isExpress}}` } },
    branch: { id: 5 } as ChosenArea['branch'],
    getBranchArea: () => area(50, 5),
    makeBranchOwn: () => undefined,
    setIsChosenArea: () => undefined,
    setLocalStorageItem: (key: string, value?: unknown) =>
      value ? localStorage.setItem(key, String(value)) : localStorage.removeItem(key),
    changeBranch: vi.fn(async (id: number, _area: number, _options: unknown) => {
      order.push(`change with ${Object.keys(localStorage).length} keys`);
      return id !== 5;
    }),
  };
  const findUsableBranch = (id: number) =>
    isUsable ? { id, areas: [{ id: id * 10 }, { id: id * 10 + 1 }] } : undefined;
  const setRetailerIdCookie = cookieFails ? () => Promise.reject(new Error('offline')) : step('cookie');
  TestBed.configureTestingModule({
    providers: [
      ...[ChosenArea, Config].map(provide => ({ provide, useValue: config })),
      { provide: BranchChoice, useValue: { findUsableBranch, changeBranch: config.changeBranch } },
      { provide: Cart, useValue: { init: step('cart') } },
      {
        provide: ShopperArea,
        useValue: {
          setUserArea: async ({ id }: Area) => void order.push(`area ${id}`),
          storeInAccount: async ({ id }: Area) => void order.push(`record ${id}`),
        },
      },
      { provide: QvDeliveryAreasService, useValue: { setRetailerIdCookie } },
      { provide: Loading, useValue: { counter: vi.fn() } },
    ],
  });
  return { choice: TestBed.inject(AreaChoice), config, order };
}

const stored = () => ({ ...localStorage });

it('saves the cart and the new area before the app reloads for another branch', async () => {
  const { choice, config, order } = setUp();
  expect(await choice.switchToArea(area(60, 6), { text: 'Haifa', hasExpress: true })).toBe(true);
  expect(order).toEqual(['cart', 'cookie', 'area 60', 'record 60', 'change with 6 keys']);
  expect(config.changeBranch).toHaveBeenCalledWith(6, 60, { typedArea: 'Haifa', newRetailerId: 1, leadsHome: true });
  expect(stored()).toMatchObject({
    userLoginData: 'kept',
    zentaroTypedAreaText: 'Haifa',
    zentaroBranchAreaId: '60',
    zentaroAreaSupportedExpressDelivery: 'true',
  });
});

it('saves an area that the app has chosen by default neither in the account nor as what the shopper typed', async () => {
  const { choice, order } = setUp();
  await choice.switchToArea(area(51, 5), { text: 'Zone North', isDefault: true });
  expect(order).toContain('area 51');
  expect(order).not.toContain('record 51');
  expect(stored()).not.toHaveProperty('zentaroTypedAreaText');
});

it('keeps the shopper’s area if the change to another branch fails', async () => {
  for (const problem of [{ isUsable: false }, { cookieFails: true }]) {
    TestBed.resetTestingModule();
    const { choice, config, order } = setUp(problem);
    const before = stored();
    await expect(choice.switchToArea(area(60, 6, { retailerId: 2 }), { text: 'Haifa' })).rejects.toThrow();
    expect(stored()).toEqual(before);
    expect(config.changeBranch).not.toHaveBeenCalled();
    expect(order).not.toContain('area 60');
  }
});

it('returns to the previous area if the shopper cancels the change before it is complete', async () => {
  const { choice, order } = setUp();
  const isWanted = () => !order.includes('area 51');
  await expect(choice.switchToArea(area(51, 5), {}, isWanted)).rejects.toThrow();
  expect(order).toEqual(['cart', 'cookie', 'area 51', 'area 50']);
});

it('choosing an area of another retailer logs the shopper out, but keeps their cart with its delivery fee', async () => {
  const { choice, order } = setUp();
  await choice.switchToArea(area(60, 6, { retailerId: 2 }));
  expect(order).not.toContain('area 60');
  expect(Object.keys(stored()).sort()).toEqual([
    'serverCartId',
    'zentaroAreaSupportedExpressDelivery',
    'zentaroBranchAreaId',
    'zentaroExternalCheckoutData',
    'zentaroModeToggle',
  ]);
});

it('choosing express delivery by another retailer filters no products in the current retailer’s shop', async () => {
  const { choice } = setUp({ isExpress: true });
  await choice.switchToArea(area(50, 5));
  await choice.switchToArea(area(60, 6, { deliveryTypeId: 5, retailerId: 2 }));
  expect(stored()).toMatchObject({ zentaroModeToggle: '2', 'zentaro-permanentFilters': '{"1":[]}' });
});

it('shows only products for express delivery while the shopper’s area is an express area', async () => {
  const { choice, config } = setUp({ isExpress: true });
  const express = area(50, 5, { deliveryTypeId: 5 });
  expect(await choice.switchToArea(express)).toBe(false);
  expect(stored()).toMatchObject({ zentaroModeToggle: '2', 'zentaro-permanentFilters': '{"1":[1088]}' });
  expect(config.branch?.foundExpressDeliveryArea).toBe(express);
  await choice.switchToArea(area(50, 5));
  expect(stored()).toMatchObject({ zentaroModeToggle: '1', 'zentaro-permanentFilters': '{"1":[]}' });
});
