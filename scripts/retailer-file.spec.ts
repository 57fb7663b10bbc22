import { deepEqual, match } from 'node:assert/strict';
import test from 'node:test';
import demo from '../retailers/demo.json' with { type: 'json' };
import heron from '../retailers/heron.json' with { type: 'json' };
import { faults } from './retailer-file.ts';

const withData = (mobileData: object) => ({ ...demo, mobileData: { ...demo.mobileData, ...mobileData } });

const MISTAKES: [mistake: string, data: unknown, line: RegExp][] = [
  ['no data', { ...demo, mobileData: null }, /^"mobileData" is null/],
  ['a part left out', withData({ multiRetailers: undefined }), /^"mobileData.multiRetailers" is missing/],
  [
    'a field of a part left out',
    withData({ companyDetails: {} }),
    /^"mobileData.companyDetails.apiRootDomain" is missing/,
  ],
  ['an address without its beginning', withData({ apiUrl: 'api.shop.example' }), /^"mobileData.apiUrl" is "api/],
  [
    'an address that anyone can read along',
    withData({ apiUrl: 'http://api.example' }),
    /^"mobileData.apiUrl" is "http:/,
  ],
  ['a number as text', withData({ retailerId: '2' }), /^"mobileData.retailerId" is "2"/],
  [
    'a language that the shop doesn’t speak',
    withData({ retailerCulture: 'de' }),
    /^"mobileData.retailerCulture" is "de"/,
  ],
  ['two languages', withData({ retailerCulture: 'fr' }), /^"mobileData.retailerLanguageId" is 2.* 5 for "fr"/],
];

test('accepts the sample retailers’ files, and a back end with http:// on this computer', () => {
  for (const data of [demo, heron, withData({ apiUrl: 'http://localhost:4200/' })]) deepEqual(faults(data), []);
});

for (const [mistake, data, line] of MISTAKES) {
  test(`a retailer’s file with ${mistake} gets one line that names the field`, () => {
    const [first, ...others] = faults(data);
    match(first, line);
    deepEqual(others, []);
  });
}
