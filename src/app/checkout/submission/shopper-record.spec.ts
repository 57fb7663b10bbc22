import { TestBed } from '@angular/core/testing';
import { PHONE_TYPES } from '../../account/enums';
import { Session } from '../../account/session';
import type { UserSettings } from '../../account/types';
import { User } from '../../account/user';
import { ChosenArea } from '../../areas/chosen-area';
import { ShopperArea } from '../../areas/shopper-area';
import { Api } from '../../frame/api/api';
import { getStoredDetails, storeDetails } from '../address/given-details';
import { DraftOrigin } from '../draft-origin';
import { ShopperRecord } from './shopper-record';
import type { OrderRequest } from './types';

const request = vi.fn(async (_request: { data: object }) => ({}));
const storeInAccount = vi.fn(async (_area: { id: number }) => ({}));

function recordOf(settings: UserSettings): ShopperRecord {
  const areas = [101, 102, 108].map(id => ({ id, name: `Area ${id}`, deliveryTypeId: id === 108 ? 3 : 1 }));
  const services = [
    [Api, { request }],
    [ChosenArea, { branch: { areas } }],
    [DraftOrigin, { acceptOwnChange: async () => undefined }],
    [Session, { getUserLoginData: () => ({ uid: 5 }) }],
    [ShopperArea, { storeInAccount }],
    [User, { settings }],
  ];
  TestBed.configureTestingModule({ providers: services.map(([provide, useValue]) => ({ provide, useValue })) });
  return TestBed.inject(ShopperRecord);
}

beforeEach(() => vi.clearAllMocks());

const typed = { customPhoneNumber: '1234567', areaCode: '050', countryCode: '972', phoneId: 4 };

it.each<[name: string, order: Partial<OrderRequest>, learnt: object, moves: number[]]>([
  [
    'gets the phone number, address and area of the delivery',
    { phoneNumber: '050', address: { id: 7, city: 'Haifa', isNewAddressVersion: true }, areaId: 102 },
    { phones: { 3: { phoneNumber: '050', typeVal: 3 } }, address: { id: 7, city: 'Haifa', externalPlaceId: null } },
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
  await recordOf({ areaId: 101 }).storeOrderDetails(order);
  expect(request.mock.calls[0][0].data).toMatchObject(learnt);
  expect(storeInAccount.mock.calls.map(([{ id }]) => id)).toEqual(moves);
});

const phones = [{ typeVal: PHONE_TYPES.MOBILE, phoneNumber: '052' }];
const addresses = [{ id: 7, text1: 'Herzl 5' }];

it.each<[name: string, settings: UserSettings, sent: string[]]>([
  ['phone number and address if it has neither', { phones: [], addresses: [] }, ['phones', 'address']],
  ['only the address if it has a mobile phone', { phones }, ['address']],
  [
    'only the phone number if it has an address',
    { phones: [{ typeVal: 1, phoneNumber: '03' }], addresses },
    ['phones'],
  ],
  ['nothing if it has both', { phones, addresses }, []],
])('before an order, the shopper’s account gets %s', async (_, settings, sent) => {
  storeDetails({ mobilePhone: {}, address: { typed: {}, begun: {} } }, 5);
  await recordOf(settings).completeAccount({ phoneNumber: '050', address: { city: 'Haifa' } });
  const { phones, address } = (request.mock.lastCall?.[0].data ?? {}) as { phones?: object; address?: object };
  expect(Object.entries({ phones, address }).flatMap(([name, value]) => (value ? name : []))).toEqual(sent);
  // If the shopper corrects them in the account later, the checkout has to use the new ones.
  const typed = getStoredDetails(5);
  expect([typed.mobilePhone, typed.address].map(each => !each)).toEqual([!!phones, !!address]);
});
