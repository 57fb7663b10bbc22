import { TestBed } from '@angular/core/testing';
import { BranchChoice } from './branch-choice';
import { ChosenArea } from './chosen-area';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { ShopperArea } from './shopper-area';

it.each([
  ['a delivery area', { deliveryTypeId: 1, branch: { id: 3 } }, { deliveryTypeId: [1, 5], branchId: 3 }],
  ['a pickup point', { deliveryTypeId: 2 }, { deliveryTypeId: [2], branchId: null }],
] as const)('tells the back end of %s', async (_, area, sent) => {
  const request = vi.fn(async (_request: { data: object }) => ({}));
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      ...[BranchChoice, ChosenArea, Config].map(provide => ({ provide, useValue: { retailer: { settings: {} } } })),
    ],
  });
  await TestBed.inject(ShopperArea).setUserArea({ id: 10, name: 'Haifa', ...area }, 5);
  expect(request.mock.calls[0][0].data).toMatchObject({ ...sent, areaId: 10, cartId: null });
});
