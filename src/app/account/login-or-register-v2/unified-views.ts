import type { Settings } from '../../frame/config/settings';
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

/** Views that open once the shopper has chosen how to log in. They don't offer other ways to log in. */
const ON_THE_WAY: LoginOrRegisterScreen[] = [
  ENTER_CODE_TO_VALIDATE,
  CHOOSE_UNIQUE_EMAIL,
  ENTER_COMPLETION_FORM,
  ENTER_FACEBOOK_REGISTRATION_FORM,
];

/**
 * The views of the dialog in which shoppers log in to the shop and its loyalty club. Also knows whether the footer with
 * other ways to log in is visible.
 */
export class UnifiedViews extends LoginViews {
  showFooter = true;

  override getValidLoginScreenBasedOnBackendConfiguration(settings: Settings, notice?: string): void {
    super.getValidLoginScreenBasedOnBackendConfiguration(settings, notice);
    this.showFooter &&= !!(settings.allowLoginByEmailVerification || settings.allowLoginBySmsVerification);
  }

  override show(view: LoginOrRegisterScreen): void {
    if (view === SELECT_OTP_OPTION && this.hasOneField) this.startWith(ENTER_OTP_PHONE_OR_EMAIL);
    else super.show(view);
  }

  protected override switchTo(view: LoginOrRegisterScreen): void {
    super.switchTo(view);
    this.showFooter = !ON_THE_WAY.includes(view);
  }
}
