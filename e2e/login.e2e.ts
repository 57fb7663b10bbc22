import type { Page, Route } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import type { Organization } from '../src/app/account/types.ts';
import { logIn, loginDialog } from './login-form.ts';
import { fakeShell } from './phone.ts';
import {
  expect,
  clickLink,
  nextButton,
  tapCheckout,
  collectQueries,
  shopWithRice,
  test,
  openCartAsGuest,
  openPaymentStep,
  type,
} from './shop.ts';

/** Adds a product as a guest and taps "Checkout", which opens the login. */
async function checkOutAsGuest(page: Page): Promise<void> {
  await openCartAsGuest(page);
  await tapCheckout(page, loginDialog(page));
}

/** Returns the number of products in each cart of this shopper. */
const cartSizes = ({ state }: Demo, owner: number) =>
  [...state.carts.values()]
    .filter(each => each.owner === owner)
    .map(({ lines }) => [...lines.values()].filter(({ type }) => type !== 2).length);

test.describe('logging in or signing up', () => {
  test.use({ settings: { minimumOrderPrice: '0' } });
  test.beforeEach(({ demo }) => {
    for (const area of demo.state.retailer.branches.flatMap(({ areas }) => areas)) area.deliveryMinimumCost = 0;
  });

  test('a guest who logs in at the checkout can merge their cart with an earlier one', async ({ page, demo }) => {
    const lines = new Map([['1005', { retailerProductId: demo.state.products[40].id, quantity: 2 }]]);
    demo.state.carts.set(1, { id: 1, owner: 501, lines });
    await checkOutAsGuest(page);
    await logIn(page, 'dana');
    await page.getByRole('button', { name: 'merge carts' }).click();
    await expect(page).toHaveURL(/\/cart\/checkout/);
    await expect(loginDialog(page)).toHaveCount(0);
    expect(cartSizes(demo, 501)).toEqual([2]);
  });

  test('a club member who logs in at the checkout continues there with the same products', async ({ page, demo }) => {
    await checkOutAsGuest(page);
    await logIn(page, 'maya');
    await expect(page).toHaveURL(/\/cart\/checkout/);
    await expect(loginDialog(page)).toHaveCount(0);
    expect(cartSizes(demo, 504)).toEqual([1]);
  });

  test.describe('in a shop that shows its privacy policy after a login', () => {
    test.use({ retailer: { policyEnforcementModeId: 2 } });

    test('the privacy policy doesn’t appear again after the shopper has closed it', async ({ page, demo }) => {
      demo.state.shoppers.find(({ id }) => id === 504)!.policyApprovalTime = null;
      await page.goto('/?loginOrRegister=1');
      await logIn(page, 'maya');
      await page.waitForEvent('load');
      const consent = page.getByRole('dialog', { name: 'Privacy Policy' });
      await consent.getByRole('button', { name: 'Close' }).click();
      await expect(consent).toHaveCount(0);
      await page.reload({ waitUntil: 'networkidle' });
      await expect(consent).toHaveCount(0);
    });
  });

  test.describe('with Facebook', () => {
    test.use({ retailer: { facebookAppId: '1' } });

    // The response to this login lacks the loyalty card, so the app reloads when it has loaded the shopper's account.
    test('a club member who logs in at the checkout continues there', async ({ page, demo }) => {
      await fakeShell(page);
      await page.addInitScript(() => {
        const session = { status: 'connected', authResponse: { accessToken: 'facebook of maya@greenbasket.example' } };
        const answers = { login: session, getLoginStatus: session, api: {}, logout: undefined };
        const plugin = Object.fromEntries(Object.entries(answers).map(([name, answer]) => [name, async () => answer]));
        Object.assign((window as unknown as { nativeShell: object }).nativeShell, { facebook: plugin });
      });
      await checkOutAsGuest(page);
      demo.delay('/carts', 1000);
      await loginDialog(page).locator('.facebook').click();
      await page.waitForEvent('load');
      await expect(page).toHaveURL(/\/cart\/checkout/);
      await expect(loginDialog(page)).toHaveCount(0);
    });
  });

  test('a double tap on “Sign up” creates only one account', async ({ page, demo, inApp }) => {
    test.skip(inApp, 'In the phone app, the terms open in a dialog');
    await checkOutAsGuest(page);
    const sent = collectQueries(page, /\/retailers\/1\/users$/);
    await loginDialog(page).getByRole('tab', { name: 'Sign up' }).click();
    const register = loginDialog(page).getByRole('button', { name: 'Sign up' });
    await register.click();
    await expect(loginDialog(page).getByText('Please enter first name')).toBeVisible();
    await expect(loginDialog(page).getByLabel('First Name')).toBeFocused();
    const form = { firstName: 'Noa', lastName: 'Katz', email: 'noa@mail.example', password: 'abcdef' };
    const fill = (name: string, text: string) => loginDialog(page).locator(`[name=${name}]`).fill(text);
    for (const [name, text] of Object.entries(form)) await fill(name, text);
    // Opening the terms doesn't clear the form.
    const opened = page.waitForEvent('popup');
    await loginDialog(page).getByRole('link', { name: 'Terms & Conditions' }).click();
    const terms = await opened;
    await terms.getByRole('heading', { name: /Terms/ }).first().waitFor();
    await terms.close();
    await fill('confirmPassword', 'abcdef1');
    await expect(loginDialog(page).getByText('at least one digit')).toBeVisible();
    await fill('password', 'abcdef1');
    await loginDialog(page).getByLabel('I’m not a robot').check();
    await register.click();
    const accepted = loginDialog(page).getByLabel('I agree to the');
    await expect(accepted).toBeFocused();
    await expect(loginDialog(page).getByText('Please confirm that you accept the terms')).toBeVisible();
    await accepted.check();
    await register.dblclick();
    await page.getByRole('alertdialog').getByText('Sign up completed').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(/\/cart\/checkout/);
    expect(sent).toHaveLength(1);
    expect(demo.state.shoppers.at(-1)).toMatchObject({ firstName: 'Noa', email: 'noa@mail.example' });
  });

  test('a member of an organisation who signs up at the checkout continues there', async ({ page, demo }) => {
    const { shoppers } = demo.state;
    const push = shoppers.push.bind(shoppers);
    const organization: Organization = { id: 70, organizationType: 3, branches: [{ id: 1 }] };
    shoppers.push = shopper => push({ ...shopper, organization });
    await checkOutAsGuest(page);
    await loginDialog(page).getByRole('tab', { name: 'Sign up' }).click();
    const details = { firstName: 'Noa', lastName: 'Katz', email: 'noa@mail.example' };
    const form = { ...details, password: 'abcdef1', confirmPassword: 'abcdef1' };
    for (const [name, text] of Object.entries(form)) await loginDialog(page).locator(`[name=${name}]`).fill(text);
    await loginDialog(page).getByLabel('I’m not a robot').check();
    await loginDialog(page).getByLabel('I agree to the').check();
    await loginDialog(page).getByRole('button', { name: 'Sign up' }).click();
    await page.waitForEvent('load');
    await expect(page).toHaveURL(/\/cart\/checkout/);
    await expect(loginDialog(page)).toHaveCount(0);
  });
});

test.describe('if a shopper is logged out during the checkout', () => {
  test.beforeEach(async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    demo.fail('/isDuplicateOrder', 401, { error: 'Logged in elsewhere' });
    await page.getByRole('button', { name: 'Place order' }).click();
    await page.getByRole('alertdialog').getByText('Logged in elsewhere').waitFor();
    await page.getByRole('button', { name: 'OK' }).click();
    await clickLink(page, '/cart');
    await tapCheckout(page, loginDialog(page));
  });

  test('the shopper can log in again and continue with the order', async ({ page, demo }) => {
    await logIn(page, 'dana');
    await expect(page.getByRole('button', { name: 'Place order' })).toBeVisible();
    expect(cartSizes(demo, 501)).toEqual([1]);
  });

  test('another shopper who logs in doesn’t get the first shopper’s products', async ({ page, demo }) => {
    await logIn(page, 'yael');
    await expect(page.getByText('Your time is precious!')).toBeVisible();
    expect([cartSizes(demo, 501), cartSizes(demo, 503)]).toEqual([[1], []]);
  });
});

test('a shopper whose login has expired sees an alert when they add a product', async ({ page, demo }) => {
  await page.goto('/categories/100/products?loginOrRegister=1');
  await logIn(page, 'dana');
  await expect(loginDialog(page)).toHaveCount(0);
  const add = page.getByRole('button', { name: /^Add/ });
  await add.first().click();
  await expect.poll(() => cartSizes(demo, 501)).toEqual([1]);
  demo.state.sessions.clear();
  await add.nth(1).click();
  await page.getByRole('alertdialog').getByText('Your login has expired').waitFor();
  expect(cartSizes(demo, 501)).toEqual([1]);
});

test('if a request of the previous shopper is refused, the next shopper stays logged in', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/');
  const held = new Promise<Route>(resolve => void page.route('**/smart-list?*', resolve, { times: 1 }));
  await clickLink(page, '/smart-list');
  const late = await held;
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  const holder = () => page.evaluate(() => JSON.parse(localStorage['userLoginData'] ?? '{}').uid);
  await expect.poll(holder).toBeUndefined();
  await clickLink(page, '/?loginOrRegister=1');
  // The page reloads for the next shopper.
  const reload = page.waitForEvent('load');
  await logIn(page, 'yael');
  await reload;
  await late.fulfill({ status: 401, body: '' });
  await page.waitForTimeout(1500);
  expect(await holder()).toBe(503);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('in the phone app, reading the terms doesn’t clear the sign-up form', async ({ page }) => {
  await fakeShell(page);
  await page.goto('/?loginOrRegister=2');
  await loginDialog(page).locator('[name=firstName]').fill('Noa');
  await loginDialog(page).getByRole('link', { name: 'Terms & Conditions' }).click();
  const terms = page.getByRole('dialog', { name: 'Terms & conditions' });
  await expect(terms.getByText('Prices hold on the day of delivery')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(terms).toHaveCount(0);
  await expect(loginDialog(page).locator('[name=firstName]')).toHaveValue('Noa');
});

test('after “back” and “forward”, the sign-up form keeps the name, but not the password', async ({ page }) => {
  await page.goto('/about');
  await clickLink(page, '/about?loginOrRegister=2');
  const field = (name: string) => loginDialog(page).locator(`[name=${name}]`);
  await type(field('firstName'), 'Noa', 40);
  await type(field('password'), 'abcdef1', 40);
  await page.goBack();
  await expect(loginDialog(page)).toHaveCount(0);
  await page.goForward();
  await expect(field('firstName')).toHaveValue('Noa');
  await expect(field('password')).toHaveValue('');
});

test('a captcha appears in the login after three wrong passwords', async ({ page }) => {
  await page.goto('/?loginOrRegister=1');
  await expect(loginDialog(page).getByLabel('Email')).toBeFocused();
  for (let attempt = 0; attempt < 3; attempt++) {
    await expect(loginDialog(page).getByText('not a robot')).toHaveCount(0);
    await logIn(page, 'dana', 'basket');
    // The error is part of the field's label, so that screen readers read both.
    await expect(loginDialog(page).getByLabel('Invalid username or password')).toBeFocused();
  }
  await expect(loginDialog(page).locator('[name=password]')).toHaveValue('basket');
  // Screen readers read the error only once, and without the button that shows the password.
  const read = { name: 'Password Invalid username or password', exact: true };
  await expect(loginDialog(page).getByRole('textbox', read)).toHaveAccessibleDescription('');
  await loginDialog(page).getByLabel('I’m not a robot').check();
  await logIn(page, 'dana');
  await expect(loginDialog(page)).toHaveCount(0);
  expect(await page.evaluate(() => localStorage['userLoginData'])).toContain('"uid":501');
});

test.describe('in a shop that belongs to a portal of several retailers', () => {
  test.use({ mobileData: { hubRetailer: { id: 9, domainName: 'hub.example', webSiteTitle: 'The hub' } } });

  test('a new shopper who wants to receive offers has to approve the portal’s terms', async ({ page }) => {
    await page.goto('/?loginOrRegister=2');
    const form = { firstName: 'Noa', lastName: 'Katz', email: 'dana@greenbasket.example', password: 'abcdef1' };
    const fill = (name: string, text: string) => loginDialog(page).locator(`[name=${name}]`).fill(text);
    for (const [name, text] of Object.entries({ ...form, confirmPassword: 'abcdef1' })) await fill(name, text);
    const robot = loginDialog(page).getByLabel('I’m not a robot');
    await robot.check();
    await loginDialog(page).getByLabel('content & offers from').check();
    await loginDialog(page).getByLabel('I agree to the').check();
    const press = (name: string) => page.getByRole('button', { name, exact: true }).click();
    await press('Next');
    await expect(loginDialog(page).getByText('Market Street keeps your name')).toBeVisible();
    await press('Approve and sign up');
    await page.getByRole('alertdialog').getByText('already exists').waitFor();
    await press('OK');

    // The captcha has to be solved again, because each solution is valid for one request.
    await expect(robot).not.toBeChecked();
    await robot.check();
    await fill('email', 'noa@mail.example');
    await press('Next');
    await press('Approve and sign up');
    await press('Join membership');
    await expect(page).toHaveURL(/loyalty-club\?showRegistrationForm=true/);
  });
});

test('in a shop for members only, guests can’t close the login dialog', async ({ page, demo }) => {
  demo.state.retailer.status = 1;
  await page.goto('/terms-and-conditions');
  await expect(page.getByRole('heading', { name: 'Terms & conditions' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  await expect(loginDialog(page)).toHaveCount(0);

  await page.goto('/');
  await expect(loginDialog(page).getByLabel('Email')).toBeFocused();
  await page.keyboard.press('Escape');
  await logIn(page, 'dana');
  await expect(loginDialog(page)).toHaveCount(0);
  // After the login, the dialog can be closed if "forward" opens it again.
  await page.goForward();
  await loginDialog(page).getByRole('button', { name: 'Back', exact: true }).click();
  await expect(loginDialog(page)).toHaveCount(0);
});

test.describe('login with a one-time code', () => {
  const both = { allowLoginBySmsVerification: true, allowLoginByEmailVerification: true };
  test.use({ settings: { isLoginViaOtpActive: true, mainLoginPage: 'otp-login', ...both } });

  const codes = (page: Page) => loginDialog(page).getByRole('group').getByRole('textbox');

  async function requestCode(page: Page, phone: string): Promise<void> {
    await loginDialog(page).getByRole('button', { name: 'Continue with SMS' }).click();
    await type(loginDialog(page).getByLabel('Phone number'), phone);
    await loginDialog(page).getByRole('button', { name: 'Send password' }).click();
  }

  const requestCodeAndWait = (page: Page, phone: string) =>
    requestCode(page, phone).then(() => codes(page).first().waitFor());

  test('after three wrong codes, the shopper has to request a new code to log in', async ({ page, demo }) => {
    await page.goto('/?loginOrRegister=1&loginDialogRetState=app.ordersHistory');
    await requestCode(page, '050-555o0101');
    await expect(loginDialog(page).getByText('050*****01')).toBeVisible();
    const code = demo.state.codes.get('0505550101')!;
    const wrong = String((Number(code) + 1) % 10 ** 6).padStart(6, '0');
    for (let attempt = 0; attempt < 3; attempt++) {
      if (attempt) await expect(loginDialog(page).getByText('The code is invalid or expired')).toBeVisible();
      // Whichever box the shopper taps, typing starts in the first one.
      if (!attempt) await codes(page).nth(3).click();
      else await codes(page).first().focus();
      await page.keyboard.type(wrong);
      const answered = page.waitForResponse(/sessions\/token/);
      await loginDialog(page).getByRole('button', { name: 'Log in', exact: true }).click();
      await answered;
    }
    await expect(loginDialog(page).getByRole('alert')).toHaveText('Too many wrong codes. Please ask for a new one.');
    await requestCodeAndWait(page, '0505550101');
    await codes(page).first().fill(demo.state.codes.get('0505550101')!);
    await expect(page).toHaveURL(/\/orders/);
    await expect(loginDialog(page)).toHaveCount(0);
  });

  test('a link to an order still opens it if the page reloads before the shopper enters the code', async ({
    page,
    demo,
  }) => {
    const { id } = demo.state.orders.find(({ userId }) => userId === 501)!;
    await page.goto(`/orders/${id}`);
    await requestCodeAndWait(page, '0505550101');
    await page.reload();
    await codes(page).first().fill(demo.state.codes.get('0505550101')!);
    await expect(page).toHaveURL(`/orders/${id}`);
    await expect(loginDialog(page)).toHaveCount(0);
  });

  for (const when of ['after', 'while'])
    test(`the sign-up form stays open after a reload (opened ${when} a code was sent)`, async ({ page, demo }) => {
      await page.goto('/?loginOrRegister=1');
      if (when === 'while') demo.delay('/generate-otp-code', 1000);
      const sent = page.waitForResponse(/generate-otp-code/);
      await requestCode(page, '0505550101');
      if (when === 'after') await codes(page).first().waitFor();
      await loginDialog(page).getByRole('tab', { name: 'Sign up' }).click();
      const firstName = loginDialog(page).locator('[name=firstName]');
      await type(firstName, 'Noa');
      await sent;
      await expect(loginDialog(page).locator('code-boxes')).toHaveCount(0);
      await page.reload();
      await expect(firstName).toHaveValue('Noa');
    });

  test('a typed phone number is still there after a look at the sign-up form', async ({ page }) => {
    await page.goto('/?loginOrRegister=1');
    await loginDialog(page).getByRole('button', { name: 'Continue with SMS' }).click();
    const number = loginDialog(page).getByLabel('Phone number');
    const tab = (name: string) => loginDialog(page).getByRole('tab', { name });
    await type(number, '050555');
    await tab('Sign up').click();
    await tab('Log in').click();
    await expect(number).toHaveValue('050555');
    await tab('Sign up').click();
    await loginDialog(page).getByRole('button', { name: 'Back', exact: true }).click();
    await expect(number).toHaveValue('050555');
  });

  test.describe('in a shop for members only', () => {
    test.use({ retailer: { status: 1 } });

    test('“Back” returns from the field for the code to the phone number', async ({ page }) => {
      await page.goto('/');
      await expect(loginDialog(page).getByRole('button', { name: 'Continue with SMS' })).toBeVisible();
      const back = loginDialog(page).getByRole('button', { name: 'Back', exact: true });
      await expect(back).toHaveCount(0);
      await requestCodeAndWait(page, '0505550101');
      const sent = page.waitForResponse(/otp/i);
      await loginDialog(page).getByRole('button', { name: 'Send again' }).click();
      await sent;
      await back.click();
      await expect(loginDialog(page).getByLabel('Phone number')).toHaveValue('0505550101');
    });
  });

  test('an error appears if no account has the typed phone number', async ({ page }) => {
    await page.goto('/?loginOrRegister=1');
    await requestCode(page, '0521234567');
    await expect(loginDialog(page).getByText('cannot proceed using this phone number')).toBeVisible();
    await expect(loginDialog(page).getByText('03-555-0142')).toBeVisible();
    const back = loginDialog(page).getByRole('button', { name: 'Back', exact: true });
    await back.click();
    await expect(loginDialog(page).getByLabel('Phone number')).toHaveValue('0521234567');
    await back.click();
    await back.click();
    await expect(loginDialog(page)).toHaveCount(0);
  });
});

test('“Log in” opens the login form, even if the sign-up form was open before', async ({ page, inApp }) => {
  test.skip(inApp, 'The phone app opens no other pages');
  await page.goto('/');
  const open = () => page.getByRole('button', { name: 'Side menu' }).tap();
  await open();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log in').tap();
  await loginDialog(page).getByRole('tab', { name: 'Sign up' }).click();
  await page.goto('/specials');
  await open();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log in').tap();
  await expect(loginDialog(page).getByRole('tab', { name: 'Log in' })).toHaveAttribute('aria-selected', 'true');
});

test('after logging in, the shopper gets to the screen that required the login', async ({ page }) => {
  const wanted = () => page.evaluate(() => localStorage.getItem('stateOnHold'));
  await page.goto('/');
  await page.evaluate(() => localStorage.setItem('stateOnHold', 'app.recentPurchases'));
  await page.goto('/?loginOrRegister=1');
  await logIn(page, 'dana');
  await expect(page).toHaveURL(/recent-purchases/);
  expect(await wanted()).toBeNull();

  await page.evaluate(() => {
    localStorage.removeItem('userLoginData');
    localStorage.setItem('stateOnHold', 'app.recentPurchases');
  });
  await page.goto('/?loginOrRegister=1');
  await loginDialog(page).waitFor();
  await page.keyboard.press('Escape');
  await expect(loginDialog(page)).toHaveCount(0);
  await expect.poll(wanted).toBeNull();
});

test('a link to the login dialog can set its title, and the screen that opens afterwards', async ({ page }) => {
  await page.goto('/login-or-register?retState=app.ordersHistory&title=Welcome');
  await expect(loginDialog(page).getByRole('heading', { name: 'Welcome' })).toBeVisible();
  await logIn(page, 'dana');
  await expect(page).toHaveURL(/orders/);
});
