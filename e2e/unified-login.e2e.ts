import type { Page } from '@playwright/test';
import { unifiedLogin } from '../demo/data/loyalty.ts';
import type { Demo } from '../demo/server.ts';
import { expect, holdRequests, paste, tapCheckout, collectQueries, test, openCartAsGuest, type } from './shop.ts';

const otp = { isLoginViaOtpActive: true, allowLoginByEmailVerification: true, allowLoginBySmsVerification: true };
test.use({ settings: { ...otp, minimumOrderPrice: '0' }, retailer: unifiedLogin() });

const login = (page: Page) => page.getByRole('dialog', { name: 'Log in or sign up' });
const press = (page: Page, name: string) => login(page).getByRole('button', { name, exact: true }).click();
const fill = (page: Page, name: string, text: string) => login(page).locator(`[name=${name}]`).fill(text);

async function requestCode(page: Page, phone: string): Promise<void> {
  await press(page, 'Continue with a one-time password');
  await press(page, 'Continue with SMS');
  await expect(login(page).getByLabel('Phone number')).toBeFocused();
  await paste(login(page).getByLabel('Phone number'), phone);
  await press(page, 'Send code');
}

/** Pastes a code. The app sends it at once if it is complete. */
const pasteCode = (page: Page, code: string) => paste(login(page).locator('code-boxes input').first(), code);

const pasteSentCode = async (page: Page, { state }: Demo, phone: string) => {
  await login(page).locator('code-boxes').waitFor();
  await pasteCode(page, `${state.codes.get(phone)!.replace(/...$/, '-$&')} is your code. It is good for 10 minutes.`);
};

async function acceptTerms(page: Page): Promise<void> {
  await login(page).getByLabel('I’m not a robot').check();
  for (const box of await login(page).locator('.check [name]').all()) await box.check();
}

test('a double tap on “Sign up” registers a guest only once', async ({ page, demo }) => {
  for (const area of demo.state.retailer.branches.flatMap(({ areas }) => areas)) area.deliveryMinimumCost = 0;
  await openCartAsGuest(page);
  await tapCheckout(page, login(page));

  const sent = collectQueries(page, /\/retailers\/1\/users$/);
  await press(page, 'Sign up');
  await press(page, 'Sign up');
  await expect(login(page).getByLabel('First name *')).toBeFocused();
  const details = { firstName: 'Noa', lastName: 'Katz', email: 'noa@mail.example', phoneNumber: '0525550100' };
  for (const [name, text] of Object.entries({ ...details, birthDate: '1990-02-03' })) await fill(page, name, text);
  await login(page).getByLabel('Gender').selectOption('Other');
  // Blanks are part of the password, even at its end.
  await fill(page, 'password', 'abc def1 ');
  await fill(page, 'confirmPassword', 'abc def1 ');
  await login(page).getByLabel('I’m not a robot').check();
  await press(page, 'Sign up');
  await expect(login(page).getByText('Please confirm that you accept the terms').first()).toBeVisible();
  await acceptTerms(page);
  await login(page).locator('form .button').dblclick();
  await expect(page).toHaveURL(/\/cart\/checkout/);
  expect(sent).toHaveLength(1);
  const noa = demo.state.shoppers.at(-1)!;
  expect(noa).toMatchObject({ firstName: 'Noa', email: 'noa@mail.example', password: 'abc def1 ' });
  expect(noa.loyaltyClubCardId).toBeTruthy();
});

test.describe('if the club asks for the house number and the zip code', () => {
  const retailer = unifiedLogin();
  const { signupForm } = retailer.loyaltyClubDriver.clientConfig!.loyaltyClubs![1].unifiedAuth!;
  signupForm!.selectedRegistrationFormFields = [
    { model: 'houseNumber', label: 'House number', type: 'number' },
    { model: 'zip', label: 'Zip code', type: 'number' },
  ];
  test.use({ retailer });

  test('a guest who types “12-14” is asked to use digits only', async ({ page }) => {
    await page.goto('/?loginOrRegister=1');
    await press(page, 'Sign up');
    const field = login(page).getByLabel('House number');
    await field.pressSequentially('12-14');
    await field.blur();
    await expect(login(page).getByText('Please use digits only')).toBeVisible();
  });

  test('the browser can fill in the zip code of a guest', async ({ page }) => {
    await page.goto('/?loginOrRegister=1');
    await press(page, 'Sign up');
    await expect(login(page).getByLabel('Zip code')).toHaveAttribute('autocomplete', 'postal-code');
  });
});

test('a shopper who isn’t in the loyalty club yet has to join it during the login', async ({ page, demo }) => {
  const dana = demo.state.shoppers.find(({ id }) => id === 501)!;
  dana.isNeedJoinClub = true;
  await page.goto('/?loginOrRegister=1&loginDialogRetState=app.ordersHistory');
  await fill(page, 'email', dana.email);
  const password = login(page).locator('[name=password]');
  await press(page, 'show password');
  await expect(password).toHaveAttribute('type', 'text');
  await fill(page, 'password', 'wrong');
  await press(page, 'Log in');
  await expect(password).toHaveAttribute('type', 'password');
  await expect(login(page).getByText('Invalid username or password')).toBeVisible();
  await fill(page, 'password', dana.password);
  await press(page, 'Log in');

  await expect(login(page).getByLabel('Mobile phone')).toBeDisabled();
  await expect(login(page).locator('[name=email]')).toHaveCount(0);
  await press(page, 'Close');
  await expect(login(page).getByText('Are you sure you want to log out?')).toBeVisible();
  await login(page).getByRole('alertdialog').getByRole('button', { name: 'Continue' }).click();
  await page.reload();
  await fill(page, 'birthDate', '1988-04-12');
  await acceptTerms(page);
  await press(page, 'Continue');
  await expect(page).toHaveURL(/\/orders/);
  expect(dana.loyaltyClubCardId).toBeTruthy();
});

test('a business customer gets to the next screen even if their account loads slowly', async ({ page, demo }) => {
  const office = demo.state.shoppers.find(({ id }) => id === 502)!;
  demo.delay('/users/502', 500);
  await page.goto('/?loginOrRegister=1&loginDialogRetState=app.ordersHistory');
  await fill(page, 'email', office.email);
  await fill(page, 'password', office.password);
  await press(page, 'Log in');
  await page.waitForEvent('load');
  await expect(page).toHaveURL(/\/orders/);
  await expect(login(page)).toHaveCount(0);
});

test('a new shopper can register with a phone number confirmed by a one-time code', async ({ page, demo }) => {
  await page.goto('/?loginOrRegister=1');
  // A number that is copied from the phone's contacts may contain invisible characters.
  await requestCode(page, '\u202a+1 (734) 555-0142\u202c');
  await pasteSentCode(page, demo, '+17345550142');
  await expect(login(page).getByLabel('Mobile phone')).toHaveValue('+17345550142');
  await expect(login(page).getByLabel('Mobile phone')).toBeDisabled();
  await expect(login(page).locator('.check [name]')).toHaveCount(3);

  // This phone number belongs to a member of the club, so the form contains their data.
  await page.goto('/?loginOrRegister=1');
  await requestCode(page, '0505550109');
  await pasteSentCode(page, demo, '0505550109');
  await expect(login(page).getByLabel('First name')).toHaveValue('Rivka');
  await expect(login(page).getByLabel('Birth date')).toHaveValue('1961-09-03');
  await expect(login(page).locator('.check [name]')).toHaveCount(2);

  await page.goto('/?loginOrRegister=1');
  await requestCode(page, '0505550108');
  await pasteSentCode(page, demo, '0505550108');
  const popup = page.getByRole('alertdialog');
  await expect(popup).toContainText('cannot proceed using this phone number');
  await expect(popup).toContainText('03-555-0142');
});

test('a pasted one-time code is sent only once, even if the shopper also taps “Continue”', async ({ page, demo }) => {
  await openCartAsGuest(page);
  await tapCheckout(page, login(page));
  await requestCode(page, '0505550101');
  const sent = collectQueries(page, /sessions\/token$/);
  const release = await holdRequests(page, /\/carts\b/);
  await pasteSentCode(page, demo, '0505550101');
  await expect.poll(() => demo.state.sessions.size).toBe(1);
  await page.waitForTimeout(500);
  await login(page).getByRole('button', { name: 'Continue', exact: true }).click({ force: true });
  await release();
  await expect(login(page)).toHaveCount(0);
  expect(sent).toHaveLength(1);
});

test.describe('if several shoppers may share a phone number', () => {
  test.use({ settings: { ...otp, isSingleEmailSelection: true, mainLoginPage: 'otp-login' } });

  test('the shopper chooses their e-mail address during the login', async ({ page, demo }) => {
    await page.goto('/?loginOrRegister=1');
    await press(page, 'Continue with SMS');
    await type(login(page).locator('[name=phoneNumber]'), '0505550108');
    await press(page, 'Send code');
    await pasteSentCode(page, demo, '0505550108');
    await login(page).getByLabel('tomer@greenbasket.example').check();
    await press(page, 'Continue');
    await expect(login(page)).toHaveCount(0);
    const tomer = demo.state.shoppers.find(({ email }) => email.startsWith('tomer'))!;
    expect(new Set(demo.state.sessions.values())).toEqual(new Set([tomer.id]));
  });
});

test.describe('if the retailer sends no one-time codes', () => {
  const retailer = unifiedLogin({ shouldEnableOTPBySMSVerification: false, shouldEnableOTPByEmailVerification: false });
  test.use({ settings: {}, retailer });

  test('the registration form doesn’t offer them', async ({ page }) => {
    await page.goto('/?loginOrRegister=1');
    await press(page, 'Sign up');
    await expect(login(page).getByLabel('Confirm password')).toBeVisible();
    await expect(login(page).locator('footer.stack')).toBeHidden();
  });
});

test('after three wrong one-time codes, the login starts again from the beginning', async ({ page, demo }) => {
  await page.goto('/');
  await page.goto('/?loginOrRegister=1');
  await requestCode(page, '0505550101');
  await login(page).locator('code-boxes').waitFor();
  const code = demo.state.codes.get('0505550101')!;
  const wrong = String((Number(code) + 1) % 10 ** 6).padStart(6, '0');
  for (let attempt = 0; attempt < 3; attempt++) {
    const answered = page.waitForResponse(/sessions\/token/);
    await pasteCode(page, wrong);
    await answered;
  }
  await expect(login(page).getByLabel('Password *')).toBeVisible();
  await expect(login(page).getByRole('alert')).toHaveText('Too many wrong codes. Please ask for a new one.');
  await expect(login(page).getByRole('button', { name: 'Continue with a one-time password' })).toBeVisible();
  await press(page, 'Sign up');
  await press(page, 'Back');
  await expect(login(page).getByLabel('Confirm password')).toHaveCount(0);
  await expect(login(page).getByLabel('Password *')).toBeVisible();
  await press(page, 'Back');
  await expect(login(page)).toHaveCount(0);
});

test('a shopper who has forgotten their password can set a new one', async ({ page, demo }) => {
  await page.goto('/?loginOrRegister=1');
  await press(page, 'Forgot your password?');
  await expect(login(page)).toHaveCount(0);
  await page.getByLabel('Email').fill('dana@greenbasket.example');
  await page.getByLabel('I’m not a robot').check();
  await page.getByRole('button', { name: 'Reset password' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'OK' }).click();
  await type(page.getByLabel('Reset code'), demo.state.codes.get('dana@greenbasket.example')!);
  for (const field of ['password', 'confirmPassword']) await paste(page.locator(`[name=${field}]`), 'a1'.repeat(16));
  await page.getByRole('button', { name: 'Reset password' }).click();
  await expect(page.getByText('Password should not be longer than 30 characters')).toBeVisible();
  for (const field of ['password', 'confirmPassword']) await paste(page.locator(`[name=${field}]`), 'a1'.repeat(15));
  await page.getByRole('button', { name: 'Reset password' }).click();
  await expect(page).toHaveURL(/\/$/);
  expect(demo.state.sessions.size).toBe(1);
});
