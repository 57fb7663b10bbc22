import type { ByLanguage } from '../../frame/config/settings';
import type { RetailerSettings } from '../../frame/config/types';
import { display } from '../../frame/filters/display';
import { translate } from '../../frame/filters/translate';

interface FormTexts {
  title?: ByLanguage;
  subtitle?: ByLanguage;
  btnText?: ByLanguage;
  titleColor?: string;
  subtitleColor?: string;
  btnTextColor?: string;
}

/** A field of the registration form, as the loyalty club has configured it. */
export interface RegistrationField {
  /** Name of the property in which the value is stored and sent. */
  model: string;
  label?: string;
  title?: ByLanguage;
  /** "radio" is shown as a drop-down list. */
  type: 'text' | 'email' | 'password' | 'number' | 'radio' | 'date';
  /** Whether the shop itself needs this detail. If not, only the club does. */
  isMandatory?: boolean;
  isRequired?: boolean;
  options?: { label: string; value: unknown }[];
  inputMode?: string;
  minLength?: number;
  maxLength?: number;
  minLengthErrMessage?: string;
  maxLengthErrMessage?: string;
  match?: { regexp: string; errorMessage: string };
}

/** A loyalty club's settings for the dialog in which shoppers log in, register and join the club. */
export interface UnifiedAuth {
  loginForm?: FormTexts;
  otpForm?: FormTexts;
  completionForm?: FormTexts;
  signupForm?: FormTexts & {
    selectedRegistrationFormFields?: RegistrationField[];
    /** Markup with "{Terms & Conditions}" and "{Privacy Policy}" in place of the links. */
    termsAndConditionsText?: ByLanguage;
    promotionText?: ByLanguage;
    /** Markup with "{Loyalty Terms}" in place of the link. */
    loyaltyTermsText?: ByLanguage;
  };
  facebookRegistrationForm?: FormTexts & { shouldEnableFacebookRegistrationForm?: boolean };
  loginAndRegistrationWithOTP?: {
    /** Whether one field accepts both phone numbers and e-mail addresses. */
    shouldUnifyOTPFieldForEmailAndPhone?: boolean;
    shouldEnableOTPBySMSVerification?: boolean;
    shouldEnableOTPByEmailVerification?: boolean;
    maxOTPAttempts?: number | string;
    durationForMaxOTPAttemptsInMinutes?: number | string;
  };
}

/**
 * Returns the settings of the club that the retailer has chosen for the login dialog. If it has chosen none, returns
 * those of the first club that has such settings.
 */
export function getUnifiedAuth({ loyaltyClubDrivers }: RetailerSettings): UnifiedAuth | undefined {
  const { loyaltyClubs = {}, selectedClubForUnifiedAuth: chosen } = loyaltyClubDrivers?.[0]?.clientConfig ?? {};
  const club = chosen ? loyaltyClubs[chosen] : Object.values(loyaltyClubs).find(({ unifiedAuth }) => unifiedAuth);
  return club?.unifiedAuth;
}

/** Returns the retailer's own text in the shopper's language, if there is one. */
export const ownText = <T = string>(texts: ByLanguage<T> | undefined): T | undefined => texts?.[display.language.id];

const CLUB_TOO = 'Registering to the website automatically registers you to the club without any cost or obligations';

const DEFAULTS = {
  loginForm: ['Log in', '', 'Log in'],
  signupForm: ['New here? Sign up', CLUB_TOO, 'Sign up'],
  otpForm: ['Log in or sign up', 'A one - time identification by sending a code to your Mobile or Email', 'Send code'],
  completionForm: ["Few more details and we're done!", CLUB_TOO, 'Continue'],
  facebookRegistrationForm: ['Just one more step to go', CLUB_TOO, 'Send code'],
} as const;

export interface Wording {
  title: string;
  subtitle: string;
  button: string;
  colours: Pick<FormTexts, 'titleColor' | 'subtitleColor' | 'btnTextColor'>;
}

/** Returns the texts and colours of a form. The club's own texts replace the default ones. */
export function getWording(auth: UnifiedAuth | undefined, form: keyof typeof DEFAULTS): Wording {
  const own = auth?.[form] ?? {};
  const [title, subtitle, button] = DEFAULTS[form];
  return {
    title: ownText(own.title) || translate(title),
    subtitle: ownText(own.subtitle) || translate(subtitle),
    button: ownText(own.btnText) || translate(button),
    colours: own,
  };
}
