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

it('loading a captcha fails if its script doesn’t get ready in time, but works if it gets ready later', async () => {
  vi.useFakeTimers();
  qv.captcha = { script: 'captcha.js', siteKey: 'key' };
  const captcha = TestBed.inject(QvCaptcha);
  const failure = expect(captcha.load('form')).rejects.toThrow();
  await vi.advanceTimersByTimeAsync(60_000);
  await failure;
  globalThis.grecaptcha = { render: () => 0 };
  globalThis.qvCaptchaListener!();
  await expect(captcha.load('form')).resolves.toBe(grecaptcha);
});
