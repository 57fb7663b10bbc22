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

/** A detail that the shop or its club wants of a new shopper. */
export interface RegistrationField {
  /** Under which it is kept and sent. */
  model: string;
  label?: string;
  title?: ByLanguage;
  /** "radio" is a choice from a list. */
  type: 'text' | 'email' | 'password' | 'number' | 'radio' | 'date';
  /** The shop itself needs it; the others are the club's. */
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

/** How a club wants the dialog in which shoppers log in, register and join it. */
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
    /** One field takes a phone number or an e-mail address. */
    shouldUnifyOTPFieldForEmailAndPhone?: boolean;
    shouldEnableOTPBySMSVerification?: boolean;
    shouldEnableOTPByEmailVerification?: boolean;
    maxOTPAttempts?: number | string;
    durationForMaxOTPAttemptsInMinutes?: number | string;
  };
}

/** Of the club that the retailer chose for it, else of the first one that has it. */
export function unifiedAuthOf({ loyaltyClubDrivers }: RetailerSettings): UnifiedAuth | undefined {
  const { loyaltyClubs = {}, selectedClubForUnifiedAuth: chosen } = loyaltyClubDrivers?.[0]?.clientConfig ?? {};
  const club = chosen ? loyaltyClubs[chosen] : Object.values(loyaltyClubs).find(({ unifiedAuth }) => unifiedAuth);
  return club?.unifiedAuth;
}

/** The retailer's own text in the shopper's language, if any. */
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

/** What a form says: the club's own words, where it has some. */
export function wordingOf(auth: UnifiedAuth | undefined, form: keyof typeof DEFAULTS): Wording {
  const own = auth?.[form] ?? {};
  const [title, subtitle, button] = DEFAULTS[form];
  return {
    title: ownText(own.title) || translate(title),
    subtitle: ownText(own.subtitle) || translate(subtitle),
    button: ownText(own.btnText) || translate(button),
    colours: own,
  };
}
