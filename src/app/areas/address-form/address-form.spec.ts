import { TestBed } from '@angular/core/testing';
import { AddressSetup, GEOCODED, mockAddressServices } from '../../../testing/addresses';
import { DELIVERY_AREA_METHODS, FILTER_ADDRESS_MODE } from '../enums';
import { AddressForm, hasHouseNumber } from './address-form';
import { AddressPlace } from './address-place';
import type { FieldKey } from './fields';
import type { FormAddress } from './types';

const { GOOGLE_MAPS, ZIP_CODE, CITY } = DELIVERY_AREA_METHODS;
const VERIFIED = { isAddressVerificationEnabled: true };

interface Setup extends AddressSetup {
  address?: FormAddress;
  stored?: FormAddress;
  isAccount?: boolean;
}

/** Creates a form, and loads the address into it. */
async function open({ address = {}, stored, isAccount, ...setup }: Setup = {}) {
  const { providers, request, design } = mockAddressServices(setup);
  TestBed.configureTestingModule({ providers: [AddressForm, AddressPlace, ...providers] });
  const form = TestBed.inject(AddressForm);
  await form.load(address, { stored, isAccount });
  return { form, place: form.place, address, request, design };
}

const lookup = { autocompleteAddressField: true, activeZipProvider: { name: 'Get Address' } };

it.each<[string, Setup, string]>([
  [
    'asks for a street and house number if the delivery areas are cities',
    { retailer: { deliveryAreaMethod: CITY } },
    'city street houseNumber entrance comments',
  ],
  [
    'has a zip code lookup, and fields for the floor and apartment, if the settings say so',
    { retailer: { deliveryAreaMethod: CITY, enableFloorApartment: true }, settings: lookup },
    'zipLookup city street houseNumber entrance floor apartment comments',
  ],
  [
    'asks for the address in one line if the delivery areas are on a map',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS } },
    'city zipCode address comments',
  ],
  [
    'has a zip code lookup instead of the retailer’s own fields if both are switched on',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: lookup, isEnabled: true },
    'zipLookup city address comments',
  ],
  [
    'has only the fields that the retailer has chosen',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true },
    'city address zipCode',
  ],
  [
    'starts with the zip code if the retailer wants that',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true, mode: FILTER_ADDRESS_MODE.ZIP_CODE },
    'zipCode address city',
  ],
  [
    'asks for the country if it is in the shopper’s account and has a zip code lookup',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: lookup, isAccount: true },
    'zipLookup country city address comments',
  ],
])('the address form %s', async (_, setup, fields) => {
  expect((await open(setup)).form.fields.join(' ')).toBe(fields);
});

it.each<[string, Setup, FieldKey | undefined]>([
  ['rejects an empty city', { retailer: { deliveryAreaMethod: CITY } }, 'city'],
  ['rejects an empty address line before an empty city', { retailer: { deliveryAreaMethod: GOOGLE_MAPS } }, 'address'],
  [
    'accepts an empty address line if the coordinates are known',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, address: { city: 'Haifa', lat: 1, lng: 1 } },
    undefined,
  ],
  [
    'accepts an empty street in a city with a single zip code',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Haifa' } },
    undefined,
  ],
  [
    'rejects an empty street in a city with several zip codes',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat' } },
    'street',
  ],
  [
    'rejects a house number of 0',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat', street: 'herzl', houseNumber: 0 } },
    'houseNumber',
  ],
  [
    'rejects a street that isn’t in the city',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat', street: 'Jaffa', houseNumber: 1 } },
    'street',
  ],
  [
    'rejects a street that isn’t in the city, also in the account',
    {
      retailer: { deliveryAreaMethod: CITY },
      isAccount: true,
      address: { city: 'Eilat', street: 'Jaffa', houseNumber: 1 },
    },
    'street',
  ],
  [
    'rejects an empty field that the retailer’s own form requires',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true, address: { text1: 'Herzl 5' } },
    'city',
  ],
  [
    'accepts a floor below the ground if the retailer’s own form asks for the floor',
    {
      retailer: { deliveryAreaMethod: GOOGLE_MAPS },
      settings: {
        addressFormSettings: '{"floor":{"isEnabled":true}}',
        enableAddressFiltering: false,
        addressFiltering: '0',
      },
      isEnabled: true,
      address: { floor: -1 },
    },
    undefined,
  ],
])('before an address is saved, the form %s', async (_, setup, problem) => {
  expect(await (await open(setup)).form.completeAndValidate()).toBe(problem);
});

it.each([
  [
    'stay disabled if it finds an address, but the shopper doesn’t choose it',
    true,
    async () => ({ results: [{ street: 'Herzl' }] }),
  ],
  ['can be filled in if it finds no address', false, async () => ({ results: [] })],
  ['can be filled in if its request fails', false, () => Promise.reject({ statusCode: 502 })],
])('after a zip code lookup, the address fields %s', async (_, isClosed, answer) => {
  const { form, address, request } = await open({ retailer: { deliveryAreaMethod: CITY }, settings: lookup });
  expect(form.isDisabled('city')).toBe(true);
  address.zipCode = '8800000';
  request.mockImplementationOnce(answer);
  await form.openAutocompleteAddress(new Event('click'));
  expect(form.isDisabled('city')).toBe(isClosed);
});

it.each([
  ['7', true],
  ['12A', false],
  [undefined, false],
])(
  'if the lookup locks its addresses, and has found the house number %s, the field is disabled: %s',
  async (...row) => {
    const [houseNumber, isDisabled] = row;
    const settings = { ...lookup, activeZipProvider: { name: 'Other', isLockedAddress: true } };
    const { form, design } = await open({
      retailer: { deliveryAreaMethod: CITY },
      settings,
      address: { zipCode: '88' },
    });
    design.dialog.mockResolvedValueOnce({ city: 'Haifa', street: 'Herzl', houseNumber } as never);
    await form.openAutocompleteAddress(new Event('click'));
    expect([form.isDisabled('street'), form.isDisabled('houseNumber')]).toEqual([true, isDisabled]);
  },
);

it('an address that was found by its zip code is saved with its street and house number', async () => {
  const home = { city: 'Haifa', text1: '5 Herzl', street: 'Herzl', houseNumber: '5', lat: 1, lng: 2 };
  const retailer = { deliveryAreaMethod: GOOGLE_MAPS };
  const { form, address, design } = await open({ retailer, settings: lookup, address: { ...home }, stored: home });
  const chosen = { city: 'Haifa', text1: '7 Jaffa', street: 'Jaffa', houseNumber: '7' };
  design.dialog.mockResolvedValueOnce(chosen as never);
  address.zipCode = '8800000';
  await form.openAutocompleteAddress(new Event('click'));
  await form.completeAndValidate();
  expect(address).toMatchObject({ ...chosen, zipCode: '8800000', lat: null, lng: null });
});

it.each([
  ['stays if the house number is still the same', 5, { zipCode: '331', floor: 2, apartment: '5' }],
  ['is cleared if the house number changes', 7, { zipCode: '', floor: null, apartment: '' }],
])('in a form without a field for the floor, the stored floor %s', async (_, houseNumber, hidden) => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: '5', zipCode: '331', floor: 2, apartment: '5' };
  const { form, address } = await open({ retailer: { deliveryAreaMethod: CITY }, address: { ...stored }, stored });
  address.houseNumber = houseNumber;
  await form.completeAndValidate();
  expect(address).toMatchObject(hidden);
});

it('choosing another city in the account clears the stored zip code and state, but not a typed zip code', async () => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: '5', zipCode: '331', state: 'South' };
  const setup = { retailer: { deliveryAreaMethod: CITY }, address: { ...stored }, stored, isAccount: true };
  const { place, address } = await open(setup);
  const zipCodeIn = async (city: string) => {
    address.city = city;
    await place.onCityBlur();
    return address.zipCode;
  };
  expect(await zipCodeIn('Haifa')).toBe('');
  expect(address.state).toBe('');
  expect(await zipCodeIn('Eilat')).toBe('331');
  expect(address.state).toBe('South');
  address.zipCode = '332';
  expect(await zipCodeIn('Haifa')).toBe('332');
});

it('the city field is empty if the stored city is no longer in the list of cities', async () => {
  const retailer = { deliveryAreaMethod: CITY };
  expect((await open({ retailer, address: { city: 'Atlantis' } })).address.city).toBeUndefined();
});

it.each([
  ['translates the stored city and street', 'חיפה', { city: 'Haifa', street: 'Herzl' }],
  ['doesn’t translate the street if the shopper has edited the city', 'חי', { street: 'הרצל' }],
])('after a change of the language, the address form %s', async (_, city, named) => {
  const address = { city, street: 'הרצל', listedCity: { id: 1, name: 'חיפה' } };
  await open({ retailer: { deliveryAreaMethod: CITY }, address });
  expect({ city: address.city, street: address.street }).toEqual(named);
});

it('translates an address that was stored in another language, and keeps its zip code', async () => {
  const stored = { city: 'חיפה', street: 'הרצל', houseNumber: '5', text1: 'הרצל 5', zipCode: '331', lat: 1, lng: 2 };
  const cities = [{ id: 1, name: 'Haifa', type: 2 as const }];
  const setup = { retailer: { deliveryAreaMethod: CITY }, cities, address: { ...stored }, stored };
  const { form, address } = await open(setup);
  const expectTranslated = async () => {
    expect(await form.completeAndValidate()).toBeUndefined();
    expect(address).toMatchObject({ ...stored, city: 'Haifa', street: 'Herzl', text1: 'Herzl 5' });
    expect(form.isChanged).toBe(false);
  };
  await expectTranslated();
  // The shopper returns to the form from the next step. Their account still has the old names.
  await form.load(address, { stored, begun: { ...stored } });
  await expectTranslated();
});

it('keeps a stored street that is in the current language, although the stored city isn’t', async () => {
  const address = { city: 'חיפה', street: 'Herz' };
  await open({ retailer: { deliveryAreaMethod: CITY }, cities: [{ id: 1, name: 'Haifa', type: 2 }], address });
  expect(address).toMatchObject({ city: 'Haifa', street: 'Herz' });
});

it('keeps a typed city that isn’t in the list if the stored city is found only later', async () => {
  const address: FormAddress = {};
  const { form, request } = await open({ retailer: { deliveryAreaMethod: CITY }, address });
  address.city = 'Haifa';
  let answer!: (found: object) => void;
  request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
  const start = form.matchCityToList(true);
  address.city = 'Atlantis';
  await form.matchCityToList();
  answer({ cities: [] });
  await start;
  expect(address.city).toBe('Atlantis');
});

it('typing another street or house number also changes the stored address line', async () => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: 5, text1: 'Herzl 5', countryCode: 'IL' };
  const address: FormAddress = { ...stored };
  const { form } = await open({ retailer: { deliveryAreaMethod: CITY, countryIso: 'IL' }, address, stored });
  const lineAfter = async (street: string, houseNumber: number) => {
    address.street = street.slice(0, 2);
    // The form also looks up a part of a name, because the shopper may leave the field and complete the name later.
    await form.matchStreetToList();
    Object.assign(address, { street, houseNumber });
    await form.completeAndValidate();
    return address.text1;
  };
  expect(await lineAfter('Herzl', 7)).toBe('Herzl 7');
  expect(await lineAfter('Herzl', 5)).toBe('Herzl 5');
  // Without a country, the form uses the retailer's.
  delete address.countryCode;
  expect(await lineAfter('Herzl', 9)).toBe('Herzl 9');
  // Haifa is a town with a single zip code here, so it needs no street.
  Object.assign(address, { city: 'Haifa' });
  await form.matchCityToList();
  await form.completeAndValidate();
  expect(address).toMatchObject({ street: '', houseNumber: '', text1: '' });
});

describe('address form with the maps service', () => {
  const map = { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: VERIFIED };
  const home = { city: 'Haifa', text1: 'Herzl 5', zipCode: '331', externalPlaceId: 'home', lat: 1, lng: 2 };

  it('typing another address clears the coordinates of the stored one', async () => {
    const { place, address } = await open({ ...map, address: { ...home }, stored: home });
    address.text1 = 'Herzl 7';
    await place.onAddressBlur();
    expect(address).toMatchObject({ externalPlaceId: null, lat: null, lng: null });
    address.text1 = ' HERZL 5';
    await place.onAddressBlur();
    expect(address).toMatchObject({ externalPlaceId: 'home', lat: 1, lng: 2 });
  });

  it('changing the address line clears the street and house number of the previous address', async () => {
    const stored = { city: 'Haifa', text1: 'Herzl 5', street: 'Herzl', houseNumber: '5' };
    const { place, address } = await open({ ...map, address: { ...stored }, stored });
    // If the browser fills in the fields, there is no blur event.
    Object.assign(address, { city: 'Eilat', text1: 'Jaffa 7' });
    place.clearOutdatedLocation();
    expect(address).toMatchObject({ street: '', houseNumber: '' });
    Object.assign(address, { city: 'Haifa', text1: 'Herzl 5' });
    place.clearOutdatedLocation();
    expect(address).toMatchObject(stored);
    Object.assign(address, { text1: 'Jaffa 7' });
    place.clearOutdatedLocation();
    expect(address).toMatchObject({ street: '', houseNumber: '' });
    Object.assign(address, { text1: 'herzl' });
    await place.onAddressChosen((await place.getAddressAutoCompleteOptions())[1]);
    expect(address).toMatchObject({ text1: 'Herzl 5', street: '', houseNumber: '' });
  });

  it('choosing a suggested address fills in its city, zip code and coordinates', async () => {
    const { place, address } = await open({ ...map, address: { text1: 'herzl' } });
    const [option] = await place.getAddressAutoCompleteOptions();
    await place.onAddressChosen(option);
    const whole = { city: 'Haifa', text1: 'Herzl 5', zipCode: '3312105', externalPlaceId: 'exact', lat: 32.8 };
    expect(address).toMatchObject(whole);
    expect(await place.getAddressAutoCompleteOptions()).toEqual([]);
  });

  it('keeps what the shopper types while the details of a chosen address are loading', async () => {
    const { place, address, request } = await open({ ...map, address: { text1: 'herzl' } });
    const [option] = await place.getAddressAutoCompleteOptions();
    let answer!: (value: unknown) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const chosen = place.onAddressChosen(option);
    address.text1 = 'Herzl 51';
    answer({ results: [GEOCODED] });
    await chosen;
    expect(address.text1).toBe('Herzl 51');
  });

  it('late suggestions for an earlier text don’t replace those for the latest text', async () => {
    const { place, address, request } = await open({ ...map, address: { city: 'ha' } });
    let answer!: (value: unknown) => void;
    request.mockReturnValueOnce(new Promise(resolve => (answer = resolve)));
    const older = place.suggest('city');
    address.city = 'haifa';
    await place.suggest('city');
    answer({ results: [] });
    await older;
    expect(place.suggested.city).toHaveLength(2);
  });

  it.each([
    ['accepts a city and an address that the maps service knows', { city: 'ha ifa', text1: 'HERZL 5' }, undefined],
    ['accepts an address with another apostrophe', { city: 'Haifa', text1: 'Her’zl 5' }, undefined],
    ['accepts an address in another language', { city: 'חיפה', text1: 'הרצל 5' }, undefined],
    ['shows an alert if the maps service doesn’t know the city', { city: 'Atlantis', text1: 'Herzl 5' }, 'city'],
    ['shows an alert if the maps service doesn’t know the address', { city: 'Haifa', text1: 'Nowhere 5' }, 'address'],
    [
      'accepts any text if the shopper has chosen the address from the suggestions',
      { city: 'Atlantis', text1: 'Nowhere 5', externalPlaceId: 'known' },
      undefined,
    ],
  ])('%s', async (_, address, unknown) => {
    const { form, design } = await open({ ...map, address });
    expect(await form.clearUnknownFieldAndAlert()).toBe(unknown);
    expect(design.alert).toHaveBeenCalledTimes(unknown ? 1 : 0);
    expect([address.city, address.text1].includes('')).toBe(!!unknown);
  });

  it('keeps the typed address if the request to check it fails', async () => {
    const { form, address, request, design } = await open({ ...map, address: { city: 'Haifa', text1: 'Herzl 5' } });
    request.mockRejectedValue({ statusCode: 502 });
    await expect(form.clearUnknownFieldAndAlert()).rejects.toMatchObject({ statusCode: 502 });
    expect(address).toMatchObject({ city: 'Haifa', text1: 'Herzl 5' });
    expect(design.alert).not.toHaveBeenCalled();
  });

  it('accepts a chosen address even if the request for its details gets no response', async () => {
    const { form, place, address, request } = await open({ ...map, address: { text1: 'herzl' } });
    const [option] = await place.getAddressAutoCompleteOptions();
    request.mockReturnValueOnce(new Promise(() => undefined));
    vi.useFakeTimers();
    place.addLookup(place.onAddressChosen(option));
    const problem = form.completeAndValidate();
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    expect(await problem).toBeUndefined();
    expect(address).toMatchObject({ city: 'Haifa', text1: 'Herzl 5' });
  });

  it('choosing another city clears the address if the form suggests only addresses in that city', async () => {
    const address: FormAddress = { ...home };
    const { place } = await open({ ...map, isEnabled: true, mode: FILTER_ADDRESS_MODE.CITY, address });
    address.city = 'Eilat';
    await place.onCityBlur();
    expect(address).toMatchObject({ text1: '', zipCode: '', placeId: 'Eilat' });
    address.text1 = 'herzl';
    const [option] = await place.getAddressAutoCompleteOptions();
    expect(option.component.city).toBe('Eilat');
    await place.onAddressChosen(option);
    expect(address).toMatchObject({ city: 'Eilat', zipCode: '3312105' });
  });

  it('asks for the street and house number if the shopper’s pin on the map has none', async () => {
    const settings = { ...VERIFIED, isGoogleMapDropPinValidateHouseNumAndStreet: true };
    const { form, place, address } = await open({ ...map, settings, isEnabled: true });
    const where = { lat: 1, lng: 2, placeId: 'pin', city: 'Haifa', text1: 'Herzl', country: 'Israel' };
    await place.fillInPinned({ ...where, hasHouseNumberAndRoute: false });
    expect(form.fields).toEqual(['city', 'street', 'houseNumber', 'zipCode']);
    expect(address).toMatchObject({ lat: 1, externalPlaceId: null });
    expect(await form.clearUnknownFieldAndAlert()).toBeUndefined();
    Object.assign(address, { street: 'Herzl', houseNumber: 5, countryCode: 'IL' });
    expect(await form.completeAndValidate()).toBeUndefined();
    // The address line is filled in, too. If the shopper leaves the checkout and returns, the pin is forgotten, and the
    // form shows this line.
    expect(address.text1).toBe('Herzl 5');
    place.cancelPinnedAddress();
    expect(form.fields).toEqual(['city', 'address', 'zipCode']);
    expect(address).toMatchObject({ text1: '', city: '' });
  });
});

it.each([
  ['a', 'Herzl 5'],
  ['a', '5,Herzl'],
  ['a', '5 '],
  ['no', 'Herzl'],
  ['no', 'Herzl 5b'],
  ['no', '5'],
])('finds %s house number in the address "%s"', (found, text) => expect(hasHouseNumber(text)).toBe(found === 'a'));

it('asks the shopper for a missing house number only once', async () => {
  const retailer = { deliveryAreaMethod: GOOGLE_MAPS, deliveryAreaPrecision: 1 } as const;
  const { form, design } = await open({ retailer, address: { text1: 'Herzl', city: 'Haifa' } });
  expect(await form.askForHouseNumber()).toBe(true);
  expect(await form.askForHouseNumber()).toBeUndefined();
  expect(design.confirm).toHaveBeenCalledTimes(1);
});
