import { TestBed } from '@angular/core/testing';
import { provideUIRouter } from '@uirouter/angular';
import { ORGANIZATION_TYPES } from '../../account/enums';
import { LoginDialog } from '../../account/login-dialog';
import type { UserLoyaltyClub } from '../../account/types';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Cart } from '../../cart/cart';
import { CART_LINE_TYPES } from '../../cart/enums';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { Navigation } from '../../frame/navigation';
import { EnLanguage, HeLanguage } from '../../translations/languages';
import type { HomepageCard } from '../types';
import { QvPointRedemption } from './qv-point-redemption';

/** Removes all white space, because the text has none where elements are only separated by a gap. */
const compact = (text: string) => text.replace(/\s+/g, '');
const said = (en: string) => ({ text: { en } });
/** The retailer has left this text empty in English, so the one in the retailer's language is shown. */
const buttons = { loyaltyCouponsBtn: { isActive: true, text: { en: '', he: 'coupons' } } };
const userType: Record<number, HomepageCard> = {
  1: { title: said('{points amount}!'), subTitle: said('worth {cashback amount}'), specialsAndCouponsBtns: buttons },
  2: {
    title: said('{points amount}'),
    subTitle: said('{money amount} to go'),
    progressBar: said('{points amount} of'),
  },
  3: { title: said('Join us'), button: said('Join') },
  4: { title: said('None yet'), subTitle: said('from {points amount} on'), specialsAndCouponsBtns: buttons },
};

const membership = (loyaltyClubId = 1): UserLoyaltyClub => ({ id: 9, loyaltyClubId, loyaltyClubDriverId: 3 });

interface Visitor {
  clubs?: UserLoyaltyClub[];
  points?: number | string;
  coupons?: number;
  /** The types of the lines in the cart. */
  cart?: number[];
  organizationTypeId?: number;
}

async function show(visitor: Visitor | undefined, isActive = true): Promise<string> {
  const club = {
    pointsToCashback: true,
    pointsToCashbackRatio: 0.07,
    minPointsNum: 100,
    loyaltyPages: { homepage: { isActive, userType } },
  };
  const driver = { id: 1, loyaltyClubDriverId: 3, loyaltyClubIds: [1], clientConfig: { loyaltyClubs: { 1: club } } };
  const retailer = { loyaltyClubDriver: driver, loyaltyClubDrivers: [driver], settings: {} };
  const settings = visitor ? { id: 5, loyaltyClubs: visitor.clubs } : {};
  const request = async ({ url }: { url: string }) => {
    if (url.endsWith('specials')) return { total: 2 };
    if (visitor?.points === undefined) throw new Error('out of reach');
    return { points: visitor.points };
  };
  TestBed.configureTestingModule({
    providers: [
      provideUIRouter({ states: ['app', 'app.myCoupons', 'app.loyaltyClub'].map(name => ({ name })) }),
      { provide: Api, useValue: { request } },
      { provide: Cart, useValue: { lines: visitor?.cart?.map(type => ({ type })) ?? [] } },
      {
        provide: Config,
        useValue: { retailer, language: EnLanguage, retailerLanguage: HeLanguage, waitForInit: async () => true },
      },
      { provide: LoginDialog, useValue: {} },
      { provide: Navigation, useValue: { numberOfCoupons: visitor?.coupons } },
      {
        provide: User,
        useValue: { settings, getUserSettings: async () => settings },
      },
      {
        provide: Session,
        useValue: { getUserLoginData: () => visitor },
      },
    ],
  });
  const fixture = TestBed.createComponent(QvPointRedemption);
  await fixture.whenStable();
  await new Promise(resolve => setTimeout(resolve));
  fixture.detectChanges();
  return compact(fixture.nativeElement.textContent);
}

it.each<[string, Visitor | undefined, string]>([
  ['invites a guest to join', undefined, 'Join us Join'],
  ['invites a shopper without a club to join', { clubs: [] }, 'Join us Join'],
  [
    'isn’t shown to a shopper who buys on credit for an organization',
    { clubs: [], organizationTypeId: ORGANIZATION_TYPES.OBLIGO },
    '',
  ],
  ['isn’t shown to a shopper who is buying a membership', { clubs: [], cart: [CART_LINE_TYPES.REGISTER_LOYALTY] }, ''],
  [
    'tells a member with enough points how much money these are worth',
    { clubs: [membership()], points: 100, coupons: 7 },
    '100! worth 7 7 coupons',
  ],
  [
    'tells a member with too few points how many are missing',
    { clubs: [membership()], points: 40 },
    '40 60 to go 40 of 100',
  ],
  [
    'shows a number of points that the back end sends as a text',
    { clubs: [membership()], points: '40.4' },
    '40 60 to go 40 of 100',
  ],
  [
    'shows the minimum and the coupons to a member without points',
    { clubs: [membership()], points: 0, coupons: 0 },
    'None yet from 100 on 100 0 coupons',
  ],
  [
    'isn’t shown to a member without points until their coupons have been counted',
    { clubs: [membership()], points: 0 },
    '',
  ],
  [
    'isn’t shown to a member whose points can’t be redeemed for money',
    { clubs: [membership(2)], points: 500, coupons: 1 },
    '',
  ],
  ['isn’t shown to a member whose points can’t be loaded', { clubs: [membership()], coupons: 1 }, ''],
])('the loyalty club’s section on the home screen %s', async (_name, visitor, text) => {
  expect(await show(visitor)).toBe(compact(text));
});

it('the loyalty club’s section on the home screen isn’t shown if the retailer has switched it off', async () =>
  expect(await show(undefined, false)).toBe(''));
