import { TestBed } from '@angular/core/testing';
import { AddressSetup, GEOCODED, findAddresses } from '../../../testing/addresses';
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

/** A form as it stands once it has loaded. */
async function open({ address = {}, stored, isAccount, ...setup }: Setup = {}) {
  const { providers, request, design } = findAddresses(setup);
  TestBed.configureTestingModule({ providers: [AddressForm, AddressPlace, ...providers] });
  const form = TestBed.inject(AddressForm);
  await form.load(address, { stored, isAccount });
  return { form, place: form.place, address, request, design };
}

const lookup = { autocompleteAddressField: true, activeZipProvider: { name: 'Get Address' } };

it.each<[string, Setup, string]>([
  ['a city', { retailer: { deliveryAreaMethod: CITY } }, 'city street houseNumber entrance comments'],
  [
    'a city, with floors and a zip code provider',
    { retailer: { deliveryAreaMethod: CITY, enableFloorApartment: true }, settings: lookup },
    'zipLookup city street houseNumber entrance floor apartment comments',
  ],
  ['a map', { retailer: { deliveryAreaMethod: GOOGLE_MAPS } }, 'city zipCode address comments'],
  [
    'a map and the zip code provider, although the retailer has a form',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: lookup, isEnabled: true },
    'zipLookup city address comments',
  ],
  ["the retailer's form", { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true }, 'city address zipCode'],
  [
    "the retailer's form, by zip code",
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true, mode: FILTER_ADDRESS_MODE.ZIP_CODE },
    'zipCode address city',
  ],
  [
    'an account with a zip code provider',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: lookup, isAccount: true },
    'zipLookup country city address comments',
  ],
])('an address found by %s has its fields', async (_, setup, fields) => {
  expect((await open(setup)).form.fields.join(' ')).toBe(fields);
});

it.each<[string, Setup, FieldKey | undefined]>([
  ['an empty city', { retailer: { deliveryAreaMethod: CITY } }, 'city'],
  ['an empty address line before the city', { retailer: { deliveryAreaMethod: GOOGLE_MAPS } }, 'address'],
  [
    'no address line where the place is known',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, address: { city: 'Haifa', lat: 1, lng: 1 } },
    undefined,
  ],
  [
    'no street where the city is enough',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Haifa' } },
    undefined,
  ],
  [
    'no street in a city of many zip codes',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat' } },
    'street',
  ],
  [
    'house number 0',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat', street: 'herzl', houseNumber: 0 } },
    'houseNumber',
  ],
  [
    'a street that the city lacks',
    { retailer: { deliveryAreaMethod: ZIP_CODE }, address: { city: 'Eilat', street: 'Jaffa', houseNumber: 1 } },
    'street',
  ],
  [
    'such a street in an account',
    {
      retailer: { deliveryAreaMethod: CITY },
      isAccount: true,
      address: { city: 'Eilat', street: 'Jaffa', houseNumber: 1 },
    },
    'street',
  ],
  [
    'an empty field that the retailer wants',
    { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, isEnabled: true, address: { text1: 'Herzl 5' } },
    'city',
  ],
])('%s: the first problem is told', async (_, setup, problem) => {
  expect(await (await open(setup)).form.findProblem()).toBe(problem);
});

it.each([
  ['several addresses', true, async () => ({ results: [{ street: 'Herzl' }] })],
  ['none', false, async () => ({ results: [] })],
  ['none because the provider fails', false, () => Promise.reject({ statusCode: 502 })],
])('a zip code with %s: whoever takes none of them finds the fields closed: %s', async (_, isClosed, answer) => {
  const { form, address, request } = await open({ retailer: { deliveryAreaMethod: CITY }, settings: lookup });
  expect(form.isDisabled('city')).toBe(true);
  address.zipCode = '8800000';
  request.mockImplementationOnce(answer);
  await form.openAutocompleteAddress(new Event('click'));
  expect(form.isDisabled('city')).toBe(isClosed);
});

it('an address chosen by its zip code keeps its street and house number', async () => {
  const home = { city: 'Haifa', text1: '5 Herzl', street: 'Herzl', houseNumber: '5', lat: 1, lng: 2 };
  const retailer = { deliveryAreaMethod: GOOGLE_MAPS };
  const { form, address, design } = await open({ retailer, settings: lookup, address: { ...home }, stored: home });
  const chosen = { city: 'Haifa', text1: '7 Jaffa', street: 'Jaffa', houseNumber: '7' };
  design.dialog.mockResolvedValueOnce(chosen as never);
  address.zipCode = '8800000';
  await form.openAutocompleteAddress(new Event('click'));
  await form.findProblem();
  expect(address).toMatchObject({ ...chosen, zipCode: '8800000', lat: null, lng: null });
});

it.each([
  ['the stored house', 5, { zipCode: '331', floor: 2, apartment: '5' }],
  ['another one', 7, { zipCode: '', floor: null, apartment: '' }],
])('a zip code, floor and apartment that nobody sees stay only with %s', async (_, houseNumber, hidden) => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: '5', zipCode: '331', floor: 2, apartment: '5' };
  const { form, address } = await open({ retailer: { deliveryAreaMethod: CITY }, address: { ...stored }, stored });
  address.houseNumber = houseNumber;
  await form.findProblem();
  expect(address).toMatchObject(hidden);
});

it('in the account the stored zip code goes with its city, and comes back with it; a typed one stays', async () => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: '5', zipCode: '331' };
  const setup = { retailer: { deliveryAreaMethod: CITY }, address: { ...stored }, stored, isAccount: true };
  const { place, address } = await open(setup);
  const zipCodeIn = async (city: string) => {
    address.city = city;
    await place.onCityBlur();
    return address.zipCode;
  };
  expect(await zipCodeIn('Haifa')).toBe('');
  expect(await zipCodeIn('Eilat')).toBe('331');
  address.zipCode = '332';
  expect(await zipCodeIn('Haifa')).toBe('332');
});

it('a stored city that the list lost is taken away', async () => {
  const retailer = { deliveryAreaMethod: CITY };
  expect((await open({ retailer, address: { city: 'Atlantis' } })).address.city).toBeUndefined();
});

it.each([
  ['the city that was chosen in another language', 'חיפה', { city: 'Haifa', street: 'Herzl' }],
  ['nothing that was typed since', 'חי', { street: 'הרצל' }],
])('the list’s new names are given to %s', async (_, city, named) => {
  const address = { city, street: 'הרצל', listedCity: { id: 1, name: 'חיפה' } };
  await open({ retailer: { deliveryAreaMethod: CITY }, address });
  expect({ city: address.city, street: address.street }).toEqual(named);
});

it('the address line says what the fields say, also when the stored street is typed anew', async () => {
  const stored = { city: 'Eilat', street: 'Herzl', houseNumber: 5, text1: 'Herzl 5', countryCode: 'IL' };
  const address: FormAddress = { ...stored };
  const { form } = await open({ retailer: { deliveryAreaMethod: CITY, countryIso: 'IL' }, address, stored });
  const lineAfter = async (street: string, houseNumber: number) => {
    address.street = street.slice(0, 2);
    // The field is left before the proposed street is chosen.
    await form.findStreet();
    Object.assign(address, { street, houseNumber });
    await form.findProblem();
    return address.text1;
  };
  expect(await lineAfter('Herzl', 7)).toBe('Herzl 7');
  expect(await lineAfter('Herzl', 5)).toBe('Herzl 5');
  // Nobody has looked it up.
  delete address.countryCode;
  expect(await lineAfter('Herzl', 9)).toBe('Herzl 9');
  // A town without streets.
  Object.assign(address, { city: 'Haifa' });
  await form.findCity();
  await form.findProblem();
  expect(address).toMatchObject({ street: '', houseNumber: '', text1: '' });
});

describe('where the maps service checks addresses', () => {
  const map = { retailer: { deliveryAreaMethod: GOOGLE_MAPS }, settings: VERIFIED };
  const home = { city: 'Haifa', text1: 'Herzl 5', zipCode: '331', externalPlaceId: 'home', lat: 1, lng: 2 };

  it('another address loses the place of the stored one, which comes back with its text', async () => {
    const { place, address } = await open({ ...map, address: { ...home }, stored: home });
    address.text1 = 'Herzl 7';
    await place.onAddressBlur();
    expect(address).toMatchObject({ externalPlaceId: null, lat: null, lng: null });
    address.text1 = ' HERZL 5';
    await place.onAddressBlur();
    expect(address).toMatchObject({ externalPlaceId: 'home', lat: 1, lng: 2 });
  });

  it('another line isn’t sent with the street and number of the one before', async () => {
    const stored = { city: 'Haifa', text1: 'Herzl 5', street: 'Herzl', houseNumber: '5' };
    const { place, address } = await open({ ...map, address: { ...stored }, stored });
    // As a browser fills it in: no field is left.
    Object.assign(address, { city: 'Eilat', text1: 'Jaffa 7' });
    place.settle();
    expect(address).toMatchObject({ street: '', houseNumber: '' });
    Object.assign(address, { city: 'Haifa', text1: 'Herzl 5' });
    place.settle();
    expect(address).toMatchObject(stored);
    Object.assign(address, { text1: 'Jaffa 7' });
    place.settle();
    expect(address).toMatchObject({ street: '', houseNumber: '' });
    Object.assign(address, { text1: 'herzl' });
    await place.onAddressChosen((await place.getAddressAutoCompleteOptions())[1]);
    expect(address).toMatchObject({ text1: 'Herzl 5', street: '', houseNumber: '' });
  });

  it('a chosen address brings its city, zip code and place', async () => {
    const { place, address } = await open({ ...map, address: { text1: 'herzl' } });
    const [option] = await place.getAddressAutoCompleteOptions();
    await place.onAddressChosen(option);
    const whole = { city: 'Haifa', text1: 'Herzl 5', zipCode: '3312105', externalPlaceId: 'exact', lat: 32.8 };
    expect(address).toMatchObject(whole);
    expect(await place.getAddressAutoCompleteOptions()).toEqual([]);
  });

  it('what is typed after a choice outlives the late answer about it', async () => {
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

  it('an answer to an older question replaces no newer one', async () => {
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
    [{ city: 'ha ifa', text1: 'HERZL 5' }, undefined],
    [{ city: 'Atlantis', text1: 'Herzl 5' }, 'city'],
    [{ city: 'Haifa', text1: 'Nowhere 5' }, 'address'],
    [{ city: 'Atlantis', text1: 'Nowhere 5', externalPlaceId: 'known' }, undefined],
  ])('%o is checked before it is taken, however fast it was typed', async (address, unknown) => {
    const { form, design } = await open({ ...map, address });
    expect(await form.findUnknown()).toBe(unknown);
    expect(design.alert).toHaveBeenCalledTimes(unknown ? 1 : 0);
    expect([address.city, address.text1].includes('')).toBe(!!unknown);
  });

  it('an address that can’t be checked stays as it was typed', async () => {
    const { form, address, request, design } = await open({ ...map, address: { city: 'Haifa', text1: 'Herzl 5' } });
    request.mockRejectedValue({ statusCode: 502 });
    await expect(form.findUnknown()).rejects.toMatchObject({ statusCode: 502 });
    expect(address).toMatchObject({ city: 'Haifa', text1: 'Herzl 5' });
    expect(design.alert).not.toHaveBeenCalled();
  });

  it('a chosen address is taken without what never comes', async () => {
    const { form, place, address, request } = await open({ ...map, address: { text1: 'herzl' } });
    const [option] = await place.getAddressAutoCompleteOptions();
    request.mockReturnValueOnce(new Promise(() => undefined));
    vi.useFakeTimers();
    place.expect(place.onAddressChosen(option));
    const problem = form.findProblem();
    await vi.runAllTimersAsync();
    vi.useRealTimers();
    expect(await problem).toBeUndefined();
    expect(address).toMatchObject({ city: 'Haifa', text1: 'Herzl 5' });
  });

  it("another city empties the rest of the retailer's form; a chosen address keeps the typed city", async () => {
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

  it('a pin without a house number asks for it and the street, until the shopper would rather type', async () => {
    const settings = { ...VERIFIED, isGoogleMapDropPinValidateHouseNumAndStreet: true };
    const { form, place, address } = await open({ ...map, settings, isEnabled: true });
    const where = { lat: 1, lng: 2, placeId: 'pin', city: 'Haifa', text1: 'Herzl', country: 'Israel' };
    await place.pin({ ...where, hasHouseNumberAndRoute: false });
    expect(form.fields).toEqual(['city', 'street', 'houseNumber', 'zipCode']);
    expect(address).toMatchObject({ lat: 1, externalPlaceId: null });
    expect(await form.findUnknown()).toBeUndefined();
    Object.assign(address, { street: 'Herzl', houseNumber: 5, countryCode: 'IL' });
    expect(await form.findProblem()).toBeUndefined();
    // Also for who comes back to the checkout, where nobody remembers the pin.
    expect(address.text1).toBe('Herzl 5');
    place.cancelPinnedAddress();
    expect(form.fields).toEqual(['city', 'address', 'zipCode']);
    expect(address).toMatchObject({ text1: '', city: '' });
  });
});

it.each([
  ['Herzl 5', true],
  ['5,Herzl', true],
  ['5 ', true],
  ['Herzl', false],
  ['Herzl 5b', false],
  ['5', false],
])('"%s" has a house number: %s', (text, has) => expect(hasHouseNumber(text)).toBe(has));

it('a missing house number is asked for once', async () => {
  const retailer = { deliveryAreaMethod: GOOGLE_MAPS, deliveryAreaPrecision: 1 } as const;
  const { form, design } = await open({ retailer, address: { text1: 'Herzl', city: 'Haifa' } });
  expect(await form.askForHouseNumber()).toBe(true);
  expect(await form.askForHouseNumber()).toBeUndefined();
  expect(design.confirm).toHaveBeenCalledTimes(1);
});
