import { TestBed } from '@angular/core/testing';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { toMapAddress } from './address-parts';
import { AddressService } from './address-service';
import { cleanUserAddressObject, compiledUserAddress, getAddressFromAutocomplete } from './address-text';
import { getCountries, getCountryAutocompleteOptions, getCountryCode } from './countries';

const component = (long_name: string, ...types: string[]) => ({ long_name, short_name: '', types });

it('reads the city, street and zip code of a suggested address', () => {
  expect(getAddressFromAutocomplete({})).toEqual({});
  const components = [
    component('Bath', 'postal_town'),
    component('Milsom St', 'route'),
    component('BA1', 'postal_code'),
  ];
  expect(getAddressFromAutocomplete({ address_components: components })).toEqual({
    country: undefined,
    city: 'Bath',
    zipCode: 'BA1',
    text1: 'Milsom St',
    text2: 'Milsom St',
  });
});

it('fills in the postal town of a British address as its city, and not the county', () => {
  const address_components = [component('Kent', 'administrative_area_level_2'), component('Ashford', 'postal_town')];
  const place = {
    address_components,
    geometry: { location: { lat: 51, lng: 1 } },
    place_id: '',
    formatted_address: '',
  };
  expect(toMapAddress(place).city).toBe('Ashford');
});

it('writes an address in one line, such as “3 Milsom St Bath”', () => {
  const home = { text1: '', text2: '3 Milsom St', city: 'Bath' };
  expect(compiledUserAddress({ addresses: [home] })).toBe('3 Milsom St Bath');
  expect(compiledUserAddress({ addresses: [home] }, { text1: 'Here', country: 'Israel' })).toBe('Here Israel');
  expect(compiledUserAddress({ addresses: [] }, home)).toBeUndefined();
});

it('removes the fields of an address that the back end doesn’t know', () => {
  const address = { street: 'Milsom St', buildingNumber: '3', address_components: [] };
  cleanUserAddressObject(address);
  expect(address).toEqual({ street: 'Milsom St' });
});

it('finds the code of a country by its name', () => {
  expect(getCountryCode('isRAEL')).toBe('IL');
  expect(getCountryCode('Atlantis')).toBeNull();
  expect(getCountries()).toContainEqual({ name: 'France', isoCode: 'FR' });
  const options = getCountryAutocompleteOptions();
  expect(options.indexOf('Wales')).toBeGreaterThan(options.indexOf('Scotland'));
});

it.each([
  [
    'with the name and number of the building',
    { buildingNumber: '12', buildingName: 'Mill House', subBuildingName: 'Flat 2' },
    'Flat 2, Mill House, 12 Milsom St',
    'Flat 2, Mill House, 12, Milsom St, Bath BA1 1DA, UK',
  ],
  ['without a building if its name and number aren’t known', {}, 'Milsom St', 'Milsom St, Bath BA1 1DA, UK'],
])('writes an address that was found by its zip code in one line, %s', async (_, building, text1, description) => {
  const request = async () => ({ results: [{ street: 'Milsom St', city: 'Bath', country: 'UK', ...building }] });
  TestBed.configureTestingModule({
    providers: [
      { provide: Api, useValue: { request } },
      { provide: Config, useValue: {} },
    ],
  });
  expect(await TestBed.inject(AddressService).getAddressByZipCode('BA1 1DA')).toMatchObject([{ text1, description }]);
});
