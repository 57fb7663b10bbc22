import { inForm } from './answer-form';

const NIGHT = '2026-12-31T00:00:00.000Z';

it.each([
  ['a zip code', { zipCode: 48104 }, { zipCode: '48104' }],
  ['a name in each language', { names: { 2: 365, 3: 'Nido' } }, { names: { 2: '365', 3: 'Nido' } }],
  ['an id', { branchAreaId: '101', uid: '7', productIds: ['1', 2] }, { branchAreaId: 101, uid: 7, productIds: [1, 2] }],
  ['ids without that name', { productTags: ['12'], tags: ['7'] }, { productTags: [12], tags: ['7'] }],
  [
    'an id that is a text',
    { foreignId: 7, googlePlaceId: 12, queryTransId: 5 },
    { foreignId: '7', googlePlaceId: '12', queryTransId: '5' },
  ],
  [
    'a name that only ends like one',
    { errorCode: 12, isPaid: '1', isReference: 0, itemsAccount: '2' },
    { errorCode: 12, isPaid: '1', isReference: 0, itemsAccount: '2' },
  ],
  [
    'settings',
    { settings: { minimumOrderPrice: '20.00', showEndDate: 'true' } },
    { settings: { minimumOrderPrice: '20.00', showEndDate: 'true' } },
  ],
  ['a code that looks like an id', { id: '007' }, { id: '007' }],
  ['an id that a number can’t hold', { id: '12345678901234567' }, { id: '12345678901234567' }],
  ['a sum', { totalAmount: '-6.980', balance: '0.00' }, { totalAmount: -6.98, balance: 0 }],
  ['a payment', { paymentsNumber: '3', authNum: 71 }, { paymentsNumber: 3, authNum: '71' }],
  ['what is no number', { status: 'captcha_required' }, { status: 'captcha_required' }],
  ['null', { city: null, areas: [1, null] }, { areas: [1, undefined] }],
  ['a day', { endDate: '2026-12-31' }, { endDate: NIGHT }],
  ['a date of a database', { endDate: '2026-12-31 00:00:00' }, { endDate: NIGHT }],
  ['a date with its zone', { endDate: '2026-12-31T02:00:00+02:00' }, { endDate: NIGHT }],
  [
    'a zone without a colon',
    { start: '2026-12-31T02:00:00+0200', end: '2026-12-30 19:00:00-05' },
    { start: NIGHT, end: NIGHT },
  ],
  ['a time of day', { timeRange: '02:30:00' }, { timeRange: '1970-01-01T02:30:00.000Z' }],
  ['no date', { startDate: '0000-00-00 00:00:00', endDate: '31/12/2026', date: '' }, {}],
  [
    'lists that are left out',
    { cart: { id: 1 }, tickets: [{}] },
    { cart: { id: 1, lines: [] }, tickets: [{ comments: [] }] },
  ],
  [
    'a list under an id',
    { localDelivery: { 1: [{ date: '2026-12-31' }] } },
    { localDelivery: { 1: [{ date: NIGHT, times: [] }] } },
  ],
])('gives %s its form', (_, answer, wanted) => {
  expect(inForm(answer)).toEqual(wanted);
});

it.each([
  ['/v2/retailers/1/branches/1/products', { products: [] }],
  ['/v2/retailers/1/branches/1/users/501/shopLists/7', { shopLists: [], items: [] }],
  ['retailers/1', { branches: [] }],
  ['/ping', {}],
])('knows which lists %s answers', (address, wanted) => {
  expect(inForm({}, address)).toEqual(wanted);
});
