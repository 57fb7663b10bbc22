/*
 * Sends the entered phone number together with the invitation's code to the back end. A refusal is
 * shown at the phone field and leaves the dialog open. Otherwise the invitation is stored, this
 * dialog closes, and the URL parameters for the registration are set, in that order.
 */
import { Component, inject, input } from '@angular/core';
import { Registration } from '../registration';
import { QvDialogUrlManager } from '../../frame/dialogs/url-dialogs';
import { staying } from '../../frame/staying';
import { task } from '../../frame/task';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { quietly } from '../../frame/quietly';
import { FORM, FormToSend } from '../../frame/widgets/checked';
import { AccountDialog } from '../account-dialog';
import { isAnyPhone } from '../field-checks';
import { PersonField } from '../person-field';
import { ExternalUserVerificationService, InvitedUser } from './external-user-verification-service';

/** Asks invited shoppers for the phone number that the retailer has of them, then opens the registration. */
@Component({
  selector: 'qv-external-user-verification',
  imports: [AccountDialog, FORM, PersonField, TranslatePipe],
  templateUrl: './external-user-verification.html',
})
export class ExternalUserVerificationCtrl {
  private readonly invitations = inject(ExternalUserVerificationService);
  private readonly registration = inject(Registration);
  private readonly staying = staying();
  private readonly urlDialogs = inject(QvDialogUrlManager);
  /**
   * Only a successful result has an e-mail address, so the result must be narrowed before its
   * values can be passed to submit().
   */
  readonly checkEmailResponse = input.required<InvitedUser>();

  protected phone = '';

  protected readonly phoneProblem = (phone: string) =>
    isAnyPhone(phone) ? translate('Invalid phone number') : undefined;
  protected readonly close = () => void this.urlDialogs.backClose();

  protected readonly submit = task(async (code: string, email: string, form: FormToSend) => {
    // The service returns the error text instead of rejecting, so a plain check is enough and
    // undefined means that the number is right.
    const phoneError = await this.staying(this.invitations.doExternalUserVerification(code, this.phone));
    if (phoneError) return form.showRefusal('phoneNumber', phoneError);
    // Stored before the registration opens, so that the code is already there when that dialog
    // starts.
    this.registration.storeInvitation(code, email);
    await this.urlDialogs.backClose();
    const registration = { loginOrRegister: 1, registrationTab: 1, registrationEmail: email };
    setTimeout(() => quietly(this.urlDialogs.setDialogParams(registration)));
  });
}
