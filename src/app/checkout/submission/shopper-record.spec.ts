import { TestBed } from '@angular/core/testing';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperArea } from '../../areas/shopper-area';
import { Api } from '../../frame/api/api';
import { ShopperRecord } from './shopper-record';
import type { OrderRequest } from './types';

const typed = { customPhoneNumber: '1234567', areaCode: '050', countryCode: '972', phoneId: 4 };

it.each<[name: string, order: Partial<OrderRequest>, learnt: object, moves: number[]]>([
  [
    'gets the phone number, address and area of the delivery',
    { phoneNumber: '050', address: { id: 7, city: 'Haifa', isNewAddressVersion: true }, areaId: 102 },
    { phones: { 3: { phoneNumber: '050', typeVal: 3 } }, address: { id: 7, city: 'Haifa' } },
    [102],
  ],
  [
    'keeps its address and area if the order is picked up in the same area',
    { areaId: 101 },
    { address: undefined },
    [],
  ],
  ['keeps its area if the shopper has bought in a branch with Pick & Go', { areaId: 108 }, {}, []],
  [
    'gets area code and number separately if the retailer has rules for phone numbers',
    { customPhoneValidation: true, phoneNumber: '972', phoneNumberObject: typed },
    { phones: { 3: { ...typed, phoneNumber: '0501234567', typeVal: 3 } } },
    [],
  ],
])('after an order, the shopper’s account %s', async (_, order, learnt, moves) => {
  const request = vi.fn(async (_request: { data: object }) => ({}));
  const storeInAccount = vi.fn(async (_area: { id: number }) => ({}));
  const areas = [101, 102, 108].map(id => ({ id, name: `Area ${id}`, deliveryTypeId: id === 108 ? 3 : 1 }));
  const services = [
    [Api, { request }],
    [ChosenArea, { branch: { areas } }],
    [Session, { getUserLoginData: () => ({ uid: 5 }) }],
    [ShopperArea, { storeInAccount }],
    [User, { settings: { areaId: 101 } }],
  ];
  TestBed.configureTestingModule({ providers: services.map(([provide, useValue]) => ({ provide, useValue })) });
  await TestBed.inject(ShopperRecord).storeOrderDetails(order);
  expect(request.mock.calls[0][0].data).toMatchObject(learnt);
  expect(storeInAccount.mock.calls.map(([{ id }]) => id)).toEqual(moves);
});
