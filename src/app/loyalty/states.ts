import { Injector, inject } from '@angular/core';
import { Ng2StateDeclaration } from '@uirouter/angular';
import { Retailer } from '../frame/config/retailer';
import { loadWithRetries } from '../frame/later';
import { quietly } from '../frame/quietly';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';

const { LOGGED_IN, NOT_ORGANIZATION_MEMBER } = PAGE_ACCESS;
const resolve = { retailerSettings: () => inject(Retailer).getRetailerSettings() };

/** Loads the shopper's coupons. After a failure, returns undefined, and the screen tries again. */
async function resolveCoupons(): Promise<unknown> {
  const injector = inject(Injector);
  const { Coupons } = await loadWithRetries(() => import('./coupons'));
  return quietly(injector.get(Coupons).get({}, { hideError: true }));
}

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.loyaltyClub',
    url: '/loyalty-club?{showRegistrationForm}&{showLookupForm}&{club:int}',
    // When this parameter changes, the screen isn't opened again, but updates itself.
    params: { club: { dynamic: true } },
    data: { stateAccess: NOT_ORGANIZATION_MEMBER, bodyClass: 'loyalty-club', metaTags: { title: 'Loyalty club' } },
    resolve,
    load: () => import('./club/loyalty-club').then(m => m.LoyaltyClubCtrl),
  }),
  screen({
    name: 'app.extendedLoyaltyClub',
    url: '/user-edit/extended-loyalty',
    data: { bodyClass: 'extended-loyalty-club', metaTags: { title: 'Extended loyalty club' } },
    resolve,
    load: () => import('./extended-loyalty-club/extended-loyalty-club').then(m => m.ExtendedLoyaltyClubCtrl),
  }),
  screen({
    name: 'app.premiumLoyaltyClub',
    url: '/premium-loyalty-club?{showRegistrationForm}&{showLookupForm}&{loyaltyClubDriverId}&{memberToken}',
    data: { bodyClass: 'premium-loyalty-club', metaTags: { title: 'Premium loyalty club' } },
    resolve,
    load: () => import('./premium-loyalty-club/premium-loyalty-club').then(m => m.PremiumLoyaltyClubCtrl),
  }),
  screen({
    name: 'app.specialDiscount',
    url: '/special-discount',
    data: {
      stateAccess: NOT_ORGANIZATION_MEMBER,
      bodyClass: 'special-discount',
      metaTags: { title: 'Employee Discount' },
    },
    load: () => import('./special-discount/special-discount').then(m => m.SpecialDiscountCtrl),
  }),
  screen({
    name: 'app.myCoupons',
    url: '/coupons?{filters:json}',
    data: { stateAccess: LOGGED_IN, bodyClass: 'sales', metaTags: { title: 'My coupons' } },
    // When this parameter changes, the screen isn't opened again, but updates itself.
    params: { filters: { dynamic: true } },
    resolve: { couponsData: resolveCoupons },
    load: () => import('./my-coupons/my-coupons').then(m => m.MyCouponsCtrl),
  }),
];
