import { DestroyRef, Directive, inject, input, output, viewChild } from '@angular/core';
import { textOfFailure } from '../../frame/api/failure-text';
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

/** What every login with a one-time code does alike. It stays while the dialog shows other views. */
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

  /** Asks for a code. */
  protected abstract request(credential: string): Promise<void>;
  protected abstract explainUnsent(failure: RequestError): void;
  /** Logs in with the code, and answers what comes next. */
  protected abstract enter(): Promise<() => void>;
  /** Why the shopper wasn't let in. */
  protected abstract explain(refusal: unknown): void;

  protected get isByPhone(): boolean {
    return this.views().otpOptionSelected === LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  }

  protected get numberOfDigits(): number {
    return Number(this.retailerData().settings.numberOfDigitsForOTP) || 6;
  }

  /** There is something to check. */
  protected get isReady(): boolean {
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
      await this.request(otpPhoneOrEmail);
      this.showInvalidOrExpiredText = false;
      // The shopper may have gone elsewhere meanwhile.
      if (views.current === current) {
        views.showSent();
        this.boxes()?.waitForMessage();
      }
    } catch (failure) {
      if (views.current === current) this.explainUnsent(failure as RequestError);
    }
    this.isSending = false;
  }

  protected async validateOtpCode(): Promise<void> {
    if (this.isSending || !this.isReady) return;
    const views = this.views();
    const { current } = views;
    this.isSending = true;
    this.showInvalidOrExpiredText = false;
    this.problem = '';
    try {
      const goOn = await this.enter();
      if (!this.destroyRef.destroyed) goOn();
      // The code is spent: until the dialog has closed, a second press would be told that it is wrong.
      if (views.current === current) return;
    } catch (failure) {
      if (!this.destroyRef.destroyed && views.current === current) {
        // An outage says nothing of the code.
        if (isOutage(failure)) this.problem = textOfFailure(failure as RequestError);
        else this.explain(failure);
      }
    }
    this.isSending = false;
  }

  /** `allowed` are three where the retailer doesn't say. After the last of them the dialog begins anew and says why. */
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
