import { Component, inject, input } from '@angular/core';
import { Session } from '../../../account/session';
import { User } from '../../../account/user';
import { Config } from '../../../frame/config/config';
import { MDesign } from '../../../frame/dialogs/m-design';
import { QvDialog } from '../../../frame/dialogs/qv-dialog/qv-dialog';
import { TranslatePipe, translate } from '../../../frame/filters/translate';

/** An account that waits for its e-mail address to be confirmed: offers to send the link again. */
@Component({
  selector: 'qv-activation-dialog',
  imports: [QvDialog, TranslatePipe],
  templateUrl: './activation-dialog.html',
})
export class ActivationDialog {
  private readonly config = inject(Config);
  private readonly session = inject(Session);
  private readonly user = inject(User);
  protected readonly design = inject(MDesign);
  private readonly own = this.design.activeDialog;
  readonly lines = input.required<string[]>();
  protected sending = false;

  protected async resend(): Promise<void> {
    this.sending = true;
    try {
      await this.user.resendActivationLink(this.session.emailForReActivation ?? '');
    } catch {
      return this.design.hide(undefined, this.own);
    }
    this.design.hide(undefined, this.own);
    const minutes = this.config.retailer?.settings.userEmailVerificationExpirationMinutes ?? '';
    void this.design.alert(
      translate(
        'A verification email will be sent to your email box. The link is valid for {link_ttl} minutes',
      ).replace('{link_ttl}', minutes),
    );
  }
}
