import { TestBed } from '@angular/core/testing';
import { UIRouterGlobals } from '@uirouter/angular';
import { LoginDialog } from '../account/login-dialog';
import { Session } from '../account/session';
import { Api } from '../frame/api/api';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { CouponCode, isPersonalCode } from './coupon-code';

it.each([
  ['AB-12345678', true],
  ['AB_12345678', true],
  ['AB-12345678-9', true],
  ['AB-1234567', false],
  ['-12345678', false],
  ['COFFEE25', false],
])('%s was made for one shopper: %s', (code, expected) => expect(isPersonalCode(code)).toBe(expected));

it.each([
  ['refused', 404, 'fed-1234abcd'],
  ['lost', 0, undefined],
])(
  'a personal code in other capitals than it is printed in, whose first request is %s',
  async (_, statusCode, found) => {
    const request = vi.fn(async ({ data: { uniqueCode } }: { data: { uniqueCode: string } }) =>
      uniqueCode === 'fed-1234abcd' ? [uniqueCode] : Promise.reject({ statusCode }),
    );
    TestBed.configureTestingModule({
      providers: [
        { provide: Api, useValue: { request } },
        { provide: LoginDialog, useValue: {} },
        { provide: QvDialogUrlManager, useValue: {} },
        { provide: UIRouterGlobals, useValue: {} },
        { provide: Session, useValue: { getUserLoginData: () => ({ uid: 1 }) } },
      ],
    });
    const coupon = TestBed.inject(CouponCode).find('Fed-1234abcd');
    expect(await coupon.catch(() => undefined)).toBe(found);
  },
);
