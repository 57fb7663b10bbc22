import { translate } from '../frame/filters/translate';
import { withinSentence } from '../frame/filters/words';
import type { Check } from '../frame/widgets/checked';
import { today } from './birth-date';
import { EMAIL } from './login-data';
import { isPhone } from './phone-parts';

/** Returns a check that a field is filled in. If it is empty, the problem is "Please enter" and the label. */
export const requiredField =
  (label: string): Check =>
  value =>
    value ? undefined : pleaseEnter(label);

/**
 * Returns "Please enter" and the label in the shopper's language. Prefers a translation of the whole text, because a
 * label often has another form within a sentence.
 */
export function pleaseEnter(label: string): string {
  const whole = `Please enter ${label}`;
  const text = translate(whole);
  return text === whole ? `${translate('Please enter')} ${withinSentence(translate(label))}` : text;
}

const rule =
  (fits: (value: string) => boolean, problem: string): Check =>
  value =>
    fits(value) ? undefined : translate(problem);

/** Returns a check that a field is filled in or a box is ticked. */
export const required = (problem: string): Check => rule(value => !!value, problem);

/** Checks that the box for the shop's terms is ticked. */
export const isAccepted = required('Please confirm that you accept the terms and conditions for using this service');

/** Combines several checks into one, which returns the first problem. */
export const allOf =
  (...checks: Check[]): Check =>
  value => {
    for (const check of checks) {
      const problem = check(value);
      if (problem) return problem;
    }
    return undefined;
  };

export const isEmail: Check = allOf(
  requiredField('Email'),
  rule(value => EMAIL.test(value), 'Please enter a valid email address'),
);

/** Returns a check for a password that the shopper is choosing, not for an existing one. */
export const newPasswordCheck = (longest = 30): Check =>
  allOf(
    requiredField('Password'),
    rule(({ length }) => length >= 6, 'Password must include at least 6 characters'),
    rule(({ length }) => length <= longest, 'Password should not be longer than 30 characters'),
    rule(
      value => /\d/.test(value) && /\D/.test(value),
      'Password must contain at least one numeric digit and one character',
    ),
  );

export const isFirstName: Check = allOf(
  rule(isStorableName, 'Please enter first name'),
  rule(({ length }) => length <= 50, 'First name should not be longer than 50 characters'),
);

export const isLastName: Check = allOf(
  rule(isStorableName, 'Please enter last name'),
  rule(({ length }) => length <= 50, 'Last name should not be longer than 50 characters'),
);

export const hasOnlyDigits: Check = rule(value => /^\d+$/.test(value), 'Only digits should be typed');

export const isPersonalId: Check = allOf(
  required('Please enter ID'),
  rule(({ length }) => length === 9, 'Please enter a 9-digit number'),
  hasOnlyDigits,
);

/** Accepts dates up to today, and an empty field. */
export const isBirthDate: Check = rule(day => day <= today(), "The birth date can't be in the future");

/** Accepts ten to twelve digits, with or without separators. */
export const isMobilePhone: Check = allOf(
  required('Please enter a Mobile phone'),
  rule(value => isPhone(value, 10, 12), 'Invalid Mobile phone'),
);

/** Accepts any number of digits, with or without separators. */
export const isPhoneNumber: Check = rule(value => isPhone(value, 1, Infinity), 'Enter valid Phone number');

/** Accepts eight to fifteen digits, with or without separators. */
export const isAnyPhone: Check = rule(value => isPhone(value, 8), 'Please enter a correct phone number');

/** Accepts ten to fifteen digits. For phone numbers to which a code is sent. */
export const isPhoneForCode: Check = rule(value => isPhone(value, 10), 'Enter valid phone number');

/** Whether a name is filled in and has no emojis or other characters that take two UTF-16 units. */
function isStorableName(name: string): boolean {
  return !!name && !/[\ud800-\udfff]/.test(name);
}
