/** Not used so far. */
export const TICKET_STATUSES = { NEW: 1, HANDLING: 2, DONE: 3 } as const;

export const USER_VERIFICATION_STATUS = { NOT_VERIFIED: 1, SENT: 2, VERIFIED: 3 } as const;
export type UserVerificationStatus = (typeof USER_VERIFICATION_STATUS)[keyof typeof USER_VERIFICATION_STATUS];

export const PHONE_TYPES = { HOME: 1, WORK: 2, MOBILE: 3, VERIFY: 4 } as const;
export type PhoneType = (typeof PHONE_TYPES)[keyof typeof PHONE_TYPES];

const GENDERS = { MALE: 1, FEMALE: 2, PREFER_NOT_TO_SAY: 3 } as const;
/** The options in forms that ask for the gender. */
export const GENDER_OPTIONS = [
  { value: GENDERS.MALE, label: 'Male' },
  { value: GENDERS.FEMALE, label: 'Female' },
  { value: GENDERS.PREFER_NOT_TO_SAY, label: 'Prefer not to say' },
] as const;

export const ORGANIZATIONS_ROLES = { USER: 1, ADMIN: 2 } as const;
export type OrganizationsRole = (typeof ORGANIZATIONS_ROLES)[keyof typeof ORGANIZATIONS_ROLES];

export const ORGANIZATION_TYPES = { SIMPLE: 1, OBLIGO: 2, NO_OBLIGO: 3 } as const;
export type OrganizationType = (typeof ORGANIZATION_TYPES)[keyof typeof ORGANIZATION_TYPES];

export const POLICY_ENFORCEMENT_MODES = { IGNORE: 1, SHOW: 2, FORCE: 3 } as const;
export type PolicyEnforcementMode = (typeof POLICY_ENFORCEMENT_MODES)[keyof typeof POLICY_ENFORCEMENT_MODES];

export const LOGIN_WITH_OTP_OPTIONS = { EMAIL: 1, PHONE_NUMBER: 2, VERIFIED_PHONE_CREDENTIAL: 100 } as const;
export type LoginWithOtpOption = (typeof LOGIN_WITH_OTP_OPTIONS)[keyof typeof LOGIN_WITH_OTP_OPTIONS];

export const LOGIN_OR_REGISTER_SCREENS = {
  DEFAULT: 'default',
  ENTER_REGISTRATION_FORM: 'enterRegistrationForm',
  SELECT_OTP_OPTION: 'selectOtpOption',
  ENTER_OTP_PHONE_OR_EMAIL: 'enterOtpPhoneOrEmail',
  ENTER_CODE_TO_VALIDATE: 'enterCodeToValidate',
  CHOOSE_UNIQUE_EMAIL: 'chooseUniqueEmail',
  OTP_ERROR: 'otpError',
  ENTER_COMPLETION_FORM: 'enterCompletionForm',
  ENTER_FACEBOOK_REGISTRATION_FORM: 'enterFacebookRegistrationForm',
} as const;
export type LoginOrRegisterScreen = (typeof LOGIN_OR_REGISTER_SCREENS)[keyof typeof LOGIN_OR_REGISTER_SCREENS];

export const USER_TYPE_FOR_COMPLETION_FORM = {
  NEW_USER: 'newUser',
  SITE_USER_BUT_NOT_LOYALTY_MEMBER: 'siteUserButNotLoyaltyMember',
  LOYALTY_MEMBER_BUT_NOT_SITE_MEMBER: 'loyaltyMemberButNotSiteMember',
} as const;
export type UserTypeForCompletionForm =
  (typeof USER_TYPE_FOR_COMPLETION_FORM)[keyof typeof USER_TYPE_FOR_COMPLETION_FORM];

export const USER_ERRORS = { NOT_LOGGED_IN: 'not logged in', NOT_KNOWN: 'record not known' } as const;

/** Storage key for the details that a shopper has entered for the next order. A logout removes them. */
export const NEW_ADDRESS_KEY = 'newAddress';

/** Storage key for the highest age that the shopper has confirmed. A logout removes it. */
export const CONFIRMED_AGE_KEY = 'ageRestriction';

/** Storage key for whether the current login began with a registration, and so with consent to the terms. */
export const JUST_REGISTERED_KEY = 'isFirstUserLogin';

/** Storage key for the phone number or e-mail address to which the login dialog has sent a code. */
export const SENT_CODE_KEY = 'sentCode';

/** Storage key for the name of the screen that opens after the login. */
export const STATE_ON_HOLD_KEY = 'stateOnHold';
