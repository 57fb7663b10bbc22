import { TestBed } from '@angular/core/testing';
import { QvCaptcha } from './qv-captcha';

it('returns the latest token of a solved captcha, and ignores the tokens of closed forms', () => {
  const captcha = TestBed.inject(QvCaptcha);
  const sent = () => captcha.getLastCaptchaVerifyHash();
  captcha.setToken('form', 'first');
  captcha.setToken('login', 'of the login');
  expect(sent()).toBe('of the login');
  captcha.setToken('login');
  expect(sent()).toBe('first');
  captcha.setToken('login', 'of another login');
  // The first token was refused, and the shopper has solved the form's captcha again.
  captcha.setToken('form', '');
  captcha.setToken('form', 'second');
  expect(sent()).toBe('second');
});
