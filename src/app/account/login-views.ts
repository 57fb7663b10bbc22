import type { Settings } from '../frame/config/settings';
import { tryParseJson } from '../frame/json';
import { inTab } from '../frame/kept';
import {
  LOGIN_OR_REGISTER_SCREENS,
  LOGIN_WITH_OTP_OPTIONS,
  LoginOrRegisterScreen,
  LoginWithOtpOption,
  SENT_CODE_KEY,
} from './enums';

const { DEFAULT, SELECT_OTP_OPTION, ENTER_OTP_PHONE_OR_EMAIL, ENTER_CODE_TO_VALIDATE } = LOGIN_OR_REGISTER_SCREENS;

/** What a login dialog shows, and the way back through what it showed before. */
export class LoginViews {
  current: LoginOrRegisterScreen = DEFAULT;
  /** Where a one-time code is to go, as typed. */
  otpPhoneOrEmail = '';
  otpOptionSelected: LoginWithOtpOption = LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  /** Why the dialog has begun anew. */
  notice = '';
  /** One field takes phone numbers and e-mail addresses, so there is nothing to choose before it. */
  hasOneField = false;
  private previous: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }[] = [];

  /** The dialog's first view, as the retailer wants it, and why it is back. */
  getValidLoginScreenBasedOnBackendConfiguration(settings: Settings, notice?: string): void {
    const isByCode = settings.mainLoginPage === 'otp-login' && settings.isLoginViaOtpActive;
    this.start(isByCode ? this.firstOfCode(settings) : DEFAULT, notice);
  }

  /** The view in which a login with a one-time code begins: a choice, where there are two ways to get it. */
  firstOfCode({ allowLoginByEmailVerification: byEmail, allowLoginBySmsVerification: bySms }: Settings) {
    if (byEmail && bySms && !this.hasOneField) return SELECT_OTP_OPTION;
    this.otpOptionSelected = byEmail ? LOGIN_WITH_OTP_OPTIONS.EMAIL : LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
    return ENTER_OTP_PHONE_OR_EMAIL;
  }

  /** Begins anew: the way back from there leads out of the dialog. */
  start(view: LoginOrRegisterScreen, notice = ''): void {
    this.notice = notice;
    this.previous = [{ view, otpPhoneOrEmail: '' }];
    this.turnTo(view);
  }

  show(view: LoginOrRegisterScreen): void {
    this.notice = '';
    // Another code was sent: that is no step forward.
    if (view === this.current) return;
    this.previous.push({ view: this.current, otpPhoneOrEmail: this.otpPhoneOrEmail });
    this.turnTo(view);
  }

  /** A code is on its way. Who looks for it among the messages may find the app loaded anew afterwards. */
  showSent(): void {
    const { otpPhoneOrEmail, otpOptionSelected } = this;
    inTab.setItem(SENT_CODE_KEY, JSON.stringify({ otpPhoneOrEmail, otpOptionSelected }));
    this.show(ENTER_CODE_TO_VALIDATE);
  }

  /** Asks for the code that was sent before the shopper looked elsewhere. Answers whether there is one. */
  showSentBefore(): boolean {
    const sent = tryParseJson<Partial<LoginViews>>(inTab.getItem(SENT_CODE_KEY), {});
    if (!sent.otpPhoneOrEmail) return false;
    Object.assign(this, sent);
    this.show(ENTER_CODE_TO_VALIDATE);
    return true;
  }

  /** The way back leads out of the dialog. */
  get isFirst(): boolean {
    const entry = this.previous.at(-1);
    return !entry || entry.view === this.current;
  }

  /** What comes next on the way back, which is then forgotten; nothing when that leads out of the dialog. */
  takePrevious() {
    const entry = this.previous.pop();
    return entry?.view === this.current ? undefined : entry;
  }

  /** Shows what `takePrevious` answered. */
  restore({ view, otpPhoneOrEmail }: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }): void {
    this.turnTo(view);
    this.otpPhoneOrEmail = otpPhoneOrEmail;
  }

  protected turnTo(view: LoginOrRegisterScreen): void {
    // The code was taken, or is wanted no more.
    if (this.current === ENTER_CODE_TO_VALIDATE) inTab.removeItem(SENT_CODE_KEY);
    this.current = view;
    takeFocus();
  }
}

/** Whoever types goes on in the first field, not on the way back: the button that was pressed is gone with its view. */
function takeFocus(): void {
  // A tab that was pressed is still there.
  if (document.activeElement?.matches('qv-dialog-container [role=tab]')) return;
  setTimeout(() => {
    const dialog = [...document.querySelectorAll<HTMLElement>('qv-dialog-container')].at(-1);
    (dialog?.querySelector<HTMLElement>('form input:enabled') ?? dialog)?.focus();
  });
}
