import { changedOnTop } from './fields';
import type { FormAddress } from './types';

const begun: FormAddress = { city: 'Tel Aviv', street: 'Herzl', text1: 'Herzl 1', text2: '', lat: 1, lng: 1 };
const now: FormAddress = { ...begun, street: 'Dizengoff', text1: 'Dizengoff 99', floor: '4', lat: 2, lng: 2 };

it.each<[what: string, typed: FormAddress, now: FormAddress | undefined, sent: FormAddress]>([
  ['a detail goes to the address that another device has saved', { text2: 'Bell' }, now, { ...now, text2: 'Bell' }],
  ['so does whom an order is for', { friendlyName: 'Rosa' }, now, { ...now, friendlyName: 'Rosa' }],
  ['another place is sent as it shows', { street: 'Allenby' }, now, { ...begun, street: 'Allenby' }],
  ['a first address is sent as it shows', { text2: 'Bell' }, undefined, { ...begun, text2: 'Bell' }],
])('%s', (_, typed, now, sent) => expect(changedOnTop({ ...begun, ...typed }, begun, now)).toEqual(sent));

it('where the record has a newer flat, says nothing of the former one, but whom the order is for', () => {
  const typed = { ...begun, friendlyName: 'Rosa', floor: '2', text2: 'Bell' };
  const newer = { ...now, friendlyName: 'דנה' };
  expect(changedOnTop(typed, begun, newer, { isNewer: true })).toEqual({ ...now, friendlyName: 'Rosa', text2: 'Bell' });
});
