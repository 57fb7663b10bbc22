import { Component, DestroyRef, inject, input, output, viewChild } from '@angular/core';
import { FormsModule, NgForm } from '@angular/forms';
import { textOfFailure } from '../../../frame/api/failure-text';
import { isOutage } from '../../../frame/api/outage';
import type { RequestError } from '../../../frame/api/types';
import type { RetailerSettings } from '../../../frame/config/types';
import { FILTERS } from '../../../frame/filters/filters';
import { translate } from '../../../frame/filters/translate';
import { QvIcon } from '../../../frame/icons/icon';
import { Checked, ProblemOf, focusFirstProblem } from '../../../frame/widgets/checked';
import { CodeBoxes } from '../../code-boxes/code-boxes';
import { LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS, LoginWithOtpOption } from '../../enums';
import { isEmail, isPhoneForCode } from '../../field-checks';
import type { LoginViews } from '../../login-views';
import { MaskedPipe } from '../../masked';
import { PhoneCharacters } from '../../phone-characters';
import { Session } from '../../session';
import { WrongCodes } from '../../wrong-codes';

const SUSPENDED = 'Account has been suspended';
const { ENTER_OTP_PHONE_OR_EMAIL, ENTER_CODE_TO_VALIDATE, OTP_ERROR } = LOGIN_OR_REGISTER_SCREENS;

/** Logs a shopper in with a code that comes to the phone or by e-mail. It stays while the dialog shows other views. */
@Component({
  selector: 'one-time-code-login',
  imports: [Checked, CodeBoxes, FILTERS, FormsModule, MaskedPipe, PhoneCharacters, ProblemOf, QvIcon],
  templateUrl: './one-time-code.html',
  styleUrl: './one-time-code.scss',
})
export class OneTimeCodeLogin {
  private readonly destroyRef = inject(DestroyRef);
  private readonly session = inject(Session);
  readonly views = input.required<LoginViews>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly loggedIn = output();
  /** The dialog is to begin anew. */
  readonly tooManyWrong = output();

  protected code = '';
  protected isSending = false;
  protected showInvalidOrExpiredText = false;
  /** Why no code could be sent or checked. */
  protected problem = '';
  protected showAccountSuspended = false;
  protected readonly SCREENS = LOGIN_OR_REGISTER_SCREENS;
  protected readonly OPTIONS = LOGIN_WITH_OTP_OPTIONS;
  protected readonly isEmail = isEmail;
  protected readonly isPhoneForCode = isPhoneForCode;
  private readonly boxes = viewChild(CodeBoxes);
  private readonly wrongCodes = new WrongCodes();

  protected get isByPhone(): boolean {
    return this.views().otpOptionSelected === LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  }

  protected get numberOfDigits(): number {
    return Number(this.retailerData().settings.numberOfDigitsForOTP) || 0;
  }

  /** Whom to call, and when to try again. */
  protected get help(): string {
    const { contactPhone = '', settings } = this.retailerData();
    const text = this.showAccountSuspended
      ? translate('please try again later or contact customer service for assistance: XXX-XXXXXX')
      : translate('please try again or contact customer service for assistance: XXX-XXXXXX');
    return text
      .replace('{otpUserBlockMinutes}', () => settings.otpUserBlockMinutes ?? '')
      .replace('XXX-XXXXXX', () => contactPhone);
  }

  protected showEnterSmsOrMail(option: LoginWithOtpOption): void {
    const views = this.views();
    views.otpPhoneOrEmail = '';
    views.otpOptionSelected = option;
    views.show(ENTER_OTP_PHONE_OR_EMAIL);
  }

  protected send(form: NgForm, element: HTMLFormElement): void {
    if (form.invalid) focusFirstProblem(element);
    else void this.sendOneTimeCode();
  }

  protected async sendOneTimeCode(): Promise<void> {
    const views = this.views();
    const { otpPhoneOrEmail, otpOptionSelected, current } = views;
    if (!otpPhoneOrEmail || this.isSending) return;
    this.isSending = true;
    this.code = this.problem = '';
    try {
      await this.session.generateOtpCode(otpPhoneOrEmail, otpOptionSelected);
      this.showInvalidOrExpiredText = false;
      // The shopper may have gone elsewhere meanwhile.
      if (views.current === current) {
        views.show(ENTER_CODE_TO_VALIDATE);
        this.boxes()?.waitForMessage();
      }
    } catch (failure) {
      if (views.current === current) this.explainUnsent(failure as RequestError);
    }
    this.isSending = false;
  }

  private explainUnsent(failure: RequestError): void {
    const error = errorOf(failure);
    this.showAccountSuspended = error.includes(SUSPENDED);
    const isKnown = error === 'User not found' || error === 'multipleUsersWithSamePhoneNumber';
    if (isKnown || this.showAccountSuspended) this.views().show(OTP_ERROR);
    else this.problem = textOfFailure(failure);
  }

  protected async validateOtpCode(): Promise<void> {
    const views = this.views();
    if (this.isSending || this.code.length < this.numberOfDigits) return;
    this.isSending = true;
    this.problem = '';
    try {
      await this.session.loginWithToken(undefined, this.code, views.otpPhoneOrEmail, views.otpOptionSelected);
    } catch (failure) {
      this.isSending = false;
      if (!this.destroyRef.destroyed && views.current === ENTER_CODE_TO_VALIDATE) this.explain(failure);
      return;
    }
    this.isSending = false;
    if (!this.destroyRef.destroyed) this.loggedIn.emit();
  }

  private explain(failure: unknown): void {
    // That says nothing of the code.
    this.showInvalidOrExpiredText = !isOutage(failure);
    if (isOutage(failure)) return void (this.problem = textOfFailure(failure as RequestError));
    if (errorOf(failure).includes(SUSPENDED)) {
      this.showAccountSuspended = true;
      this.views().show(OTP_ERROR);
    }
    if (this.wrongCodes.add(this.retailerData().settings.otpUserBlockAttempts)) this.tooManyWrong.emit();
  }

  /** To another number or address than before, which the way back still knows. */
  protected goToEnterOtp(): void {
    this.views().show(ENTER_OTP_PHONE_OR_EMAIL);
    this.views().otpPhoneOrEmail = '';
    this.showAccountSuspended = false;
  }
}

const errorOf = (failure: unknown): string => (failure as Partial<RequestError>).response?.error ?? '';
