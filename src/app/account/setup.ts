import { EnvironmentProviders, Injector, Provider, inject, provideAppInitializer } from '@angular/core';
import { showUrlDialog, provideUrlDialog } from '../frame/dialogs/url-dialogs';
import { loadWithRetries } from '../frame/later';
import { onReturnOrReconnect } from '../frame/when-back';
import type { EmailVerification } from './email-verification/email-verification-service';
import type { InvitedUser } from './external-user-verification/external-user-verification-service';
import { loginDialog } from './login-url-dialog';
import { Session } from './session';

/** What this folder adds to the app: dialogs that URLs open, and code that runs at the start. */
export const setup: (Provider | EnvironmentProviders)[] = [
  provideAppInitializer(() => {
    const session = inject(Session);
    const finish = () => void session.completeInterruptedLogout();
    // Waits until the login from a link has begun, if there is one.
    setTimeout(finish);
    // Tries again when the shopper returns. The interrupted logout may be from another tab, or there was no network
    // before.
    onReturnOrReconnect(finish);
  }),
  loginDialog,
  provideUrlDialog<EmailVerification>({
    queryParams: ['emailVerification'],
    dataQueryParams: ['code'],
    // "Back" skips the closed dialog, so that the code in the link isn't sent again.
    isAskedOnce: true,
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { EmailVerificationService } = await loadWithRetries(
        () => import('./email-verification/email-verification-service'),
      );
      return injector.get(EmailVerificationService).doEmailVerification(paramValue);
    },
    show: ({ value: verificationResponse }) =>
      showUrlDialog({
        load: () => import('./email-verification/email-verification').then(m => m.EmailVerificationCtrl),
        inputs: { verificationResponse },
        fullscreen: 'column',
      }),
  }),
  provideUrlDialog<InvitedUser>({
    queryParams: ['invitedUser'],
    dataQueryParams: ['code'],
    canShow: ({ paramValue }) => !!paramValue,
    paramResolve: async ({ paramValue }) => {
      const injector = inject(Injector);
      const { ExternalUserVerificationService } = await loadWithRetries(
        () => import('./external-user-verification/external-user-verification-service'),
      );
      return injector.get(ExternalUserVerificationService).checkEmail(paramValue);
    },
    show: ({ value: checkEmailResponse }) =>
      showUrlDialog({
        load: () =>
          import('./external-user-verification/external-user-verification').then(m => m.ExternalUserVerificationCtrl),
        inputs: { checkEmailResponse },
        fullscreen: 'column',
      }),
  }),
];
