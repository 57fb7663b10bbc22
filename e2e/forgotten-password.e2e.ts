import type { Page } from '@playwright/test';
import { expect, clickLink, test, type } from './shop.ts';

const loginDialog = (page: Page) => page.getByRole('dialog', { name: 'Log in or sign up' });

test('a shopper can replace a forgotten password with a link from an email', async ({ page, demo }) => {
  await page.goto('/?loginOrRegister=1');
  await loginDialog(page).getByLabel('Email').fill('dana@greenbasket.example');
  await loginDialog(page).getByRole('button', { name: 'Forgot Your Password?' }).click();
  await expect(page.getByLabel('Email')).toHaveValue('dana@greenbasket.example');
  await page.getByLabel('I’m not a robot').check();
  demo.fail('/_forgottenPassword', 503);
  await page.getByRole('button', { name: 'Reset password' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Something went wrong');
  await page.getByRole('button', { name: 'OK' }).click();
  demo.fail('/_forgottenPassword', 200);
  await page.getByRole('button', { name: 'Reset password' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByLabel('Reset code')).toBeVisible();

  const code = demo.state.codes.get('dana@greenbasket.example');
  await page.goto(`/?resetPasswordCode=${code}&email=dana@greenbasket.example`);
  await expect(page.getByLabel('Reset code')).toHaveCount(0);
  await page.getByLabel('Password', { exact: true }).fill('apples77');
  await page.getByLabel('Confirm Password').fill('apples77');
  await page.getByRole('button', { name: 'Reset password' }).click();
  await expect(page).toHaveURL(`${demo.url}/`);
  expect(demo.state.shoppers[0].password).toBe('apples77');
  expect(await page.evaluate(() => localStorage['userLoginData'])).toContain('"uid":501');
});

test('if the link for a new password is invalid, the shopper can request a code by email', async ({ page, demo }) => {
  const submitNewPassword = async () => {
    await page.getByLabel('Password', { exact: true }).fill('apples77');
    await page.getByLabel('Confirm Password').fill('apples77');
    await page.getByRole('button', { name: 'Reset password' }).click();
  };
  const closeAlert = () => page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await page.goto('/?resetPasswordCode=1&email=dana@greenbasket.example');
  await submitNewPassword();
  await closeAlert();
  // The form stays open, because the back end may have refused the password, not the code.
  await expect(page.getByLabel('Password', { exact: true })).toHaveValue('apples77');
  await page.getByRole('button', { name: 'Send again' }).click();
  await expect(page.getByLabel('Email')).toHaveValue('dana@greenbasket.example');
  await page.getByLabel('I’m not a robot').check();
  await page.getByRole('button', { name: 'Reset password' }).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByLabel('Reset code')).toBeVisible();
  await page.goto('/forgotten-password');
  await type(page.getByLabel('Reset code'), demo.state.codes.get('dana@greenbasket.example')!);

  // The back end sets the password, but its response is lost. The next try still logs the shopper in.
  await page.route(
    /_forgottenPassword/,
    async route => {
      await route.fetch();
      await route.abort();
    },
    { times: 1 },
  );
  await submitNewPassword();
  await closeAlert();
  await page.getByRole('button', { name: 'Reset password' }).click();
  await expect(page).toHaveURL(`${demo.url}/`);
  expect(await page.evaluate(() => localStorage['userLoginData'])).toContain('"uid":501');
});

for (const [screen, start] of [
  ['the specials', '/specials'],
  ['the home screen', '/'],
] as const)
  test(`after a password reset that began on ${screen}, “back” doesn’t open the login dialog again`, async ({
    page,
    demo,
    inApp,
  }) => {
    test.skip(inApp, 'The phone’s back button closes the app on the home screen');
    await page.goto('/specials');
    await expect(page).toHaveTitle(/^Specials/);
    await clickLink(page, start);
    await expect(page).toHaveURL(start);
    await clickLink(page, `${start}?loginOrRegister=1`);
    await loginDialog(page).getByLabel('Email').fill('dana@greenbasket.example');
    await loginDialog(page).getByRole('button', { name: 'Forgot Your Password?' }).click();
    await page.getByLabel('I’m not a robot').check();
    await page.getByRole('button', { name: 'Reset password' }).click();
    await page.getByRole('button', { name: 'OK' }).click();
    await type(page.getByLabel('Reset code'), demo.state.codes.get('dana@greenbasket.example')!);
    await page.getByLabel('Password', { exact: true }).fill('apples77');
    await page.getByLabel('Confirm Password').fill('apples77');
    await page.getByRole('button', { name: 'Reset password' }).click();
    await expect(page).toHaveURL(`${demo.url}/`);
    await page.goBack({ waitUntil: 'commit' });
    await expect(page).toHaveURL(`${demo.url}/specials`);
    await expect(loginDialog(page)).toHaveCount(0);
  });
