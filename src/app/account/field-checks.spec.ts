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

describe('fields of the account forms', () => {
  it.each([
    [newPasswordCheck(), '', 'Please enter password'],
    [newPasswordCheck(), 'ab1', 'The password must have at least 6 characters'],
    [newPasswordCheck(), 'abcdef', DIGIT],
    [newPasswordCheck(), '123456', DIGIT],
    [newPasswordCheck(), 'abcde1', undefined],
    [newPasswordCheck(), 'a1'.repeat(16), 'Password should not be longer than 30 characters'],
    [newPasswordCheck(Infinity), 'a1'.repeat(16), undefined],
    [isFirstName, 'Ana 🍎', 'Please enter first name'],
    [isFirstName, 'א'.repeat(51), 'First name should not be longer than 50 characters'],
    [isFirstName, 'O’Neill', undefined],
    [isEmail, 'dana@greenbasket', 'Please enter a valid email address'],
    [isEmail, 'dana@greenbasket.example', undefined],
    [isPhoneNumber, '+972505550101', undefined],
    [isPhoneNumber, '050-555010I', 'Enter a valid phone number'],
    [isPhoneForCode, '050555010', 'Enter a valid phone number'],
    [isPhoneForCode, '0505550101', undefined],
    [isPersonalId, '12345678', 'Please enter a 9-digit number'],
    [isPersonalId, '12345678x', 'Please use digits only'],
    [isPersonalId, '012345678', undefined],
    [isMobilePhone, '050555010', 'Invalid mobile phone'],
    [isMobilePhone, '+972-50-555-0101', undefined],
    [isMobilePhone, '+972-50-555-01011', 'Invalid mobile phone'],
  ])('accept only valid values ($1, problem: $2)', (check, value, problem) => expect(check(value)).toBe(problem));

  it.each([
    ['0505550101', '050*****01'],
    ['12345', '12345'],
    ['1234', '1234'],
    [undefined, ''],
  ])('mask the middle of a phone number (%s: "%s")', (text, shown) => expect(masked(text)).toBe(shown));
});
