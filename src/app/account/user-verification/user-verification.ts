import { Component, OnInit, inject, input } from '@angular/core';
import { Api } from '../../frame/api/api';
import { isOutage } from '../../frame/api/outage';
import { alertFailure } from '../../frame/api/tell-failure';
import type { ApiOptions, RequestError } from '../../frame/api/types';
import { Config } from '../../frame/config/config';
import { OpenDialog } from '../../frame/dialogs/open-dialog';
import { Events } from '../../frame/events';
import { TranslatePipe, translate } from '../../frame/filters/translate';
import { QvIcon } from '../../frame/icons/icon';
import { quietly } from '../../frame/quietly';
import { FORM } from '../../frame/widgets/checked';
import { AccountDialog } from '../account-dialog';
import { CodeBoxes } from '../code-boxes/code-boxes';
import { PHONE_TYPES, USER_VERIFICATION_STATUS } from '../enums';
import { isAnyPhone } from '../field-checks';
import { PersonField } from '../person-field';
import type { UserSettings } from '../types';
import { User } from '../user';

const TAKEN = 'The given phone number already exists in the system';

/** Verifies the shopper's phone number with a code that is sent to it. */
@Component({
  selector: 'qv-user-verification',
  imports: [AccountDialog, CodeBoxes, FORM, PersonField, QvIcon, TranslatePipe],
  templateUrl: './user-verification.html',
  styleUrl: './user-verification.scss',
})
export class UserVerificationCtrl implements OnInit {
  private readonly api = inject(Api);
  protected readonly config = inject(Config);
  private readonly dialog = inject(OpenDialog);
  private readonly events = inject(Events);
  private readonly user = inject(User);
  /** Whether to greet the shopper, because they have just registered. */
  readonly isPostRegistration = input(false);

  protected userData?: UserSettings;
  protected isVerified = false;
  /** Whether the dialog asks for the code that was sent. Otherwise, it asks for the phone number. */
  protected codeSent = false;
  protected phoneNumber = '';
  protected code = '';
  protected verifyError = false;
  protected uniqPhoneError = false;
  protected inPrgress = false;

  protected readonly close = () => this.dialog.hide();

  ngOnInit(): void {
    void this.reloadVerificationStatus();
  }

  protected readonly phoneProblem = (value: string) =>
    value ? isAnyPhone(value) : translate('Please enter your phone number');

  /** Sends a code to this phone number, or by default to the one that got the last code. */
  protected async send(phoneNumber?: string): Promise<void> {
    this.uniqPhoneError = false;
    try {
      await this.post('_send', { phoneNumber });
      this.verifyError = false;
      this.codeSent = true;
      this.code = '';
    } catch (failure) {
      this.uniqPhoneError = (failure as RequestError).response?.error === TAKEN;
    }
  }

  protected async verify(): Promise<void> {
    this.verifyError = false;
    const failure = await this.post('_verify', { code: this.code }, { hideError: true }).then(
      () => undefined,
      (error: RequestError) => error,
    );
    this.verifyError = !!failure && !isOutage(failure);
    if (this.verifyError) return;
    // Even without a response, the back end may have accepted the code.
    await this.reloadVerificationStatus();
    if (failure && !this.isVerified) alertFailure(this.events, failure);
  }

  private async post(path: string, data: object, options?: ApiOptions): Promise<void> {
    this.inPrgress = true;
    try {
      await this.api.request(
        { method: 'POST', url: `/v2/retailers/:rid/users/:uid/verification/${path}`, data },
        options,
      );
    } finally {
      this.inPrgress = false;
    }
  }

  private async reloadVerificationStatus(): Promise<void> {
    const record = await quietly(this.user.getUserSettings(true));
    if (!record) return;
    const { verificationStatusId: status, verificationCodeExpiration: expiration, phones = [] } = record;
    this.userData = record;
    this.isVerified = status === USER_VERIFICATION_STATUS.VERIFIED;
    this.codeSent = status === USER_VERIFICATION_STATUS.SENT && !!expiration && new Date(expiration) > new Date();
    const phone = phones.find(({ typeVal }) => typeVal === PHONE_TYPES.MOBILE || typeVal === PHONE_TYPES.VERIFY);
    if (phone) this.phoneNumber = phone.phoneNumber ?? '';
  }
}
