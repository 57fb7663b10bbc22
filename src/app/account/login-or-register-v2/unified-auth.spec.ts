import type { StateService } from '@uirouter/angular';
import type { RetailerSettings } from '../../frame/config/types';
import { LOGIN_WITH_OTP_OPTIONS, USER_TYPE_FOR_COMPLETION_FORM } from '../enums';
import { Incomplete, prepareCompletionForm } from './completion';
import { buildCompletionCheckboxes } from './consents';
import { registrationFields } from './registration-fields';
import { RegistrationField, getUnifiedAuth } from './unified-auth';

const { EMAIL, PHONE_NUMBER } = LOGIN_WITH_OTP_OPTIONS;

const fieldsOf = (...fields: Partial<RegistrationField>[]) =>
  registrationFields({
    signupForm: {
      selectedRegistrationFormFields: fields.map(field => ({ type: 'text', ...field }) as RegistrationField),
    },
  });

it.each([
  ['the club that the retailer has selected', 7, 'seven'],
  ['the first club with such settings if none is selected', undefined, 'five'],
  ['no club if the selected one has no such settings', 3, undefined],
])('the login dialog uses the settings of %s', (_, selectedClubForUnifiedAuth, title) => {
  const auth = (text: string) => ({ unifiedAuth: { loginForm: { titleColor: text } } });
  const loyaltyClubs = { 7: auth('seven'), 3: {}, 5: auth('five') };
  const retailer = { loyaltyClubDrivers: [{ id: 1, clientConfig: { loyaltyClubs, selectedClubForUnifiedAuth } }] };
  expect(getUnifiedAuth(retailer as unknown as RetailerSettings)?.loginForm?.titleColor).toBe(title);
});

it('the club’s own text for any checkbox can contain links to the shop’s terms', () => {
  const text = { 2: 'I have read the {Privacy Policy}' };
  const signupForm = { termsAndConditionsText: text, promotionText: text, loyaltyTermsText: text };
  const state = { href: (name: string) => name } as unknown as StateService;
  const checkboxes = buildCompletionCheckboxes(USER_TYPE_FOR_COMPLETION_FORM.NEW_USER, { signupForm }, state);
  expect(checkboxes.map(({ label }) => label.includes('href="app.policies"'))).toEqual([true, true, true]);
});

it('a checkbox whose own text has no words shows the app’s text', () => {
  const signupForm = { loyaltyTermsText: { 2: '<p><br></p>' } };
  const state = { href: (name: string) => name } as unknown as StateService;
  const { SITE_USER_BUT_NOT_LOYALTY_MEMBER } = USER_TYPE_FOR_COMPLETION_FORM;
  const [{ label }] = buildCompletionCheckboxes(SITE_USER_BUT_NOT_LOYALTY_MEMBER, { signupForm }, state);
  expect(label).toContain('href="app.loyaltyTerms"');
});

it.each([
  [
    'refuses a password that is too short',
    { model: 'password', isRequired: true },
    'abcde',
    'The password must have at least 6 characters',
  ],
  [
    'refuses a password without an unaccented letter',
    { model: 'password' },
    '12345é',
    'The password must contain at least one digit and one letter',
  ],
  ['accepts a password with a digit and a letter', { model: 'password' }, 'abcde1', undefined],
  ['refuses a phone number that is too short', { model: 'phoneNumber' }, '050555010', 'Enter a valid phone number'],
  ['accepts an empty optional field', { model: 'phoneNumber' }, '', undefined],
  [
    'refuses an empty required field',
    { model: 'phoneNumber', isRequired: true, label: 'City' },
    '',
    'Please enter city',
  ],
  ['accepts 0 as the value of a required field', { model: 'gender', isRequired: true }, 0, undefined],
  ['refuses letters in a number', { model: 'houseNumber', type: 'number' as const }, '12a', 'Please use digits only'],
  [
    'refuses a value that doesn’t match the field’s pattern',
    { model: 'code', match: { regexp: '\\d+', errorMessage: 'Digits' } },
    '12a',
    'Digits',
  ],
  [
    'accepts any value if the field’s pattern is invalid',
    { model: 'code', match: { regexp: '(', errorMessage: 'Digits' } },
    '12a',
    undefined,
  ],
])('the registration form %s', (_, field, value, problem) => {
  expect(fieldsOf(field)[0].check(value as string)).toBe(problem);
});

it('leaves out fields of types that the registration form can’t show', () => {
  const fields = fieldsOf({ model: 'firstName' }, { model: 'membershipApproval', type: 'checkbox' as never });
  expect(fields.map(({ model }) => model)).toEqual(['firstName']);
});

describe('the form for missing details', () => {
  const all = fieldsOf(
    { model: 'firstName', isMandatory: true },
    { model: 'email', isMandatory: true },
    { model: 'phoneNumber' },
    { model: 'personalId' },
    { model: 'birthDate', type: 'date' },
  );
  const user = { email: 'typed', password: 'secret1', policyApproval: true };
  const phones = [
    { typeVal: 3, phoneNumber: '050' },
    { typeVal: 4, phoneNumber: '051' },
    { typeVal: 1, phoneNumber: '03' },
  ];

  it.each<[string, Incomplete, number, string, string[], string[], object]>([
    [
      'a new shopper for everything except the confirmed e-mail address',
      { type: 'newUser' },
      EMAIL,
      'typed',
      ['firstName', 'email', 'phoneNumber', 'personalId', 'birthDate'],
      ['email'],
      { email: 'typed', password: '' },
    ],
    [
      'a shopper who isn’t in the club yet only for what the club needs',
      { type: 'siteUserButNotLoyaltyMember', settings: { phones } as never },
      PHONE_NUMBER,
      '051',
      ['personalId', 'birthDate'],
      ['phoneNumber'],
      { ...user, phoneNumber: '051', policyApproval: false },
    ],
    [
      'a club member only for the e-mail address that the club doesn’t know',
      {
        type: 'loyaltyMemberButNotSiteMember',
        loyaltyData: { firstName: 'Ruth', email: '', phoneNum: '052', personalId: '1', birthDate: '1961-09-03T00:00' },
      },
      PHONE_NUMBER,
      '052',
      ['firstName', 'email', 'phoneNumber', 'birthDate'],
      ['firstName', 'phoneNumber', 'birthDate'],
      { ...user, firstName: 'Ruth', phoneNumber: '052', birthDate: '1961-09-03' },
    ],
  ])('asks %s', (_, shopper, otpOptionSelected, otpPhoneOrEmail, models, locked, known) => {
    const form = prepareCompletionForm(shopper, all, user, { otpOptionSelected, otpPhoneOrEmail } as never);
    expect(form.fields.map(({ model }) => model)).toEqual(models);
    expect(form.locked).toEqual(locked);
    expect(form.user).toEqual(known);
  });
});
