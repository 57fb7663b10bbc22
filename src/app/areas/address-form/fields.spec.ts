import { mergeAddressChanges } from './fields';
import type { FormAddress } from './types';

const begun: FormAddress = { city: 'Tel Aviv', street: 'Herzl', text1: 'Herzl 1', text2: '', lat: 1, lng: 1 };
const now: FormAddress = { ...begun, street: 'Dizengoff', text1: 'Dizengoff 99', floor: '4', lat: 2, lng: 2 };

it.each<[what: string, typed: FormAddress, now: FormAddress | undefined, sent: FormAddress]>([
  ['edited comment', { text2: 'Bell' }, now, { ...now, text2: 'Bell' }],
  ['edited recipient', { friendlyName: 'Rosa' }, now, { ...now, friendlyName: 'Rosa' }],
  ['edited street: replaces the whole address', { street: 'Allenby' }, now, { ...begun, street: 'Allenby' }],
  ['no address in the account: keeps the edited one', { text2: 'Bell' }, undefined, { ...begun, text2: 'Bell' }],
])('adds edited details to the latest address in the shopper’s account (%s)', (_, typed, now, sent) =>
  expect(mergeAddressChanges({ ...begun, ...typed }, begun, now)).toEqual(sent),
);

it('a floor that has meanwhile changed in the account replaces the typed floor', () => {
  const typed = { ...begun, friendlyName: 'Rosa', floor: '2', text2: 'Bell' };
  const newer = { ...now, friendlyName: 'דנה' };
  expect(mergeAddressChanges(typed, begun, newer, { isNewer: true })).toEqual({
    ...now,
    friendlyName: 'Rosa',
    text2: 'Bell',
  });
});
