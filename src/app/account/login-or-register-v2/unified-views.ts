import { LOGIN_OR_REGISTER_SCREENS, LoginOrRegisterScreen } from '../enums';
import { LoginViews } from '../login-views';

const {
  SELECT_OTP_OPTION,
  ENTER_OTP_PHONE_OR_EMAIL,
  ENTER_CODE_TO_VALIDATE,
  CHOOSE_UNIQUE_EMAIL,
  ENTER_COMPLETION_FORM,
  ENTER_FACEBOOK_REGISTRATION_FORM,
} = LOGIN_OR_REGISTER_SCREENS;

/** In these the shopper has chosen a way in. */
const ON_THE_WAY: LoginOrRegisterScreen[] = [
  ENTER_CODE_TO_VALIDATE,
  CHOOSE_UNIQUE_EMAIL,
  ENTER_COMPLETION_FORM,
  ENTER_FACEBOOK_REGISTRATION_FORM,
];

/** The views of the dialog for shop and club, and whether the other ways to come in stand below. */
export class UnifiedViews extends LoginViews {
  showFooter = true;
  /** One field takes phone numbers and e-mail addresses, so there is nothing to choose before it. */
  hasOneField = false;

  override start(view: LoginOrRegisterScreen, notice?: string): void {
    super.start(view, notice);
    this.showFooter = true;
  }

  override show(view: LoginOrRegisterScreen): void {
    super.show(view);
    this.arrive();
  }

  override restore(entry: { view: LoginOrRegisterScreen; otpPhoneOrEmail: string }): void {
    super.restore(entry);
    this.arrive();
  }

  private arrive(): void {
    if (this.current === SELECT_OTP_OPTION && this.hasOneField) this.start(ENTER_OTP_PHONE_OR_EMAIL);
    this.showFooter = !ON_THE_WAY.includes(this.current);
  }
}
