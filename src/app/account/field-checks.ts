import { translate } from '../frame/filters/translate';
import { withinSentence } from '../frame/filters/words';
import type { Check } from '../frame/widgets/checked';
import { today } from './birth-date';
import { EMAIL } from './login-data';
import { isPhone } from './phone-parts';

/** The field must be filled in; its label says with what. */
export const filled =
  (label: string): Check =>
  value =>
    value ? undefined : pleaseEnter(label);

/** As one text where the language has it: a label within a sentence often takes another form. */
export function pleaseEnter(label: string): string {
  const whole = `Please enter ${label}`;
  const text = translate(whole);
  return text === whole ? `${translate('Please enter')} ${withinSentence(translate(label))}` : text;
}

const rule =
  (fits: (value: string) => boolean, problem: string): Check =>
  value =>
    fits(value) ? undefined : translate(problem);

/** The field must be filled in, or the box ticked. */
export const given = (problem: string): Check => rule(value => !!value, problem);

/** The box for the shop's terms. */
export const isAccepted = given('Please confirm that you accept the terms and conditions for using this service');

/** Answers the first thing that is wrong. */
export const all =
  (...checks: Check[]): Check =>
  value => {
    for (const check of checks) {
      const problem = check(value);
      if (problem) return problem;
    }
    return undefined;
  };

export const isEmail: Check = all(
  filled('Email'),
  rule(value => EMAIL.test(value), 'Please enter a valid email address'),
);

/** A password that is being chosen. */
export const isNewPassword = (longest = 30): Check =>
  all(
    filled('Password'),
    rule(({ length }) => length >= 6, 'Password must include at least 6 characters'),
    rule(({ length }) => length <= longest, 'Password should not be longer than 30 characters'),
    rule(
      value => /\d/.test(value) && /\D/.test(value),
      'Password must contain at least one numeric digit and one character',
    ),
  );

export const isFirstName: Check = all(
  rule(isPlain, 'Please enter first name'),
  rule(({ length }) => length <= 50, 'First name should not be longer than 50 characters'),
);

export const isLastName: Check = all(
  rule(isPlain, 'Please enter last name'),
  rule(({ length }) => length <= 50, 'Last name should not be longer than 50 characters'),
);

export const isPersonalId: Check = all(
  given('Please enter ID'),
  rule(({ length }) => length === 9, 'Please enter a 9-digit number'),
  rule(value => /^\d+$/.test(value), 'Only digits should be typed'),
);

/** A day that has come, if any. */
export const isBirthDate: Check = rule(day => day <= today(), "The birth date can't be in the future");

/** Ten to twelve digits, however they are grouped. */
export const isMobilePhone: Check = all(
  given('Please enter a Mobile phone'),
  rule(value => isPhone(value, 10, 12), 'Invalid Mobile phone'),
);

/** The number in a shopper's record. */
export const isPhoneNumber: Check = rule(value => isPhone(value, 1, Infinity), 'Enter valid Phone number');

/** Eight to fifteen digits, however they are grouped. */
export const isAnyPhone: Check = rule(value => isPhone(value, 8), 'Please enter a correct phone number');

/** A number to which a code can be sent. */
export const isPhoneForCode: Check = rule(value => isPhone(value, 10), 'Enter valid phone number');

/** Neither empty nor with pictures, which the back end can't store. */
function isPlain(name: string): boolean {
  return !!name && !/[\ud800-\udfff]/.test(name);
}
