import { normalizeFields } from './answer-form';

const NIGHT = '2026-12-31T00:00:00.000Z';

it.each([
  ['a numeric zip code becomes a text', { zipCode: 48104 }, { zipCode: '48104' }],
  ['the floor and the house number stay numbers', { floor: 2, houseNumber: 14 }, { floor: 2, houseNumber: 14 }],
  [
    'numeric names in several languages become texts',
    { names: { 2: 365, 3: 'Nido' } },
    { names: { 2: '365', 3: 'Nido' } },
  ],
  [
    'ids become numbers',
    { branchAreaId: '101', uid: '7', productIds: ['1', 2] },
    { branchAreaId: 101, uid: 7, productIds: [1, 2] },
  ],
  [
    'ids in “productTags” become numbers, but the values in “tags” stay texts',
    { productTags: ['12'], tags: ['7'] },
    { productTags: [12], tags: ['7'] },
  ],
  [
    'ids of other services, such as “foreignId”, become texts',
    { foreignId: 7, googlePlaceId: 12, queryTransId: 5 },
    { foreignId: '7', googlePlaceId: '12', queryTransId: '5' },
  ],
  [
    'fields such as “errorCode” and “isPaid” keep their values',
    { errorCode: 12, isPaid: '1', isReference: 0, itemsAccount: '2' },
    { errorCode: 12, isPaid: '1', isReference: 0, itemsAccount: '2' },
  ],
  [
    'settings stay as they are',
    { settings: { minimumOrderPrice: '20.00', showEndDate: 'true' } },
    { settings: { minimumOrderPrice: '20.00', showEndDate: 'true' } },
  ],
  ['an id with leading zeros stays a text', { id: '007' }, { id: '007' }],
  ['an id with too many digits for a number stays a text', { id: '12345678901234567' }, { id: '12345678901234567' }],
  ['amounts of money become numbers', { totalAmount: '-6.980', balance: '0.00' }, { totalAmount: -6.98, balance: 0 }],
  [
    '“paymentsNumber” becomes a number, and “authNum” a text',
    { paymentsNumber: '3', authNum: 71 },
    { paymentsNumber: 3, authNum: '71' },
  ],
  [
    'what a coupon costs, and how often it can be used, become numbers',
    { pointrequirement: '30', remainingredemptions: '2' },
    { pointrequirement: 30, remainingredemptions: 2 },
  ],
  [
    'totals and weights become numbers',
    {
      total: '1',
      firstPurchaseTotal: '2.00',
      totalClubsGiftsPotential: '0',
      weight: '0.200',
      gifts: [{ total: '10' }],
    },
    { total: 1, firstPurchaseTotal: 2, totalClubsGiftsPotential: 0, weight: 0.2, gifts: [{ total: 10 }] },
  ],
  ['a status that isn’t numeric stays a text', { status: 'captcha_required' }, { status: 'captcha_required' }],
  ['null becomes undefined', { city: null, areas: [1, null] }, { areas: [1, undefined] }],
  ['a date without a time gets the time 00:00', { endDate: '2026-12-31' }, { endDate: NIGHT }],
  ['a date in the format of a database becomes an ISO text', { endDate: '2026-12-31 00:00:00' }, { endDate: NIGHT }],
  ['a date with a time zone is converted to UTC', { endDate: '2026-12-31T02:00:00+02:00' }, { endDate: NIGHT }],
  [
    'a date whose time zone has no colon or no minutes is converted to UTC',
    { start: '2026-12-31T02:00:00+0200', end: '2026-12-30 19:00:00-05' },
    { start: NIGHT, end: NIGHT },
  ],
  [
    'a time without a date gets the date 1 January 1970',
    { timeRange: '02:30:00' },
    { timeRange: '1970-01-01T02:30:00.000Z' },
  ],
  ['invalid dates become undefined', { startDate: '0000-00-00 00:00:00', endDate: '31/12/2026', date: '' }, {}],
  [
    'missing lists become empty lists',
    { cart: { id: 1 }, tickets: [{}] },
    { cart: { id: 1, lines: [] }, tickets: [{ comments: [] }] },
  ],
  [
    'missing lists become empty lists in objects that are grouped by an id',
    { localDelivery: { 1: [{ date: '2026-12-31' }] } },
    { localDelivery: { 1: [{ date: NIGHT, times: [] }] } },
  ],
])('converts the fields of a response: %s', (_, answer, wanted) => {
  expect(normalizeFields(answer)).toEqual(wanted);
});

it.each([
  ['/v2/retailers/1/branches/1/products', { products: [] }],
  ['/v2/retailers/1/branches/1/users/501/shopLists/7', { shopLists: [], items: [] }],
  ['retailers/1', { branches: [] }],
  ['/ping', {}],
])('adds empty lists if they are missing in the response to %s', (address, wanted) => {
  expect(normalizeFields({}, address)).toEqual(wanted);
});
