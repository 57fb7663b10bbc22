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
    if (data.isSuccess) this.reloadWithLogin(data.data);
    else if (data.isAbortedByUser) this.dialog.cancel();
  }

  /** Also logs the shopper in to the app, by reloading it with the login in its URL. */
  private reloadWithLogin({ foreignId, token }: { foreignId?: string | number; token?: string } = {}): void {
    if (!foreignId || !token) return;
    // `reloadAt` replaces the current entry of the browser's history, so that no entry contains the token.
    const login = { loginOrRegister: '1', id: String(foreignId), token };
    this.reload.reloadAt(withParams(this.destination.urlAfterReload, login));
  }
}
