import { LOGIN_OR_REGISTER_SCREENS, LOGIN_WITH_OTP_OPTIONS, LoginOrRegisterScreen, LoginWithOtpOption } from './enums';

/** What a login dialog shows, and the way back through what it showed before. */
export class LoginViews {
  current: LoginOrRegisterScreen = LOGIN_OR_REGISTER_SCREENS.DEFAULT;
  /** Where a one-time code is to go, as typed. */
  otpPhoneOrEmail = '';
  otpOptionSelected: LoginWithOtpOption = LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  private previous: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }[] = [];

  /** Begins anew: the way back from there leads out of the dialog. */
  start(view: LoginOrRegisterScreen): void {
    this.previous = [{ view, otpPhoneOrEmail: '' }];
    this.current = view;
  }

  show(view: LoginOrRegisterScreen): void {
    this.previous.push({ view: this.current, otpPhoneOrEmail: this.otpPhoneOrEmail });
    this.current = view;
  }

  /** What comes next on the way back, which is then forgotten; nothing when that leads out of the dialog. */
  takePrevious() {
    const entry = this.previous.pop();
    return entry?.view === this.current ? undefined : entry;
  }

  /** Shows what `takePrevious` answered. */
  restore({ view, otpPhoneOrEmail }: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }): void {
    this.current = view;
    this.otpPhoneOrEmail = otpPhoneOrEmail;
  }
}
