import { mergeAddressChanges } from './fields';
import type { FormAddress } from './types';

const begun: FormAddress = { city: 'Tel Aviv', street: 'Herzl', text1: 'Herzl 1', text2: '', lat: 1, lng: 1 };
const now: FormAddress = { ...begun, street: 'Dizengoff', text1: 'Dizengoff 99', floor: '4', lat: 2, lng: 2 };

it.each<[what: string, typed: FormAddress, now: FormAddress | undefined, sent: FormAddress]>([
  ['only the comment if nothing else was edited', { text2: 'Bell' }, now, { ...now, text2: 'Bell' }],
  ['only the recipient if nothing else was edited', { friendlyName: 'Rosa' }, now, { ...now, friendlyName: 'Rosa' }],
  ['all its fields if the street was edited', { street: 'Allenby' }, now, { ...begun, street: 'Allenby' }],
  ['all its fields if the other device has deleted it', { text2: 'Bell' }, undefined, { ...begun, text2: 'Bell' }],
])('after another device has changed the address, the form saves %s', (_, typed, now, sent) =>
  expect(mergeAddressChanges({ ...begun, ...typed }, begun, now)).toEqual(sent),
);

it('a floor that was saved in the account later replaces the one typed in the checkout', () => {
  const typed = { ...begun, friendlyName: 'Rosa', floor: '2', text2: 'Bell' };
  const newer = { ...now, friendlyName: 'דנה' };
  expect(mergeAddressChanges(typed, begun, newer, { isNewer: true })).toEqual({
    ...now,
    friendlyName: 'Rosa',
    text2: 'Bell',
  });
});
