import { TestBed } from '@angular/core/testing';
import { Session } from '../account/session';
import { User } from '../account/user';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { Cart } from '../cart/cart';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Events } from '../frame/events';
import { ShopperArea } from './shopper-area';

it.each([
  ['a delivery area', { deliveryTypeId: 1, branch: { id: 3 } }, { deliveryTypeId: [1, 5], branchId: 3 }],
  ['a pickup point of the current branch', { deliveryTypeId: 2 }, { deliveryTypeId: [2], branchId: 4 }],
  ['a pickup point of an unknown branch', { deliveryTypeId: 2, branch: undefined }, { branchId: null }],
] as const)('when the shopper chooses %s, sends it to the back end', async (_, area, sent) => {
  const request = vi.fn(async (_request: { data: object }) => ({}));
  const known = { retailer: { settings: {} }, settings: {}, branch: { id: 4 }, getUserLoginData: () => ({ uid: 5 }) };
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      ...[BranchChoice, Cart, ChosenArea, Config, Session, User].map(provide => ({ provide, useValue: known })),
    ],
  });
  await TestBed.inject(ShopperArea).storeInAccount({ id: 10, name: 'Haifa', ...area });
  expect(request.mock.calls[0][0].data).toMatchObject({ ...sent, areaId: 10, cartId: null });
});

it.each([
  ['updates the delivery fee once the cart is synchronised', 10, 1],
  ['doesn’t update the delivery fee if the shopper has already chosen yet another area', 11, 0],
])('after a change of the area, %s', async (_, chosenLater, told) => {
  localStorage.setItem('serverCartId', '7');
  const request = vi.fn(async () => ({}));
  const validateDeliveryItemsLimit = vi.fn(async () => undefined);
  const cart = { total: {}, isSynced: false, isIdle: false, validateDeliveryItemsLimit };
  const chosen = { branch: { id: 3 }, branchAreaId: 9 };
  const changeBranch = async (_branch: number, area: number) => void (chosen.branchAreaId = area);
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: BranchChoice, useValue: { changeBranch } },
      { provide: Cart, useValue: cart },
      { provide: ChosenArea, useValue: chosen },
      ...[Config, Session, User].map(provide => ({ provide, useValue: {} })),
    ],
  });
  const moved = TestBed.inject(ShopperArea).switchArea({ id: 10, name: 'Haifa', deliveryTypeId: 1 });
  await new Promise(resolve => setTimeout(resolve));
  expect(request).not.toHaveBeenCalled();
  cart.isSynced = true;
  chosen.branchAreaId = chosenLater;
  TestBed.inject(Events).emit('cart.update.complete', {});
  await moved;
  expect(request).toHaveBeenCalledTimes(told);
  expect(validateDeliveryItemsLimit).toHaveBeenCalledTimes(told);
});

it('choosing an area loads a new cart if another device has ordered the current cart', async () => {
  localStorage.setItem('serverCartId', '7');
  const request = vi.fn().mockRejectedValue({ statusCode: 404, response: { error: 'Cart not found' } });
  const init = vi.fn(async () => ({}));
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: { init } },
      { provide: ChosenArea, useValue: { branch: { id: 3 } } },
      ...[BranchChoice, Config, Session, User].map(provide => ({ provide, useValue: {} })),
    ],
  });
  const area = TestBed.inject(ShopperArea);
  await area.setUserArea({ id: 10, name: 'Haifa', deliveryTypeId: 1 });
  expect(init).toHaveBeenCalledOnce();
  request.mockRejectedValue({ statusCode: 500 });
  await expect(area.setUserArea({ id: 10, name: 'Haifa', deliveryTypeId: 1 })).rejects.toEqual({ statusCode: 500 });
});
