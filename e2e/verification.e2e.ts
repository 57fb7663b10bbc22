import { Page } from '@playwright/test';
import { Demo } from '../demo/server.ts';
import { expect, logIn, test, type } from './shop.ts';

const dialog = (page: Page, name: string | RegExp) => page.getByRole('dialog', { name });
const press = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();

async function closeAlert(page: Page): Promise<void> {
  await press(page, 'OK');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
}

async function typeCode(page: Page, code: string): Promise<void> {
  await page.locator('code-boxes input').first().focus();
  await page.keyboard.type(code, { delay: 120 });
}

const shopper = ({ state }: Demo, email: string) => state.shoppers.find(each => each.email === email)!;

test.describe('if the retailer requires verified phone numbers', () => {
  test.use({ settings: { isUserVerificationActive: true } });

  test('a shopper has to verify their number before the checkout opens', async ({ page, demo }) => {
    const dana = shopper(demo, 'dana@greenbasket.example');
    dana.verificationStatusId = 1;
    await logIn(page, demo);
    await page.goto('/cart/checkout/delivery/map');
    await expect(dialog(page, /Please verify your account/)).toBeVisible();
    const phone = page.getByLabel('Phone number');
    await expect(phone).toHaveValue('0505550101');

    await type(phone, '1234567');
    await press(page, 'Send SMS');
    await expect(page.getByText('Please enter a correct phone number')).toBeVisible();
    expect(dana.verificationStatusId).toBe(1);

    await type(phone, '050 555-0103');
    await press(page, 'Send SMS');
    await closeAlert(page);
    await expect(page.getByText('Please contact customer service')).toBeVisible();

    await type(phone, '+972 (50) 555-0177');
    await press(page, 'Send SMS');
    await typeCode(page, '00000');
    await expect(page.getByRole('button', { name: 'Verify' })).toBeDisabled();
    await page.keyboard.type('0');
    await press(page, 'Verify');
    await expect(page.getByText('The code is invalid or expired')).toBeVisible();
    await typeCode(page, [...demo.state.codes.values()].at(-1)!);
    await press(page, 'Verify');
    await press(page, 'Continue shopping');
    // The cart is empty, so the app shows it instead of the checkout.
    await expect(page).toHaveURL(/\/cart/);
  });
});

test.describe('the link in an activation e-mail', () => {
  for (const [code, title, button] of [
    ['welcome', 'You have successfully registered for the site', 'Log in'],
    ['office', 'Your account is verified', 'Log in'],
    ['used', 'You may already have an account', 'Log in'],
  ]) {
    test(`opens the dialog “${title}” (code in the link: ${code})`, async ({ page }) => {
      await page.goto(`/?emailVerification=${code}`);
      await expect(dialog(page, new RegExp(title))).toBeVisible();
      await press(page, button);
      await expect(page).toHaveURL(/\?loginOrRegister=1$/);
      // "Back" doesn't open the link's dialog again.
      await page.goBack();
      await expect(page).toHaveURL(/\/$/);
      await expect(page.getByRole('dialog')).toHaveCount(0);
    });
  }

  test('doesn’t open its dialog again when the shopper goes “back”', async ({ page, inApp }) => {
    test.skip(inApp, 'The phone’s back button closes the app on the home screen');
    await page.goto('/specials');
    await page.goto('/?emailVerification=welcome');
    await dialog(page, /You have successfully registered/).waitFor();
    await page.keyboard.press('Escape');
    await expect(page).toHaveURL(/\/$/);
    await page.goBack();
    await expect(page).toHaveURL(/\/specials$/);
  });

  test('opens a dialog with the button “Send a new link” if the link has expired', async ({ page }) => {
    await page.goto('/?emailVerification=old');
    await press(page, 'Send a new link');
    await expect(dialog(page, /Sent successfully/)).toContainText('valid for 30 minutes');
    await expect(page.getByRole('button', { name: 'Send a new link' })).toHaveCount(0);
    await page.getByRole('button', { name: 'Close' }).last().click();
    await expect(page).toHaveURL(/\/$/);
  });

  test('opens no dialog if the link contains no code', async ({ page }) => {
    await page.goto('/?emailVerification=');
    await expect(page.getByRole('heading', { name: 'This week’s specials' })).toBeVisible();
    await expect(page.getByRole('dialog')).toHaveCount(0);
  });
});

test('an invited shopper can register after confirming their phone number', async ({ page }) => {
  await page.goto('/?invitedUser=friend');
  await expect(dialog(page, /Please verify your identity/)).toContainText('050-*****99');
  const phone = page.getByLabel('Phone number');
  await type(phone, '0505550100');
  await press(page, 'Continue to registration');
  await closeAlert(page);
  await expect(page.getByText('Phone number does not match')).toBeVisible();
  await type(phone, '050-555-0199');
  await press(page, 'Continue to registration');
  await expect(page).toHaveURL(/loginOrRegister=1.*registrationEmail=friend%40greenbasket.example/);
});

test.describe('if the retailer had a different online shop before', () => {
  test.use({ settings: { isUserMigrationEnabled: true } });

  test('shoppers can keep their old account by setting a new password', async ({ page, demo }) => {
    const sent: string[] = [];
    page.on('request', request => sent.push(new URL(request.url()).pathname.split('/').at(-1)!));
    await page.goto('/?loginOrRegister=1');
    await page.getByLabel('Email').fill('ruth@greenbasket.example');
    await page.locator('[name=password]').fill('basket123');
    await press(page, 'Log in');
    await expect(dialog(page, /our previous site/)).toContainText('ruth@greenbasket.example');
    await press(page, 'Send me a verification code');
    await expect.poll(() => demo.state.codes.size).toBe(1);
    await typeCode(page, demo.state.codes.get('ruth@greenbasket.example')!);
    await press(page, 'Confirm');

    await page.getByLabel('Password *', { exact: true }).fill('apples');
    await press(page, 'Submit');
    await expect(page.getByText('at least one digit')).toBeVisible();
    await page.getByLabel(/^Password/).fill('apples123');
    await page.getByLabel(/^Confirm password/).fill('apples123');
    await page.getByRole('checkbox').first().check();

    // The new password is set, but the login after that requires a captcha. The next "Submit" must only log in.
    demo.fail('/sessions', 403, { status: 'captcha_required', error: 'Please show that you are a person' });
    await press(page, 'Submit');
    await press(page, 'OK');
    demo.fail('/sessions', 200);
    await page.getByLabel('I’m not a robot').check();
    await press(page, 'Submit');
    await press(page, 'Continue shopping');
    await expect(page.getByRole('dialog')).toHaveCount(0);
    expect(sent.filter(path => path === '_setNewPassword')).toHaveLength(1);
    expect(shopper(demo, 'ruth@greenbasket.example').password).toBe('apples123');
    expect(await page.evaluate(() => localStorage['migration'])).toContain('initialTime');
  });
});
