import { translate } from '../../frame/filters/translate';
import type { Check } from '../../frame/widgets/checked';
import { hasOnlyDigits, requiredField, isBirthDate, isEmail, isPhoneForCode } from '../field-checks';
import { RegistrationField, UnifiedAuth, ownText } from './unified-auth';

/** A field with all that the registration form needs to show and check it. */
export interface ShownField extends RegistrationField {
  label: string;
  check: Check;
  typedAs: 'text' | 'password' | 'code' | 'phone';
  autocomplete: string;
}

const PHONE = 'Enter valid phone number';

/** Rules that are the same in all clubs. They override the club's configuration. */
const RULES: Record<string, Partial<RegistrationField>> = {
  phoneNumber: {
    inputMode: 'tel',
    minLength: 10,
    maxLength: 15,
    minLengthErrMessage: PHONE,
    maxLengthErrMessage: PHONE,
  },
  email: { inputMode: 'email' },
  password: {
    minLength: 6,
    maxLength: 30,
    minLengthErrMessage: 'Password must include at least 6 characters',
    maxLengthErrMessage: 'Password should not be longer than 30 characters',
    match: {
      regexp: '(?=.*[0-9])(?=.*[a-zA-Z]).*',
      errorMessage: 'Password must contain at least one numeric digit and one character',
    },
  },
};

const BY_MODEL: Record<string, Check | undefined> = { phoneNumber: isPhoneForCode, birthDate: isBirthDate };
const BY_TYPE: Record<string, Check | undefined> = { email: isEmail, number: hasOnlyDigits };

/** The types of fields that the form can show, and how it reads them. A club may have configured others. */
const TYPED_AS = {
  text: 'text',
  email: 'text',
  password: 'password',
  radio: 'text',
  date: 'text',
  // Keeps a dash, so that "12-14" is refused. As "digits", it would be sent as 1214. Unlike "dashed", "code" also lets
  // the browser fill in a stored value, such as the zip code.
  number: 'code',
} as const;

const AUTOCOMPLETE: Record<string, string> = {
  firstName: 'given-name',
  lastName: 'family-name',
  email: 'email',
  phoneNumber: 'tel',
  password: 'new-password',
  confirmPassword: 'new-password',
  birthDate: 'bday',
  gender: 'sex',
  city: 'address-level2',
  address1: 'address-line1',
  address2: 'address-line2',
  state: 'address-level1',
  zip: 'postal-code',
};

/** Returns the fields of the registration form, in the order that the club has configured. */
export const registrationFields = (auth: UnifiedAuth | undefined): ShownField[] =>
  (auth?.signupForm?.selectedRegistrationFormFields ?? [])
    .filter(({ type }) => type in TYPED_AS)
    .map(configured => {
      const field = { ...configured, ...RULES[configured.model] };
      const { model, type } = field;
      const label = ownText(field.title) || field.label || '';
      return {
        ...field,
        label,
        check: createCheck(field, label),
        typedAs: model === 'phoneNumber' ? 'phone' : TYPED_AS[type],
        autocomplete: AUTOCOMPLETE[model] ?? 'off',
      };
    });

function createCheck({ isRequired, model, type, match, ...field }: RegistrationField, label: string): Check {
  const { minLength = 0, maxLength = Infinity, minLengthErrMessage, maxLengthErrMessage } = field;
  const pattern = match && parsePattern(match.regexp);
  return value => {
    // If the field is a list, the value may be a number or a boolean.
    const text = String(value ?? '');
    if (!text) return isRequired ? requiredField(label)('') : undefined;
    if (text.length < minLength) return translate(minLengthErrMessage) || requiredField(label)('');
    if (text.length > maxLength) return translate(maxLengthErrMessage);
    const problem = (BY_MODEL[model] ?? BY_TYPE[type])?.(text);
    if (problem) return problem;
    return pattern && !pattern.test(text) ? translate(match.errorMessage) : undefined;
  };
}

/** Returns a pattern that has to match the whole value, or undefined if the retailer has configured an invalid one. */
function parsePattern(regexp: string): RegExp | undefined {
  try {
    return new RegExp(`^(?:${regexp})$`);
  } catch {
    return undefined;
  }
}
