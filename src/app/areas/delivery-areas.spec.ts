import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import type { Area, Branch, RetailerSettings } from '../frame/config/types';
import { RETAILER_STATUSES } from '../frame/enums';
import { addressComponentsToQvAddress } from './address-parts';
import { AreaFinder } from './area-finder';
import { getAreaAddressText } from './area-text';
import { QvDeliveryAreasService } from './delivery-areas';
import { CHOOSE_AREA_EVENT, CHOOSE_AREA_MODE, DELIVERY_AREA_METHODS, DELIVERY_TYPES } from './enums';

const { TYPE_AREA, TYPE_GOOGLE_ADDRESS, CHOOSE_RETAILER } = CHOOSE_AREA_MODE;
const { DELIVERY, PICKUP, SCAN_AND_GO } = DELIVERY_TYPES;

const names = (...all: string[]) => ({ names: all.map(name => ({ name })) });
const area = (id: number, more: Partial<Area> = {}): Area => ({
  id,
  name: `area ${id}`,
  deliveryTypeId: DELIVERY,
  ...more,
});
const branch = (id: number, areas: Area[], more: Partial<Branch> = {}): Branch => ({
  id,
  name: `branch ${id}`,
  isOnline: true,
  areas,
  ...more,
});
const retailer = (id: number, branches: Branch[], more: Partial<RetailerSettings> = {}): RetailerSettings => ({
  id,
  branches,
  settings: {},
  ...more,
});

const request = vi.fn();

function service(retailers: RetailerSettings[], organizationBranches: number[] | null = null): QvDeliveryAreasService {
  TestBed.configureTestingModule({ providers: [{ provide: Api, useValue: { request } }] });
  const areas = TestBed.inject(QvDeliveryAreasService);
  areas.setRetailerConfigurations(retailers[0]);
  areas.setMultiRetailers(retailers);
  areas.setOrganizationBranches(organizationBranches);
  return areas;
}

function search(...shops: Parameters<typeof service>): AreaFinder {
  service(...shops);
  return TestBed.inject(AreaFinder);
}

beforeEach(() => void request.mockReset());

describe('searching areas by name', () => {
  const town = retailer(1, [
    branch(1, [
      area(10, names('Haifa', '3100', 'HAIFA')),
      area(11, { ...names('haifa'), deliveryTypeId: PICKUP }),
      area(12, { name: 'Acre' }),
      area(13, { name: 'Nowhere', deliveryTypeId: SCAN_AND_GO }),
    ]),
    branch(2, [area(20, { name: 'Closed' })], { isDisabled: true }),
    branch(3, [area(30, { name: 'Canteen' })], { isInstitutional: true }),
  ]);
  const closed = retailer(2, [branch(4, [area(40, { name: 'Haifa Bay' })])], {
    status: RETAILER_STATUSES.IN_MAINTENANCE,
  });

  it('suggests the names that contain the typed text, in alphabetical order', async () => {
    const areas = search([town, closed]);
    expect(await areas.autoCompleteDeliveryAreas(TYPE_AREA, '')).toEqual(['3100', 'Acre', 'Haifa']);
    expect(await areas.autoCompleteDeliveryAreas(TYPE_AREA, 'AI')).toEqual(['Haifa']);
    expect(await areas.autoCompleteDeliveryAreas(TYPE_AREA, 'A’I')).toEqual(['Haifa']);
  });

  it.each([
    ['Málaga', 'malaga'],
    ['Saint-Étienne', 'saint etienne'],
    ['L’Hospitalet', "l'hosp"],
    ['Королёв', 'королев'],
    ['6100', '٦١٠'],
    ['Tel Aviv', 'tel'],
  ])('suggests only %s for “%s”', async (name, typed) => {
    const areas = search([retailer(1, [branch(1, [area(1, { name }), area(2, { name: 'Beit El' })])])]);
    expect(await areas.autoCompleteDeliveryAreas(TYPE_AREA, typed)).toEqual([name]);
  });

  it('suggests at most eight names', async () => {
    const areas = search([retailer(1, [branch(1, [area(1, names(...'abcdefghij'))])])]);
    expect(await areas.autoCompleteDeliveryAreas(TYPE_AREA, '')).toEqual([...'abcdefgh']);
  });

  it.each([
    ['a delivery area, but no pickup point, by one of its names', 'haifa', [10]],
    ['an area by its main name', 'AREA 10', [10]],
    ['an area that has only one name', 'acre', [12]],
    ['an area even if its name is typed with other spaces and apostrophes', '3 1’00', [10]],
    ['no area that is only for shopping in a branch', 'nowhere', []],
    ['no area if nothing is typed', '', []],
  ])('finds %s', async (_, text, ids) => {
    const found = await search([town]).filterDeliveryAreas(TYPE_AREA, text);
    expect(found.areas.map(({ id }) => id)).toEqual(ids);
  });

  it('offers the members of an organisation only areas of branches that they may use', async () => {
    const found = await search([town], [2, 3]).getAreas();
    expect(found.map(({ id }) => id)).toEqual([30]);
  });
});

describe('searching areas by address', () => {
  const retailers = [retailer(1, [branch(1, [area(10)])]), retailer(2, [branch(2, [area(20), area(21)])])];

  it('in a shop with several retailers, finds the one that delivers to the address', async () => {
    request.mockImplementation(({ url }) =>
      url.includes('retailers/1/')
        ? Promise.reject({ statusCode: 404 })
        : Promise.resolve({
            areas: [{ id: 21, times: [{ isFull: true }] }, { id: 99 }],
            addressComponents: [{ types: ['street_number'], long_name: '5' }],
          }),
    );
    const found = await search(retailers).filterDeliveryAreas(TYPE_GOOGLE_ADDRESS, 'Main st 5');
    expect(found.areas.map(({ id, times }) => [id, times])).toEqual([[21, [{ isFull: true }]]]);
    expect(found.hasStreetNumber).toBe(true);
  });

  it('rejects with the back end’s error if the address is ambiguous', async () => {
    request.mockRejectedValue({ statusCode: 300, response: { addresses: [] } });
    await expect(search(retailers).filterDeliveryAreas(TYPE_GOOGLE_ADDRESS, 'Main')).rejects.toMatchObject({
      statusCode: 300,
    });
  });
});

describe('choosing an area', () => {
  const one = branch(1, [area(10)]);
  const two = [one, branch(2, [area(20)])];
  const setting = (settings: RetailerSettings['settings']) => ({ settings });

  it.each([
    ['doesn’t ask for an area if it has only one branch', [retailer(1, [one])], CHOOSE_AREA_EVENT.NONE],
    ['asks for an area at the start if it has two branches', [retailer(1, two)], CHOOSE_AREA_EVENT.ENTER_SITE],
    [
      'asks for an area with the first product if the settings say so',
      [retailer(1, two, setting({ chooseAreaOnEnterSite: false }))],
      CHOOSE_AREA_EVENT.CART_ACTIVITY,
    ],
    [
      'asks for an area at the start if the settings say so, even with one branch',
      [retailer(1, [one], setting({ chooseAreaOnEnterSite: true }))],
      CHOOSE_AREA_EVENT.ENTER_SITE,
    ],
    [
      'asks for an area at the start if it has two retailers',
      [retailer(1, [one]), retailer(2, [])],
      CHOOSE_AREA_EVENT.ENTER_SITE,
    ],
  ])('the shop %s', async (_, retailers, event) => {
    expect(await service(retailers).getChooseAreaEvent()).toBe(event);
  });

  it.each([
    ['a zip code by default', {}, TYPE_AREA, true],
    ['a retailer if the settings say so', { multiDomainsPicker: '2' }, CHOOSE_RETAILER, false],
    ['the name of an area if the settings say so', { multiDomainsPicker: '3' }, TYPE_AREA, false],
  ])('asks for %s', async (_, settings, mode, isZipCode) => {
    const areas = service([retailer(1, [], { settings }), retailer(2, [])]);
    expect(await areas.getChooseAreaMode(true)).toBe(mode);
    expect(await areas.isZipCodeArea()).toBe(isZipCode);
  });

  it('asks for an address if the retailer finds areas with the maps service', async () => {
    const areas = service([retailer(1, [], { deliveryAreaMethod: DELIVERY_AREA_METHODS.GOOGLE_MAPS })]);
    expect(await areas.getChooseAreaMode()).toBe(TYPE_GOOGLE_ADDRESS);
  });
});

it.each([
  [
    'shows a branch’s city only once if the street contains it, too',
    { location: 'Main st 5, Haifa', city: 'Haifa' },
    'branch 1 - Main st 5, Haifa',
  ],
  ['shows a branch’s name, street and city', { location: 'Main st 5', city: 'Haifa' }, 'branch 1 - Main st 5, Haifa'],
  ['shows only a branch’s name if it has no address', {}, 'branch 1'],
])('%s', async (_, more, text) => {
  const areas = search([retailer(1, [branch(1, [area(10)], more)])]);
  expect(getAreaAddressText((await areas.getAreas())[0])).toBe(text);
});

it('if a branch has several pickup points, shows their names instead of the address', async () => {
  const points = [area(10, { deliveryTypeId: PICKUP }), area(11, { deliveryTypeId: PICKUP })];
  const areas = search([retailer(1, [branch(1, points, { location: 'Main st 5' })])]);
  expect(getAreaAddressText((await areas.getPickupAreas())[1])).toBe('branch 1 - area 11');
});

it('if an address has both a city and a district, fills in the district as the city', () => {
  const component = (long_name: string, ...types: string[]) => ({ long_name, short_name: '', types });
  const address = addressComponentsToQvAddress([
    component('5', 'street_number'),
    component('Main st', 'route'),
    component('Old town', 'sublocality', 'political'),
    component('Haifa', 'locality', 'political'),
  ]);
  expect(address).toEqual({ city: 'Old town', text1: '5 Main st', zipCode: undefined });
});

it('fills in the postal town as the city if the address has no other', () => {
  const town = { long_name: 'London', short_name: 'London', types: ['postal_town'] };
  expect(addressComponentsToQvAddress([town]).city).toBe('London');
});

it('writes a typed address in the order of its country', () => {
  const address = addressComponentsToQvAddress([
    { long_name: '5', short_name: '5', types: ['street_number'] },
    { long_name: 'Bialik St', short_name: 'Bialik St', types: ['route'] },
    { long_name: 'Israel', short_name: 'IL', types: ['country', 'political'] },
  ]);
  expect(address.text1).toBe('Bialik St 5');
});

it('asks the back end only once whether all deliveries in an area take days', async () => {
  request.mockResolvedValue({ areas: [{ id: 10, deliveryTimeTypes: [3] }] });
  const areas = service([retailer(1, [branch(1, [area(10)])], { isDeliveryWithinDaysByTag: true }), retailer(2, [])]);
  expect(await areas.isAreaDeliveryWithinDaysOnly(10, 1)).toBe(true);
  expect(await areas.isAreaDeliveryWithinDaysOnly(10, 1)).toBe(true);
  expect(await areas.isAreaDeliveryWithinDaysOnly(20, 2)).toBe(false);
  expect(request).toHaveBeenCalledTimes(1);
});
