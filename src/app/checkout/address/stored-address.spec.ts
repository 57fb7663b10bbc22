import type { Address } from '../../account/types';
import type { Config } from '../../frame/config/config';
import { onDevice } from '../../frame/kept';
import { completeStoredAddress } from './stored-address';

it.each<[string, Address, Address, string?]>([
  ['doesn’t add the typed street to the account’s city', { city: 'Tel Aviv' }, { city: 'Tel Aviv' }],
  ['fills in street and city of an empty address', { id: 5 }, { id: 5, city: 'Haifa', text1: 'Moriah Ave 5' }],
  ['doesn’t take a zip code for the city', { id: 5 }, { id: 5 }, '3461400'],
  ['doesn’t take a zip code in Arabic digits for the city', { id: 5 }, { id: 5 }, '٣٤٦١٤٠٠'],
])('%s', (_title, stored, expected, typed = 'Haifa') => {
  onDevice.setItem('zentaroTypedAreaText', typed);
  onDevice.setItem('zentaroTypedAddressText', 'Moriah Ave 5');
  const config = { retailer: { settings: {} } } as Config;
  expect(completeStoredAddress(stored, config)).toEqual(expected);
  localStorage.clear();
});
