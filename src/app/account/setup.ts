import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { showLinked, urlDialog } from '../frame/dialogs/url-dialogs';
import { insist } from '../frame/later';
import { whenBack } from '../frame/when-back';
import type { EmailVerification } from './email-verification/email-verification-service';
import type { InvitedUser } from './external-user-verification/external-user-verification-service';
import { loginDialog } from './login-url-dialog';
import { Session } from './session';

/** What this folder adds to the app: dialogs that URLs open, and code that runs at the start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const session = inject(Session);
    const finish = () => void session.finishLogout();
    // Waits until the login from a link has begun, if there is one.
    setTimeout(finish);
    // Tries again when the shopper returns. The interrupted logout may be from another tab, or there was no network
    // before.
    whenBack(finish);
  }),
  loginDialog,
  urlDialog<EmailVerification>({
    queryParams: ['emailVerification'],
    dataQueryParams: ['code'],
    // The code in the link can be used only once.
    isAskedOnce: true,
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { EmailVerificationService } = await insist(
        () => import('./email-verification/email-verification-service'),
      );
      return injector.get(EmailVerificationService).doEmailVerification(paramValue);
    },
    show: ({ value: verificationResponse }) =>
      showLinked({
        load: () => import('./email-verification/email-verification').then(m => m.EmailVerificationCtrl),
        inputs: { verificationResponse },
        fullscreen: 'column',
      }),
  }),
  urlDialog<InvitedUser>({
    queryParams: ['invitedUser'],
    dataQueryParams: ['code'],
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { ExternalUserVerificationService } = await insist(
        () => import('./external-user-verification/external-user-verification-service'),
      );
      return injector.get(ExternalUserVerificationService).checkEmail(paramValue);
    },
    show: ({ value: checkEmailResponse }) =>
      showLinked({
        load: () =>
          import('./external-user-verification/external-user-verification').then(m => m.ExternalUserVerificationCtrl),
        inputs: { checkEmailResponse },
        fullscreen: 'column',
      }),
  }),
];
