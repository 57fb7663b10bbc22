import { DestroyRef, Directive, inject, input, output, viewChild } from '@angular/core';
import { requestErrorText } from '../../frame/api/failure-text';
import { isOutage } from '../../frame/api/outage';
import type { RequestError } from '../../frame/api/types';
import type { RetailerSettings } from '../../frame/config/types';
import { translate } from '../../frame/filters/translate';
import { CodeBoxes } from '../code-boxes/code-boxes';
import { LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS, LoginWithOtpOption } from '../enums';
import type { LoginViews } from '../login-views';
import { Session } from '../session';

const SUSPENDED = 'Account has been suspended';
const { ENTER_OTP_PHONE_OR_EMAIL } = LOGIN_OR_REGISTER_SCREENS;

/**
 * Base class of the components for a login with a one-time code. The login dialog keeps the component when it shows
 * another view, such as the registration. So a response may arrive after the shopper has left the view for the code.
 */
@Directive()
export abstract class CodeLogin {
  private readonly destroyRef = inject(DestroyRef);
  protected readonly session = inject(Session);
  readonly views = input.required<LoginViews>();
  readonly retailerData = input.required<RetailerSettings>();
  readonly loggedIn = output();

  protected code = '';
  protected isSending = false;
  protected showInvalidOrExpiredText = false;
  /** Why no code could be sent or checked. */
  protected problem = '';
  protected showAccountSuspended = false;
  protected readonly SCREENS = LOGIN_OR_REGISTER_SCREENS;
  protected readonly OPTIONS = LOGIN_WITH_OTP_OPTIONS;
  private readonly boxes = viewChild(CodeBoxes);
  private wrongCodes = 0;

  /** Has the back end send a code to this phone number or e-mail address. */
  protected abstract requestCode(credential: string): Promise<void>;
  protected abstract showSendingFailure(failure: RequestError): void;
  /**
   * Logs in with the code. Returns a function that begins the next step, which is called only if the dialog is still
   * open.
   */
  protected abstract logInWithCode(): Promise<() => void>;
  /** Shows the next step after a refused login, usually the reason for the refusal. */
  protected abstract handleRefusal(refusal: unknown): void;

  protected get isByPhone(): boolean {
    return this.views().otpOptionSelected === LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  }

  protected get numberOfDigits(): number {
    return Number(this.retailerData().settings.numberOfDigitsForOTP) || 6;
  }

  /** Whether the code is complete, so that it can be checked. */
  protected get canLogIn(): boolean {
    return this.code.length === this.numberOfDigits;
  }

  protected showEnterSmsOrMail(option: LoginWithOtpOption): void {
    const views = this.views();
    views.otpPhoneOrEmail = '';
    views.otpOptionSelected = option;
    views.show(ENTER_OTP_PHONE_OR_EMAIL);
  }

  protected async sendOneTimeCode(): Promise<void> {
    const views = this.views();
    const { otpPhoneOrEmail, current } = views;
    if (!otpPhoneOrEmail || this.isSending) return;
    this.isSending = true;
    this.code = this.problem = '';
    try {
      await this.requestCode(otpPhoneOrEmail);
      this.showInvalidOrExpiredText = false;
      // The shopper may have opened another view of the dialog during the request.
      if (views.current === current) {
        views.askForSentCode();
        this.boxes()?.fillFromNextMessage();
      }
    } catch (failure) {
      if (views.current === current) this.showSendingFailure(failure as RequestError);
    }
    this.isSending = false;
  }

  protected async validateOtpCode(): Promise<void> {
    if (this.isSending || !this.canLogIn) return;
    const views = this.views();
    const { current } = views;
    this.isSending = true;
    this.showInvalidOrExpiredText = false;
    this.problem = '';
    try {
      const goOn = await this.logInWithCode();
      if (!this.destroyRef.destroyed) goOn();
      // Leaves `isSending` on until the dialog has closed. The code has been used, so a second tap would report it as
      // wrong.
      if (views.current === current) return;
    } catch (failure) {
      if (!this.destroyRef.destroyed && views.current === current) {
        // After an outage, it is unknown whether the code was right.
        if (isOutage(failure)) this.problem = requestErrorText(failure as RequestError);
        else if (failure) this.handleRefusal(failure);
      }
    }
    this.isSending = false;
  }

  /**
   * Counts a wrong code. After `allowed` wrong codes, by default three, returns to the dialog's first view and shows
   * `why`.
   */
  protected countWrongCode(
    allowed?: string | number,
    why = translate('Too many wrong codes. Please ask for a new one.'),
  ): void {
    this.showInvalidOrExpiredText = true;
    this.wrongCodes++;
    if (this.wrongCodes < (Math.trunc(Number(allowed)) || 3)) return;
    this.wrongCodes = 0;
    this.views().getValidLoginScreenBasedOnBackendConfiguration(this.retailerData().settings, why);
  }
}

export const isSuspended = (error?: string): boolean => !!error?.includes(SUSPENDED);
