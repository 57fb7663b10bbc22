import { mergeAddressChanges } from './fields';
import type { FormAddress } from './types';

const begun: FormAddress = { city: 'Tel Aviv', street: 'Herzl', text1: 'Herzl 1', text2: '', lat: 1, lng: 1 };
const now: FormAddress = { ...begun, street: 'Dizengoff', text1: 'Dizengoff 99', floor: '4', lat: 2, lng: 2 };

it.each<[what: string, typed: FormAddress, now: FormAddress | undefined, sent: FormAddress]>([
  ['changed detail', { text2: 'Bell' }, now, { ...now, text2: 'Bell' }],
  ['changed recipient', { friendlyName: 'Rosa' }, now, { ...now, friendlyName: 'Rosa' }],
  ['not if the street is new', { street: 'Allenby' }, now, { ...begun, street: 'Allenby' }],
  ['no address in the account', { text2: 'Bell' }, undefined, { ...begun, text2: 'Bell' }],
])('merges the edited address with the latest one in the account (%s)', (_, typed, now, sent) =>
  expect(mergeAddressChanges({ ...begun, ...typed }, begun, now)).toEqual(sent),
);

it('a newer floor in the account replaces the typed one, but the typed recipient stays', () => {
  const typed = { ...begun, friendlyName: 'Rosa', floor: '2', text2: 'Bell' };
  const newer = { ...now, friendlyName: 'דנה' };
  expect(mergeAddressChanges(typed, begun, newer, { isNewer: true })).toEqual({
    ...now,
    friendlyName: 'Rosa',
    text2: 'Bell',
  });
});
