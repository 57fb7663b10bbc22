import { Component } from '@angular/core';
import { requestErrorText } from '../../../frame/api/failure-text';
import type { RequestError } from '../../../frame/api/types';
import { FILTERS } from '../../../frame/filters/filters';
import { leftToRight } from '../../../frame/filters/left-to-right';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { FORM } from '../../../frame/widgets/checked';
import { CodeBoxes } from '../../code-boxes/code-boxes';
import { LOGIN_OR_REGISTER_SCREENS } from '../../enums';
import { MaskedPipe } from '../../masked';
import { CodeLogin, isSuspended } from '../../one-time-code/code-login';
import { PhoneOrEmail } from '../../one-time-code/phone-or-email';

const { ENTER_OTP_PHONE_OR_EMAIL, OTP_ERROR } = LOGIN_OR_REGISTER_SCREENS;
const TOO_MANY_TRIES = 'Sorry, you have exceeded the number of attempts allowed for the current user.';

/** Logs shoppers in with a code that is sent to their phone or e-mail address. */
@Component({
  selector: 'one-time-code-login',
  imports: [CodeBoxes, FILTERS, FORM, MaskedPipe, PhoneOrEmail, QvIcon],
  templateUrl: './one-time-code.html',
  styleUrl: './one-time-code.scss',
  host: { class: 'stack' },
})
export class OneTimeCodeLogin extends CodeLogin {
  /** The text below an error. Asks the shopper to try again, or to call customer service. */
  protected get helpText(): string {
    const { contactPhone = '', settings } = this.retailerData();
    const text = this.showAccountSuspended
      ? translate('please try again later or contact customer service for assistance: XXX-XXXXXX')
      : translate('please try again or contact customer service for assistance: XXX-XXXXXX');
    return text
      .replace('{otpUserBlockMinutes}', () => settings.otpUserBlockMinutes ?? '')
      .replace('XXX-XXXXXX', () => leftToRight(contactPhone));
  }

  /** Lets the shopper enter another phone number or e-mail address. "Back" restores the previous one. */
  protected goToEnterOtp(): void {
    this.views().show(ENTER_OTP_PHONE_OR_EMAIL);
    this.views().otpPhoneOrEmail = '';
    this.showAccountSuspended = false;
  }

  protected override requestCode(credential: string): Promise<void> {
    return this.session.generateOtpCode(credential, this.views().otpOptionSelected);
  }

  protected override showSendingFailure(failure: RequestError): void {
    const error = failure.response?.error;
    this.showAccountSuspended = isSuspended(error);
    const isKnown = error === 'User not found' || error === 'multipleUsersWithSamePhoneNumber';
    if (isKnown || this.showAccountSuspended) this.views().show(OTP_ERROR);
    else this.problem = requestErrorText(failure);
  }

  protected override async logInWithCode(): Promise<() => void> {
    const { otpPhoneOrEmail, otpOptionSelected } = this.views();
    await this.session.loginWithToken({
      token: this.code,
      otpCredentials: otpPhoneOrEmail,
      otpType: otpOptionSelected,
    });
    return () => this.loggedIn.emit();
  }

  protected override handleRefusal(refusal: Partial<RequestError>): void {
    const { otpUserBlockAttempts } = this.retailerData().settings;
    if (!isSuspended(refusal.response?.error)) return this.countWrongCode(otpUserBlockAttempts);
    this.showAccountSuspended = true;
    this.views().show(OTP_ERROR);
    this.countWrongCode(otpUserBlockAttempts, `${translate(TOO_MANY_TRIES)} ${this.helpText}`);
  }
}
