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
    ['', 'Please enter password', newPasswordCheck()],
    ['ab1', 'The password must have at least 6 characters', newPasswordCheck()],
    ['abcdef', DIGIT, newPasswordCheck()],
    ['123456', DIGIT, newPasswordCheck()],
    ['abcde1', 'none', newPasswordCheck()],
    ['a1'.repeat(16), 'Password should not be longer than 30 characters', newPasswordCheck()],
    ['a1'.repeat(16), 'none', newPasswordCheck(Infinity)],
    ['Ana 🍎', 'Please enter first name', isFirstName],
    ['א'.repeat(51), 'First name should not be longer than 50 characters', isFirstName],
    ['O’Neill', 'none', isFirstName],
    ['dana@greenbasket', 'Please enter a valid email address', isEmail],
    ['dana@greenbasket.example', 'none', isEmail],
    ['+972505550101', 'none', isPhoneNumber],
    ['050-555010I', 'Enter a valid phone number', isPhoneNumber],
    ['050555010', 'Enter a valid phone number', isPhoneForCode],
    ['0505550101', 'none', isPhoneForCode],
    ['12345678', 'Please enter a 9-digit number', isPersonalId],
    ['12345678x', 'Please use digits only', isPersonalId],
    ['012345678', 'none', isPersonalId],
    ['050555010', 'Invalid mobile phone', isMobilePhone],
    ['+972-50-555-0101', 'none', isMobilePhone],
    ['+972-50-555-01011', 'Invalid mobile phone', isMobilePhone],
  ])('the error message for "%s" is: %s', (value, message, check) => expect(check(value) ?? 'none').toBe(message));

  it.each([
    ['0505550101', '050*****01'],
    ['12345', '12345'],
    ['1234', '1234'],
    [undefined, ''],
  ])('the phone number "%s" is shown as "%s"', (text, shown) => expect(masked(text)).toBe(shown));
});
