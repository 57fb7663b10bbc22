import {
  isEmail,
  isFirstName,
  isMobilePhone,
  newPasswordCheck,
  isPersonalId,
  isPhoneForCode,
  isPhoneNumber,
} from './field-checks';
import { masked } from './masked';

const DIGIT = 'The password must contain at least one digit and one letter';

describe('in the account forms', () => {
  it.each([
    ['', 'a new password', 'Please enter password', newPasswordCheck()],
    ['ab1', 'a new password', 'The password must have at least 6 characters', newPasswordCheck()],
    ['abcdef', 'a new password', DIGIT, newPasswordCheck()],
    ['123456', 'a new password', DIGIT, newPasswordCheck()],
    ['abcde1', 'a new password', 'none', newPasswordCheck()],
    ['a1'.repeat(16), 'a new password', 'Password should not be longer than 30 characters', newPasswordCheck()],
    ['a1'.repeat(16), 'a new password without a length limit', 'none', newPasswordCheck(Infinity)],
    ['Ana 🍎', 'a first name', 'Please enter first name', isFirstName],
    ['א'.repeat(51), 'a first name', 'First name should not be longer than 50 characters', isFirstName],
    ['O’Neill', 'a first name', 'none', isFirstName],
    ['dana@greenbasket', 'an e-mail address', 'Please enter a valid email address', isEmail],
    ['dana@greenbasket.example', 'an e-mail address', 'none', isEmail],
    ['+972505550101', 'a phone number', 'none', isPhoneNumber],
    ['050-555010I', 'a phone number', 'Enter a valid phone number', isPhoneNumber],
    ['050555010', 'a phone number that receives a code', 'Enter a valid phone number', isPhoneForCode],
    ['0505550101', 'a phone number that receives a code', 'none', isPhoneForCode],
    ['12345678', 'an ID number', 'Please enter a 9-digit number', isPersonalId],
    ['12345678x', 'an ID number', 'Please use digits only', isPersonalId],
    ['012345678', 'an ID number', 'none', isPersonalId],
    ['050555010', 'a mobile phone number', 'Invalid mobile phone', isMobilePhone],
    ['+972-50-555-0101', 'a mobile phone number', 'none', isMobilePhone],
    ['+972-50-555-01011', 'a mobile phone number', 'Invalid mobile phone', isMobilePhone],
  ])('the error message for "%s" as %s is: %s', (value, _, message, check) =>
    expect(check(value) ?? 'none').toBe(message),
  );

  it.each([
    ['0505550101', '050*****01'],
    ['12345', '12345'],
    ['1234', '1234'],
    [undefined, ''],
  ])('the phone number "%s" is shown as "%s"', (text, shown) => expect(masked(text)).toBe(shown));
});
