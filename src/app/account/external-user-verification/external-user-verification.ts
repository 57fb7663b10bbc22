import { Component, inject, input } from '@angular/core';
import { FormsModule } from '@angular/forms';
import { Registration } from '../registration';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { TranslatePipe } from '../../frame/filters/translate';
import { TypedAs } from '../../frame/widgets/typed-as';
import { AccountDialog } from '../account-dialog';
import { isAnyPhone } from '../field-checks';
import { ExternalUserVerificationService, InvitedUser } from './external-user-verification-service';

/** Asks an invited shopper for the phone number that the retailer knows, and leads on to the registration. */
@Component({
  selector: 'qv-external-user-verification',
  imports: [AccountDialog, FormsModule, TranslatePipe, TypedAs],
  templateUrl: './external-user-verification.html',
  styles: `
    p,
    .field {
      margin-block-end: var(--s4);
    }
  `,
})
export class ExternalUserVerificationCtrl {
  private readonly invitations = inject(ExternalUserVerificationService);
  private readonly registration = inject(Registration);
  private readonly urlDialogs = inject(QvDialogUrlManager);
  readonly checkEmailResponse = input.required<InvitedUser>();

  protected phone = '';
  protected phoneError = '';
  protected isSending = false;

  protected readonly close = () => void this.urlDialogs.backClose();

  protected async submit(code: string, email: string, field: HTMLElement): Promise<void> {
    this.phoneError = '';
    if (isAnyPhone(this.phone)) this.phoneError = 'Invalid phone number';
    else {
      this.isSending = true;
      this.phoneError = (await this.invitations.doExternalUserVerification(code, this.phone)) ?? '';
      this.isSending = false;
    }
    // The shopper may have gone back meanwhile.
    if (!field.isConnected) return;
    if (this.phoneError) return field.focus();
    this.registration.externalUserCode = code;
    await this.urlDialogs.backClose();
    const registration = { loginOrRegister: 1, registrationTab: 1, registrationEmail: email };
    setTimeout(() => this.urlDialogs.setDialogParams(registration).catch(() => undefined));
  }
}
