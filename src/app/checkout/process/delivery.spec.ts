import { TestBed } from '@angular/core/testing';
import { createCart, product } from '../../../testing/cart';
import { AddressPlace } from '../../areas/address-form/address-place';
import { AddressService } from '../../areas/address-service';
import { ChosenArea } from '../../areas/chosen-area';
import { ChooseAreaDialog } from '../../areas/choose-area-dialog';
import { QvDeliveryAreasService } from '../../areas/delivery-areas';
import { DeliveryMode } from '../../areas/delivery-mode';
import { QvDeliveryTimesService } from '../../areas/delivery-times';
import type { AreaTimes } from '../../areas/types';
import { CART_LINE_TYPES } from '../../cart/enums';
import { isFee } from '../../cart/line';
import { MDesign } from '../../frame/dialogs/m-design';
import { Orders } from '../../orders/orders';
import { OrderDraft } from '../order-draft';
import type { AddressDetails, TimesDetails } from '../types';
import { AreaHandOver } from './area-hand-over';
import { CheckoutDelivery } from './delivery';
import { SmallestOrder } from './smallest-order';

interface Setup {
  answer?: Partial<AreaTimes>;
  failure?: { statusCode: number; response?: object };
  retailer?: object;
  /** All retailers of the site. */
  retailers?: object[];
  settings?: object;
  user?: object;
  /** With null, the request for the last order fails. */
  isFirstOrder?: boolean | null;
  /** The response with the shopper's last order waits for this promise. */
  before?: Promise<void>;
  address?: AddressDetails;
  times?: TimesDetails;
  mode?: Partial<DeliveryMode>;
}

/** Creates the service for a checkout with an address and an empty cart. */
async function create({
  failure,
  retailer,
  retailers,
  settings,
  user,
  isFirstOrder,
  before,
  address,
  times,
  mode = {},
  ...setup
}: Setup = {}) {
  const area: AreaTimes = { id: 1, name: 'Here', deliveryTypeId: 1, ...setup.answer };
  const getTimes = vi.fn(async (_type: unknown, _query: object) => {
    if (failure && getTimes.mock.calls.length === 1) throw failure;
    return { area, times: {} };
  });
  const show = vi.fn(async () => undefined);
  const getLastOrder = async () => {
    await before;
    if (isFirstOrder === null) throw new Error('lost');
    return isFirstOrder ? null : { id: 1 };
  };
  const moveShopperTo = vi.fn(async () => false);
  const made = createCart({
    config: {
      branchAreaId: 2,
      multiRetailers: { retailers },
      setLocalStorageItem: () => undefined,
      retailer: { deliveryAreaMethod: 3, ...retailer, settings: { minimumOrderPrice: '0', ...settings } },
    },
    providers: [
      { provide: QvDeliveryTimesService, useValue: { getTimes } },
      { provide: QvDeliveryAreasService, useValue: { getChooseAreaMode: async () => 2 } },
      { provide: DeliveryMode, useValue: mode },
      { provide: ChooseAreaDialog, useValue: { show } },
      CheckoutDelivery,
      SmallestOrder,
      AddressPlace,
      { provide: AddressService, useValue: { isEnabledAddressSetting: async () => ({ isEnabled: false }) } },
      { provide: AreaHandOver, useValue: { moveShopperTo, isPossible: ({ branchId = 1 }) => branchId !== 9 } },
      { provide: Orders, useValue: { getLastOrder } },
    ],
  });
  Object.assign(made.user, { settings: user ?? {} });
  const draft = TestBed.inject(OrderDraft);
  draft.reset({
    method: 'delivery',
    addressDetails: { street: 'Herzl', houseNumber: '5', city: 'Haifa', text1: 'Dizengoff 1', ...address },
    timesDetails: times,
  });
  return { ...made, delivery: TestBed.inject(CheckoutDelivery), draft, getTimes, pass: moveShopperTo, show };
}

it('searches for slots by the street and house number that the shopper has typed', async () => {
  const { delivery, getTimes, draft } = await create();
  expect(await delivery.getDeliveryTimes()).toBeUndefined();
  expect(getTimes.mock.calls[0][1]).toMatchObject({ address: { text1: 'Herzl 5', city: 'Haifa' } });
  expect(draft.timesDetails).toMatchObject({ branchArea: { area: { id: 1 }, defaultSelected: false } });
});

it.each([
  [
    'says that the shop doesn’t deliver to the address',
    404,
    {},
    { msg: expect.stringContaining("we don't deliver to this address") },
  ],
  ['says that the address isn’t recognised', 400, {}, { msg: expect.stringContaining("didn't recognize") }],
  ['offers to switch to the branch that delivers to the address', 303, { branchName: 'North' }, {}],
  ['continues with the typed address', 300, { addresses: [] }, undefined],
  ['says that something went wrong', 500, {}, { msg: 'Something went wrong' }],
])('%s if the request for slots returns status %i', async (_, statusCode, response, expected) => {
  const { delivery } = await create({ failure: { statusCode, response } });
  expect(await delivery.getDeliveryTimes()).toEqual(expected);
});

it.each([
  ['the typed city if that is one of the area’s names', 'Nesher', 'Nesher'],
  ['the area’s first name if the typed city isn’t one of its names', 'Elsewhere', 'North'],
])('when the shopper switches to another retailer’s branch, the area dialog searches for %s', async (_, city, name) => {
  const areas = [{ id: 201, name: 'Up there', names: [{ name: 'North' }, { name: 'Nesher' }] }];
  const response = { branchName: 'Haifa', areas: [{ id: 201, branchId: 2, deliveryTypeId: 1 }] };
  const { delivery, show } = await create({
    failure: { statusCode: 303, response },
    retailers: [{ branches: [{}] }, { branches: [{ areas }] }],
    address: { city },
  });
  vi.spyOn(TestBed.inject(MDesign), 'confirm').mockResolvedValue(true);
  await delivery.getDeliveryTimes();
  expect(show).toHaveBeenCalledWith({ allowClosing: true, areaName: name, openPickup: false });
});

it.each([
  ['without a dialog if the retailer hides the names of its branches', false, 1, 0],
  ['only after a dialog if shoppers look up their address by zip code', true, 0, 1],
])('if another branch delivers to the address, switches to it %s', async (_, lookup, passed, asked) => {
  const { delivery, pass } = await create({
    failure: { statusCode: 303, response: { areas: [{ id: 201 }] } },
    settings: { isHiddenBranchName: true, autocompleteAddressField: lookup },
  });
  const confirm = vi.spyOn(TestBed.inject(MDesign), 'confirm').mockResolvedValue(false);
  await delivery.getDeliveryTimes();
  expect([pass, confirm].map(({ mock }) => mock.calls.length)).toEqual([passed, asked]);
});

it('opens no other step while the app reloads for another branch', async () => {
  const { delivery, pass } = await create({
    failure: { statusCode: 303, response: { areas: [{ id: 201 }] } },
    settings: { isHiddenBranchName: true },
  });
  pass.mockResolvedValue(true);
  const end = vi.fn();
  void delivery.getDeliveryTimes().then(end);
  await new Promise(resolve => setTimeout(resolve));
  expect([pass, end].map(({ mock }) => mock.calls.length)).toEqual([1, 0]);
});

it('says that the shop doesn’t deliver to the address if only a branch that the shopper can’t use does', async () => {
  const { delivery, pass } = await create({
    failure: { statusCode: 303, response: { areas: [{ id: 201, branchId: 9 }] } },
    settings: { isHiddenBranchName: true },
  });
  expect(await delivery.getDeliveryTimes()).toEqual({ msg: expect.stringContaining("we don't deliver") });
  expect(pass).not.toHaveBeenCalled();
});

it.each([
  ['the slots', false, QvDeliveryTimesService, 'getTimes', { statusCode: 303, response: { areas: [{ id: 201 }] } }],
  ['the retailer’s rules for addresses', false, AddressService, 'isEnabledAddressSetting', { isEnabled: false }],
  ['the rules for a search by zip code', true, AddressService, 'isEnabledAddressSetting', { isEnabled: false }],
])(
  'keeps the shopper’s current branch if they leave the checkout while %s load',
  async (_, lookup, service, name, answer) => {
    const { delivery, dialog, pass } = await create({
      failure: { statusCode: 303, response: { areas: [{ id: 201 }] } },
      settings: { isHiddenBranchName: true, autocompleteAddressField: lookup },
    });
    const ask = vi.spyOn(TestBed.inject<Record<string, () => Promise<unknown>>>(service as never), name);
    ask.mockImplementationOnce(async () => {
      TestBed.resetTestingModule();
      return 'statusCode' in answer ? Promise.reject(answer) : answer;
    });
    await delivery.getDeliveryTimes();
    expect([ask, pass, dialog].map(({ mock }) => mock.calls.length)).toEqual([1, 0, 0]);
  },
);

it.each([
  ['if the cart costs less than the minimum, shows an alert', 1],
  ['after the shopper has left the checkout, shows no alert about the minimum price', 0],
])('%s', async (_, told) => {
  let answer!: () => void;
  const before = new Promise<void>(resolve => (answer = resolve));
  const { delivery, dialog } = await create({ before, answer: { deliveryMinimumCost: 50 } });
  const found = delivery.getDeliveryTimes();
  await new Promise(resolve => setTimeout(resolve));
  if (!told) TestBed.resetTestingModule();
  answer();
  expect([await found, dialog.mock.calls.length]).toEqual([{}, told]);
});

it.each([
  ['the one that the shopper chooses', '2 Main St', '2 Main St'],
  ['the typed house number if the chosen one has none', 'Main St', 'Dizengoff 1'],
])('if several addresses match the typed one, the order gets %s', async (_, text1, line) => {
  const { delivery, dialog, draft, requests } = await create({
    failure: { statusCode: 300, response: { addresses: [{}] } },
    retailer: { deliveryAreaMethod: 4 },
  });
  const address = { text1, city: undefined, zipCode: undefined, lat: 40, lng: -74 };
  dialog.mockResolvedValue({ address, externalPlaceId: 'x' } as never);
  await delivery.getDeliveryTimes();
  expect(draft.addressDetails).toMatchObject({ text1: line, lat: 40, city: 'Haifa', zipCode: '' });
  expect(requests.filter(({ method }) => method === 'PATCH')).toEqual([]);
});

it.each([
  ['keeps a typed zip code', '55555', 'Akko', '55555'],
  ['keeps the zip code if the place is in the typed city', '10200', 'Haifa', '10200'],
  ['clears the account’s zip code if the place is in another city', '10200', 'Akko', ''],
])('if the maps service knows no zip code for the chosen place, %s', async (_, typed, city, zipCode) => {
  const { delivery, dialog, draft } = await create({
    address: { zipCode: typed },
    failure: { statusCode: 300, response: { addresses: [{}] } },
    retailer: { deliveryAreaMethod: 4 },
  });
  TestBed.inject(AddressPlace).storedAddress = { city: 'Haifa', zipCode: '10200' };
  dialog.mockResolvedValue({ address: { text1: '2 Main St', city, zipCode: undefined } } as never);
  await delivery.getDeliveryTimes();
  expect(draft.addressDetails).toMatchObject({ city, zipCode });
});

it('the shopper can continue with the slots already loaded if a request for new ones fails', async () => {
  const branchArea = { area: { id: 9, name: 'Old', deliveryTypeId: 1 as const } };
  const { delivery } = await create({ failure: { statusCode: 500 }, times: { branchArea } });
  expect(await delivery.getDeliveryTimes()).toBeUndefined();
});

it('if the address isn’t recognised, loads the slots again without an address', async () => {
  const branchArea = { area: { id: 9, name: 'Old', deliveryTypeId: 1 as const }, defaultSelected: true };
  const { delivery, draft } = await create({ failure: { statusCode: 400 }, times: { branchArea } });
  expect(await delivery.getDeliveryTimes()).toHaveProperty('msg');
  expect(draft.timesDetails?.branchArea).toMatchObject({ area: { id: 1 }, defaultSelected: true });
});

it.each<[string, Setup, boolean]>([
  ['shows an alert if the cart costs less than the area’s minimum', { answer: { deliveryMinimumCost: 60 } }, false],
  ['accepts a first order below the area’s minimum', { answer: { deliveryMinimumCost: 60 }, isFirstOrder: true }, true],
  [
    'accepts a cart below the area’s minimum if the last order can’t be loaded',
    { answer: { deliveryMinimumCost: 60 }, isFirstOrder: null },
    true,
  ],
  [
    'shows an alert if the cart costs less than the retailer’s minimum',
    { settings: { minimumOrderPrice: '60' } },
    false,
  ],
  [
    'accepts a cart below the retailer’s minimum if the shopper’s personal minimum is 0',
    { settings: { minimumOrderPrice: '60' }, user: { personalMinOrderLimit: 0 } },
    true,
  ],
  [
    'accepts an express order below the minimum for scheduled deliveries',
    {
      answer: {
        deliveryMinimumCost: 60,
        areas: [
          { id: 1, name: 'Here', deliveryTypeId: 1, deliveryMinimumCost: 60 },
          { id: 5, name: 'Here at once', deliveryTypeId: 5, times: { localDelivery: { 5: { id: 5, type: 5 } } } },
        ],
      },
      mode: { isOffered: true, isExpress: true },
    },
    true,
  ],
])('checks the minimum price of an order: %s', async (_, setup, mayGoOn) => {
  const { delivery, dialog } = await create(setup);
  const refusal = await delivery.getDeliveryTimes();
  expect([refusal, dialog.mock.calls.length]).toEqual(mayGoOn ? [undefined, 0] : [{}, 1]);
});

it('uses the shopper’s current area if it delivers to the address, otherwise the first area that does', async () => {
  // `times` may contain only the express slot.
  const all = { localDelivery: { 1: [] } };
  const slots = { times: { localDelivery: {} }, timesObject: { times: all } };
  const areas = [1, 2, 3].map(id => ({ id, name: `Area ${id}`, deliveryTypeId: 1 as const, ...slots }));
  const { delivery, draft } = await create({ answer: { areas } });
  await delivery.getDeliveryTimes();
  expect([draft.timesDetails?.branchArea?.area.id, delivery.areas.length]).toEqual([2, 3]);
  expect(draft.timesDetails?.branchArea?.times).toEqual(all);
  areas.splice(1, 1);
  await delivery.getDeliveryTimes();
  expect(draft.timesDetails?.branchArea?.area.id).toBe(1);
});

it.each([
  ['the shopper’s current area', [1, 2], false, 2],
  ['an area for scheduled delivery if the shopper wants that', [5, 1], false, 1],
  ['an area for express delivery if the shopper wants that', [1, 5], true, 5],
  ['an area for express delivery if there is no scheduled delivery', [5, 6], false, 5],
  ['an area for scheduled delivery if express delivery is fully booked', [7, 1], true, 1],
  ['a fully booked area if there is no other', [7, 7], true, 7],
])('of the areas that deliver to the address, chooses %s', async (_, ids, isExpress, id) => {
  const times = (id: number) => ({ localDelivery: { 5: { id, type: 5, isFull: id === 7 } as const } });
  const areas = ids.map(id => ({
    id,
    name: `Area ${id}`,
    deliveryTypeId: (id > 4 ? 5 : 1) as 1 | 5,
    times: times(id),
  }));
  const { delivery, draft } = await create({ answer: { areas }, mode: { isOffered: true, isExpress } });
  await delivery.getDeliveryTimes();
  expect([draft.timesDetails?.branchArea?.area.id, delivery.areas.length]).toEqual([id, 1]);
});

it('replaces the area’s delivery fee in the cart with the fee of the chosen slot', async () => {
  const area = { id: 1, name: 'Here', deliveryTypeId: 1 as const, deliveryProductId: 90 };
  const times: TimesDetails = { branchArea: { area } };
  const { delivery, cart, draft } = await create({ retailer: { serviceFeeProduct: { id: 80 } }, times });
  await cart.addLine({ product: product(1) });
  const fees = () =>
    Object.values(cart.lines)
      .filter(isFee)
      .map(({ type, product, quantity }) => [type, product.id, quantity]);
  const { DELIVERY, SERVICE_FEE } = CART_LINE_TYPES;
  const usual = [
    [SERVICE_FEE, 80, 1],
    [DELIVERY, 90, 1],
  ];
  await delivery.addDeliveryProduct();
  // Fees are added only after the cart has been loaded.
  await vi.waitFor(() => expect(fees()).toEqual(usual));
  draft.timesDetails!.deliveryTime = { id: 5, type: 1, deliveryTimeProductId: 91 };
  await Promise.all([delivery.addDeliveryProduct(), delivery.addDeliveryProduct()]);
  expect(fees().toSorted()).toEqual(
    [
      [SERVICE_FEE, 80, 1],
      [DELIVERY, 91, 1],
    ].toSorted(),
  );
});

it('names the only pickup point by its branch’s address, and others by their names', async () => {
  const area = { id: 2, name: 'Pickup', deliveryTypeId: 2 as const };
  const { delivery } = await create({ times: { branchArea: { area } } });
  Object.assign(TestBed.inject(ChosenArea), { branch: { location: 'Carmel 3', city: 'Haifa' } });
  // The points couldn't be loaded when the shopper came back to the checkout, so it may be one of several.
  expect(delivery.pickupPlace).toBe('Pickup');
  delivery.setAreaAndMode({ area, times: {} });
  expect(delivery.pickupPlace).toBe('Carmel 3, Haifa');
  delivery.setAreas([area, { ...area, id: 3 }]);
  expect(delivery.pickupPlace).toBe('Pickup');
});

it('a pickup at the only pickup point costs no delivery fee, even before a time is chosen', async () => {
  const { delivery, cart, draft } = await create();
  await cart.addLines([{ product: product(1) }, { type: CART_LINE_TYPES.DELIVERY, product: product(90) }]);
  draft.reset({ method: 'pickup' });
  delivery.setAreaAndMode({ area: { id: 1, name: 'Store', deliveryTypeId: 2 }, times: [] } as never);
  await delivery.addDeliveryProduct();
  await vi.waitFor(() => expect(Object.values(cart.lines).filter(isFee)).toEqual([]));
});

it('a slot chosen for a new order doesn’t change the delivery fee of an order being edited', async () => {
  const area = { id: 1, name: 'Here', deliveryTypeId: 1 as const, deliveryProductId: 90 };
  const { delivery, cart, draft } = await create({ times: { branchArea: { area } } });
  await cart.addLine({ product: product(1) });
  const fees = () =>
    Object.values(cart.lines)
      .filter(isFee)
      .map(({ product }) => product.id);
  await vi.waitFor(() => expect(fees()).toEqual([90]));
  cart.beginEdit(4);
  draft.timesDetails!.deliveryTime = { id: 5, type: 1, deliveryTimeProductId: 91 };
  await delivery.addDeliveryProduct();
  expect(fees()).toEqual([90]);
});
