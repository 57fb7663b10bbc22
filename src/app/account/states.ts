import { inject } from '@angular/core';
import { Ng2StateDeclaration } from '@uirouter/angular';
import { PAGE_ACCESS } from '../frame/routing/page-access';
import { screen } from '../frame/routing/screen';
import { User } from './user';

const { LOGGED_IN, NOT_LOGGED_IN } = PAGE_ACCESS;

export const states: Ng2StateDeclaration[] = [
  screen({
    name: 'app.account',
    url: '/account?addressDetails',
    // Removed from the URL once the address has been filled in. This must not reload the screen.
    params: { addressDetails: { dynamic: true } },
    data: { stateAccess: LOGGED_IN, bodyClass: 'account', metaTags: { title: 'Account' } },
    resolve: {
      userData: () => inject(User).getUserSettings(),
      addressDetails: ({ addressDetails }) => addressDetails,
    },
    load: () => import('./account/account').then(m => m.AccountCtrl),
  }),
  screen({
    name: 'app.loginOrRegister',
    url: '/login-or-register?{retState}&{retStateParams}&{title}&{subTitle}',
    data: { stateAccess: NOT_LOGGED_IN },
    load: () => import('./redirecting/redirecting').then(m => m.Redirecting),
  }),
  screen({
    name: 'app.forgottenPassword',
    url: '/forgotten-password',
    data: { stateAccess: NOT_LOGGED_IN, bodyClass: 'forgotten-password', metaTags: { title: 'Password reset' } },
    load: () => import('./forgotten-password/forgotten-password').then(m => m.ForgottenPasswordCtrl),
  }),
];
