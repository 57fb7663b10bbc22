import { Component, inject, input } from '@angular/core';
import { LoginDialog } from '../login-dialog';
import { withParams } from '../../frame/config/start-address';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { Reload } from '../../frame/reload';
import { Destination } from '../../frame/routing/destination';
import { PartnerPage } from '../../frame/widgets/partner-page';

/** A message from the retailer's login page: the shopper has logged in, or has cancelled. */
type Message =
  | { isSuccess: true; data?: { foreignId?: string | number; token?: string } }
  | { isSuccess: false; isAbortedByUser?: boolean }
  | null;

/** Shows the retailer's own login page in an iframe. */
@Component({
  selector: 'external-registration',
  imports: [PartnerPage],
  template: `
    <partner-page
      frameId="external_login"
      heading="Login"
      [url]="url()"
      [data]="data()"
      (ready)="loginDialog.iframeIsReady = true"
      (said)="handleMessage($any($event))"
    />
  `,
})
export class ExternalRegistrationIFrameCtrl {
  private readonly destination = inject(Destination);
  private readonly dialog = inject(OpenDialog);
  protected readonly loginDialog = inject(LoginDialog);
  private readonly reload = inject(Reload);
  readonly url = input.required<string>();
  readonly data = input.required<{ retailerId: number }>();

  protected handleMessage(data: Message): void {
    if (typeof data !== 'object' || !data) return;
    if (data.isSuccess) this.reloadAppWithLogin(data.data);
    else if (data.isAbortedByUser) this.dialog.cancel();
  }

  /** Reloads the app with the login in its URL. The app then logs the shopper in. */
  private reloadAppWithLogin({ foreignId, token }: { foreignId?: string | number; token?: string } = {}): void {
    if (!foreignId || !token) return;
    // `reloadAt` adds no entry to the browser's history, and the next start removes the token from the URL. So the
    // token doesn't stay in the history.
    const login = { loginOrRegister: '1', id: String(foreignId), token };
    this.reload.reloadAt(withParams(this.destination.urlAfterReload, login));
  }
}
