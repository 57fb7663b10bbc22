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
  ['an offset in hours', withData({ timeZoneOffset: -2 }), /^"mobileData.timeZoneOffset" is -2/],
  ['a URL in place of a section', { ...demo, maps: demo.maps.script }, /^"maps" is "/],
  ['a captcha without a key', { ...demo, captcha: { script: '/captcha.js' } }, /^"captcha.siteKey" is missing/],
  ['a misspelt field', withData({ apiURL: 'https://api.example' }), /^"mobileData.apiURL" isn’t a known field/],
  ['a field in the wrong place', { ...demo, apiUrl: 'https://api.example' }, /^"apiUrl" isn’t a known field/],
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
