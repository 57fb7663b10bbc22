import { UIRouterGlobals } from '@uirouter/angular';
import { createCart, product } from '../../testing/cart';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { isPersonalCode } from './coupon-code';

it.each([
  ['AB-12345678', true],
  ['AB_12345678', true],
  ['AB-12345678-9', true],
  ['AB-1234567', false],
  ['-12345678', false],
  ['COFFEE25', false],
])('%s was made for one shopper: %s', (code, expected) => expect(isPersonalCode(code)).toBe(expected));

/** A cart whose requests for coupons are answered so. */
const cartWith = (find: (code?: string) => Promise<unknown>) =>
  createCart({
    answer: async ({ url, data }) =>
      /carts/.test(url) ? {} : ((await find(Object(data).uniqueCode)) as Record<string, never>),
    providers: [
      { provide: Session, useValue: { getUserLoginData: () => ({ uid: 1 }) } },
      ...[LoginDialog, QvDialogUrlManager, UIRouterGlobals].map(provide => ({ provide, useValue: {} })),
    ],
  });

it.each([
  ['refused', 404, ['90']],
  ['lost', 0, []],
])(
  'a personal code in other capitals than it is printed in, whose first request is %s',
  async (_, statusCode, found) => {
    const { cart } = cartWith(async code => (code === 'fed-1234abcd' ? [product(9)] : Promise.reject({ statusCode })));
    expect(await cart.addCoupon('Fed-1234abcd')).toBe(found.length ? 'added' : undefined);
    expect(Object.keys(cart.lines)).toEqual(found);
  },
);

it.each([
  ['refused', { statusCode: 404 }, 'Invalid coupon code', 'refused'],
  ['unanswered', { statusCode: 0 }, 'Something went wrong', undefined],
  ['lost in an outage', { statusCode: 503 }, 'Something went wrong', undefined],
  ['never sent, for want of code', new TypeError('Failed to fetch'), 'Something went wrong', undefined],
])('a coupon’s code that was %s', async (_name, failure, text, answer) => {
  const { cart, dialog } = cartWith(() => Promise.reject(failure));
  expect(await Promise.all([cart.addCoupon(' COFFEE25 '), cart.addCoupon('COFFEE25')])).toEqual([answer, undefined]);
  expect(dialog.mock.calls).toEqual([[text]]);
});
