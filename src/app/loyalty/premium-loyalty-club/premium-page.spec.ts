import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { LoginDialog } from '../../account/login-dialog';
import { Session } from '../../account/session';
import { User } from '../../account/user';
import { Api } from '../../frame/api/api';
import { Config } from '../../frame/config/config';
import { MDesign } from '../../frame/dialogs/m-design';
import { Links } from '../../frame/routing/links';
import { Coupons } from '../coupons';
import { Loyalty } from '../loyalty';
import { PointsRedemption } from '../points-redemption';
import { PremiumPage } from './premium-page';

const legal = (link: string) => ({ type: 10, isActive: true, content: { link } });
const loyaltyPageDesign = { 0: [legal('first'), legal('second')], 7: [legal('of members')] };

it.each([
  ['shows all its legal texts to shoppers who aren’t members', {}, ['first', 'second']],
  [
    'shows members only the first legal text',
    { id: 5, loyaltyClubs: [{ loyaltyClubDriverId: 4, loyaltyClubId: 7 }] },
    ['first'],
  ],
])('the premium page of a loyalty club %s', async (_name, settings, texts) => {
  const provide = (token: unknown, useValue: object = {}) => ({ provide: token, useValue });
  TestBed.configureTestingModule({
    providers: [
      PremiumPage,
      ...[Api, Coupons, Links, LoginDialog, Loyalty, MDesign, PointsRedemption, StateService].map(each =>
        provide(each),
      ),
      provide(Config, { retailer: { loyaltyClubDrivers: [{ loyaltyClubDriverId: 4, loyaltyPageDesign }] } }),
      provide(Session, { getUserLoginData: () => undefined }),
      provide(User, { settings }),
    ],
  });
  const page = TestBed.inject(PremiumPage);
  await page.load(4);
  expect(page.components.map(({ content }) => content?.link)).toEqual(texts);
  // Without a request for coupons, there must be no placeholder for them.
  expect(page.personalCoupons).toEqual([]);
});
