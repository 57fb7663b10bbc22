import { deepEqual, match } from 'node:assert/strict';
import test from 'node:test';
import demo from '../retailers/demo.json' with { type: 'json' };
import heron from '../retailers/heron.json' with { type: 'json' };
import { findFaults } from './retailer-file.ts';

const withData = (mobileData: object) => ({ ...demo, mobileData: { ...demo.mobileData, ...mobileData } });

const MISTAKES: [mistake: string, data: unknown, line: RegExp][] = [
  ['data that is null', { ...demo, mobileData: null }, /^"mobileData" is null/],
  ['a missing section', withData({ multiRetailers: undefined }), /^"mobileData.multiRetailers" is missing/],
  [
    'a missing field of a section',
    withData({ companyDetails: {} }),
    /^"mobileData.companyDetails.apiRootDomain" is missing/,
  ],
  ['a URL without a protocol', withData({ apiUrl: 'api.shop.example' }), /^"mobileData.apiUrl" is "api/],
  [
    'a URL with http:// instead of https://',
    withData({ apiUrl: 'http://api.example' }),
    /^"mobileData.apiUrl" is "http:/,
  ],
  ['a number in quotes', withData({ retailerId: '2' }), /^"mobileData.retailerId" is "2"/],
  ['an unsupported language', withData({ retailerCulture: 'de' }), /^"mobileData.retailerCulture" is "de"/],
  [
    'a language id that belongs to another language',
    withData({ retailerCulture: 'fr' }),
    /^"mobileData.retailerLanguageId" is 2.* 5 for "fr"/,
  ],
];

test('reports no mistake in the files of the sample retailers', () => {
  for (const data of [demo, heron, withData({ apiUrl: 'http://localhost:4200/' })]) deepEqual(findFaults(data), []);
});

for (const [mistake, data, line] of MISTAKES) {
  test(`reports a mistake in a retailer’s file: ${mistake}`, () => {
    const [first, ...others] = findFaults(data);
    match(first, line);
    deepEqual(others, []);
  });
}
