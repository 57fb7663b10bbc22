/*
 * Checks how coupon codes are told apart and what `addCoupon` answers, adds and alerts when
 * requests succeed or fail. Each cart test builds its own cart through `cartWith`, whose `find`
 * plays the back end for coupons.
 */
import { UIRouterGlobals } from '@uirouter/angular';
import { createCart, product } from '../../testing/cart';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { isPersonalCode } from './coupon-code';

it.each([
  ['AB-12345678', 'personal'],
  ['AB_12345678', 'personal'],
  ['AB-12345678-9', 'personal'],
  ['AB-1234567', 'not personal'],
  ['-12345678', 'not personal'],
  ['COFFEE25', 'not personal'],
])('tells personal coupon codes from others: %s is %s', (code, kind) =>
  expect(isPersonalCode(code)).toBe(kind === 'personal'),
);

/** Creates a cart whose requests for coupons return the result of `find`. */
const cartWith = (find: (code?: string) => Promise<unknown>) =>
  createCart({
    // Requests for the cart itself get an empty answer, so only the others reach `find`.
    // `Object(data)` makes reading `uniqueCode` work for a request without data too.
    answer: async ({ url, data }) =>
      /carts/.test(url) ? {} : ((await find(Object(data).uniqueCode)) as Record<string, never>),
    providers: [
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 1 }) } },
      ...[LoginDialog, QvDialogUrlManager, UIRouterGlobals].map(provide => ({ provide, useValue: {} })),
    ],
  });

it.each([
  ['is sent again in lower case if the back end refuses it', 404, ['90']],
  ['adds no coupon if the request gets no response', 0, []],
])('a personal coupon code with a wrong capital letter %s', async (_, statusCode, found) => {
  // Only the lower-case code is known here. After a 404 for "Fed-1234abcd", a second request with
  // "fed-1234abcd" finds product 9, whose line has the key "90". With status 0 the cart stays
  // empty.
  const { cart } = cartWith(async code => (code === 'fed-1234abcd' ? [product(9)] : Promise.reject({ statusCode })));
  expect(await cart.addCoupon('Fed-1234abcd')).toBe(found.length ? 'added' : undefined);
  expect(Object.keys(cart.lines)).toEqual(found);
});

// Only the 404 counts as a refusal of the code. The other failures, including an error without a
// status code, say nothing about it, so the answer is undefined.
it.each([
  ['is refused', { statusCode: 404 }, 'Invalid coupon code', 'refused'],
  ['gets no response', { statusCode: 0 }, 'Something went wrong', undefined],
  ['fails in an outage', { statusCode: 503 }, 'Something went wrong', undefined],
  [
    'isn’t sent, because a part of the app can’t be loaded',
    new TypeError('Failed to fetch'),
    'Something went wrong',
    undefined,
  ],
])('shows one alert if the request for a coupon code %s', async (_name, failure, text, answer) => {
  const { cart, dialog } = cartWith(() => Promise.reject(failure));
  // Both calls start before either is answered, and their codes differ only in the spaces around
  // them. The second has to give undefined even where the first gives "refused".
  expect(await Promise.all([cart.addCoupon(' COFFEE25 '), cart.addCoupon('COFFEE25')])).toEqual([answer, undefined]);
  // Compares the whole list of calls, so a second alert would fail the test as much as a wrong
  // text.
  expect(dialog.mock.calls).toEqual([[text]]);
});
