import { Type } from '@angular/core';
import { TestBed } from '@angular/core/testing';
import { StateService } from '@uirouter/angular';
import { createCart } from '../../testing/cart';
import { DataLayer } from '../analytics/data-layer';
import { MDesign } from '../frame/dialogs/m-design';
import { QvDialogUrlManager } from '../frame/dialogs/url-dialogs';
import { ObligatoryClub } from '../loyalty/obligatory-club';
import type { LeadsTo } from './after-login';
import { QvCaptcha } from './captcha/qv-captcha';
import { LoginDialog } from './login-dialog';
import { LoginOrRegisterCtrl } from './login-or-register/login-or-register';
import { Welcome } from './login-or-register/welcome';
import { LoginOrRegisterCtrlV2 } from './login-or-register-v2/login-or-register-v2';
import { Registration } from './registration';
import { Session } from './session';
import { User } from './user';
import { UserVerificationDialog } from './user-verification/user-verification-dialog';

type Closing = 'before the response' | 'for the club’s own page' | 'afterwards';

const dialogs: Record<string, Type<unknown>> = {
  'the shop’s login': LoginOrRegisterCtrl,
  'the login for shop and club': LoginOrRegisterCtrlV2,
};

it.each<[opens: 'the next screen' | 'no other screen', closes: Closing, dialog: string]>([
  ['the next screen', 'afterwards', 'the shop’s login'],
  ['the next screen', 'for the club’s own page', 'the shop’s login'],
  ['no other screen', 'before the response', 'the shop’s login'],
  ['the next screen', 'afterwards', 'the login for shop and club'],
  ['no other screen', 'before the response', 'the login for shop and club'],
])('registering opens %s if the login dialog closes %s (dialog: %s)', async (opens, closes, name) => {
  const dialog = dialogs[name];
  const opened: string[] = [];
  const close = async (when: Closing) => {
    if (when === closes) fixture.destroy();
  };
  const provide = (token: unknown, useValue: object = {}) => ({ provide: token, useValue });
  TestBed.overrideComponent(dialog, { set: { template: '', imports: [] } });
  createCart({
    providers: [
      provide(DataLayer),
      provide(LoginDialog),
      provide(MDesign, { waitUntilNoneBlocks: async () => undefined }),
      provide(ObligatoryClub),
      provide(QvCaptcha),
      provide(UserVerificationDialog),
      provide(QvDialogUrlManager, { backClose: () => close('afterwards') }),
      provide(Registration, {
        async register(_user: unknown, welcome: () => Promise<void>) {
          await close('before the response');
          await welcome();
          return true;
        },
      }),
      provide(Session, { getUserLoginData: () => undefined, holdBackReload: () => () => undefined }),
      provide(StateService, { go: async (name: string) => opened.push(name) }),
      provide(User, { getUserSettings: async () => ({}), isVerified: () => true }),
      provide(Welcome, { verifyAndGreetNewShopper: () => close('for the club’s own page') }),
    ],
  });
  const fixture = TestBed.createComponent(dialog);
  fixture.componentRef.setInput('retailerData', {});
  const screen = fixture.componentInstance as { leadsTo: LeadsTo; register(): Promise<void> };
  screen.leadsTo = { state: 'app.cart' };
  await screen.register();
  expect(opened).toEqual(opens === 'the next screen' ? ['app.cart'] : []);
});
