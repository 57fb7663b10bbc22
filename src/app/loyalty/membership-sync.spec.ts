import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { ORGANIZATION_TYPES } from '../account/enums';
import { LoginDialog } from '../account/login-dialog';
import type { UserLoginData, UserSettings } from '../account/types';
import { Session } from '../account/session';
import { User } from '../account/user';
import { Cart } from '../cart/cart';
import { CART_LINE_TYPES } from '../cart/enums';
import { Api } from '../frame/api/api';
import { Config } from '../frame/config/config';
import { Destination } from '../frame/routing/destination';
import { LoyaltyIFrameDialog } from './loyalty-iframe-dialog';
import { MembershipSync } from './membership-sync';

interface Situation {
  isAutoConnectActive?: boolean;
  login?: Partial<UserLoginData>;
  lines?: object;
  isUnread?: boolean;
  isLeaving?: boolean;
  isPaying?: boolean;
}

it.each<[name: string, situation: Situation, leadsTo: string[]]>([
  ['opens for a shopper who isn’t a member', {}, ['app.loyaltyClub']],
  ['doesn’t open if the back end has just made the shopper a member', { isAutoConnectActive: true }, []],
  [
    'doesn’t open for a shopper who buys on credit for an organisation',
    { login: { organizationTypeId: ORGANIZATION_TYPES.OBLIGO } },
    [],
  ],
  ['doesn’t open if the membership is in the cart', { lines: { 70: { type: CART_LINE_TYPES.REGISTER_LOYALTY } } }, []],
  ['doesn’t open if the account can’t be loaded', { isUnread: true }, []],
  ['doesn’t open if the shopper has logged out in the meantime', { isLeaving: true }, []],
  ['doesn’t open while the shopper is paying', { isPaying: true }, []],
])(
  'the screen for joining an obligatory loyalty club %s',
  async (_name, { isAutoConnectActive, login, lines, isUnread, isLeaving, isPaying }, leadsTo) => {
    const driver = { id: 1, isActive: true, clientConfig: { isRegisterToClubObligation: true, isAutoConnectActive } };
    const retailer = { settings: {}, loyaltyClubDriver: driver, loyaltyClubDrivers: [driver] };
    const known: Partial<UserLoginData> = { uid: 5, ...login };
    const settings: UserSettings = isUnread ? {} : { id: 5 };
    let isMember = false;
    let isGone = false;
    const opened: string[] = [];
    const provide = (token: unknown, useValue: object = {}) => ({ provide: token, useValue });
    TestBed.configureTestingModule({
      providers: [
        provide(Api, { request: async () => (isMember = true) }),
        provide(Cart, { total: {}, isSynced: true, lines: lines ?? {} }),
        provide(Config, { retailer }),
        provide(Destination, { isAtOrGoingTo: () => !!isPaying }),
        provide(LoginDialog),
        provide(LoyaltyIFrameDialog, { showIfMustJoin: async () => false }),
        provide(StateService, { go: async (name: string) => opened.push(name) }),
        provide(Session, { getUserLoginData: () => (isGone ? undefined : known) }),
        provide(User, {
          settings,
          getUserSettings: async (isForced?: boolean) => {
            if (isForced && isMember) known.loyaltyClubCardId = 9;
            isGone = !!isLeaving;
            return settings;
          },
        }),
      ],
    });
    await TestBed.inject(MembershipSync).syncLoyaltyMembership();
    expect(opened).toEqual(leadsTo);
  },
);
