import { TestBed } from '@angular/core/testing';
import { QvCaptcha } from './qv-captcha';

it('a form sends its own proof, also after a login with a captcha came between', () => {
  const captcha = TestBed.inject(QvCaptcha);
  const sent = () => captcha.getLastCaptchaVerifyHash();
  captcha.setToken('form', 'first');
  captcha.setToken('login', 'of the login');
  expect(sent()).toBe('of the login');
  captcha.setToken('login');
  expect(sent()).toBe('first');
  captcha.setToken('login', 'of another login');
  // The first was refused, and the shopper ticked the box again.
  captcha.setToken('form', '');
  captcha.setToken('form', 'second');
  expect(sent()).toBe('second');
});
