import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { showLinked, urlDialog } from '../frame/dialogs/url-dialogs';
import { insist } from '../frame/later';
import { whenBack } from '../frame/when-back';
import type { EmailVerification } from './email-verification/email-verification-service';
import type { InvitedUser } from './external-user-verification/external-user-verification-service';
import { loginDialog } from './login-url-dialog';
import { Session } from './session';

/** What this subsystem fills and starts: hooks, dialogs by address, work at start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const session = inject(Session);
    const finish = () => void session.finishLogout();
    // A link that opens the app begins its login first.
    setTimeout(finish);
    // It may have been another tab, or there was no network.
    whenBack(finish);
  }),
  loginDialog,
  urlDialog<EmailVerification>({
    queryParams: ['emailVerification'],
    dataQueryParams: ['code'],
    // The link can be used once.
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
