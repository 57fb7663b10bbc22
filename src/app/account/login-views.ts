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

/** The current view of a login dialog, and the previous ones for the back button. */
export class LoginViews {
  current: LoginOrRegisterScreen = DEFAULT;
  /** The phone number or e-mail address for the one-time code, as typed. */
  otpPhoneOrEmail = '';
  otpOptionSelected: LoginWithOtpOption = LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
  /** Tells the shopper why the dialog has returned to its first view. */
  notice = '';
  /**
   * Whether one field accepts both phone numbers and e-mail addresses. If so, shoppers needn't choose between the two
   * first.
   */
  hasOneField = false;
  private previous: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }[] = [];

  /** Shows the dialog's first view, which depends on the retailer's settings. */
  getValidLoginScreenBasedOnBackendConfiguration(settings: Settings, notice?: string): void {
    const isByCode = settings.mainLoginPage === 'otp-login' && settings.isLoginViaOtpActive;
    this.startWith(isByCode ? this.chooseFirstCodeView(settings) : DEFAULT, notice);
  }

  /**
   * Returns the first view of a login with a one-time code: the choice between text message and e-mail. If there is
   * nothing to choose, sets `otpOptionSelected`, and returns the view with the field for the phone number or e-mail
   * address.
   */
  chooseFirstCodeView({ allowLoginByEmailVerification: byEmail, allowLoginBySmsVerification: bySms }: Settings) {
    if (byEmail && bySms && !this.hasOneField) return SELECT_OTP_OPTION;
    this.otpOptionSelected = byEmail ? LOGIN_WITH_OTP_OPTIONS.EMAIL : LOGIN_WITH_OTP_OPTIONS.PHONE_NUMBER;
    return ENTER_OTP_PHONE_OR_EMAIL;
  }

  /** Shows a view and forgets the previous ones, so that "back" closes the dialog. */
  startWith(view: LoginOrRegisterScreen, notice = ''): void {
    this.notice = notice;
    this.previous = [{ view, otpPhoneOrEmail: '' }];
    this.switchTo(view);
  }

  show(view: LoginOrRegisterScreen): void {
    this.notice = '';
    // If the shopper has requested another code, the view for the code is already open. "Back" mustn't lead to it
    // twice.
    if (view === this.current) return;
    this.previous.push({ view: this.current, otpPhoneOrEmail: this.otpPhoneOrEmail });
    this.switchTo(view);
  }

  /**
   * Asks for the code that was just sent. Stores where it was sent, because the page may reload while the shopper is
   * looking for the message.
   */
  askForSentCode(): void {
    const { otpPhoneOrEmail, otpOptionSelected } = this;
    inTab.setItem(SENT_CODE_KEY, JSON.stringify({ otpPhoneOrEmail, otpOptionSelected }));
    this.show(ENTER_CODE_TO_VALIDATE);
  }

  /** Asks for a code that was sent before the page reloaded. Returns false if there is none. */
  resumeSentCode(): boolean {
    const sent = tryParseJson<Partial<LoginViews>>(inTab.getItem(SENT_CODE_KEY), {});
    if (!sent.otpPhoneOrEmail) return false;
    Object.assign(this, sent);
    this.show(ENTER_CODE_TO_VALIDATE);
    return true;
  }

  /** Whether "back" closes the dialog, because there is no previous view. */
  get isFirst(): boolean {
    const entry = this.previous.at(-1);
    return !entry || entry.view === this.current;
  }

  /** Removes the previous view from the history and returns it. Returns undefined if "back" should close the dialog. */
  takePreviousView() {
    const entry = this.previous.pop();
    return entry?.view === this.current ? undefined : entry;
  }

  /** Shows a view that `takePreviousView` has returned. */
  restore({ view, otpPhoneOrEmail }: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }): void {
    this.switchTo(view);
    this.otpPhoneOrEmail = otpPhoneOrEmail;
  }

  protected switchTo(view: LoginOrRegisterScreen): void {
    // If the shopper has left the view for the code, a reload mustn't open it again.
    if (this.current === ENTER_CODE_TO_VALIDATE) inTab.removeItem(SENT_CODE_KEY);
    this.current = view;
    focusFirstField();
  }
}

/**
 * Focuses the first field of the new view, so that the shopper can go on typing. The button that was tapped has
 * disappeared with the old view.
 */
function focusFirstField(): void {
  // If the shopper has tapped one of the dialog's tabs, that tab keeps the focus.
  if (document.activeElement?.matches('qv-dialog-container [role=tab]')) return;
  setTimeout(() => {
    const dialog = [...document.querySelectorAll<HTMLElement>('qv-dialog-container')].at(-1);
    (dialog?.querySelector<HTMLElement>('form input:enabled') ?? dialog)?.focus();
  });
}
