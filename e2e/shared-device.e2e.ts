import type { Page } from '@playwright/test';
import { logIn, loginDialog } from './login-form.ts';
import { chooseArea, expect, clickLink, holdRequests, shopWithRice, test, openCartAsGuest, type } from './shop.ts';

const loggedInId = (page: Page) => page.evaluate(() => JSON.parse(localStorage['userLoginData'] ?? '{}').uid);

async function logInAs(page: Page, name: string, uid: number): Promise<void> {
  await clickLink(page, '/?loginOrRegister=1');
  await logIn(page, name);
  await expect.poll(() => loggedInId(page).catch(() => undefined)).toBe(uid);
  await expect(loginDialog(page)).toHaveCount(0);
}

async function logOut(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect.poll(() => loggedInId(page).catch(() => 'somebody')).toBeUndefined();
}

test('a logout clears an unsent message in the contact form', async ({ page }) => {
  await page.goto('/retailer/contact-us');
  const [name, message] = ['Full name', 'How can we help you?'].map(label => page.getByLabel(label));
  await type(name, 'Anna');
  await type(message, 'The rice was late');
  await logInAs(page, 'dana', 501);
  await clickLink(page, '/retailer/contact-us');
  await expect(message).toHaveValue('The rice was late');
  await expect(name).toHaveValue('Anna');
  await clickLink(page, '/');
  await logOut(page);
  await clickLink(page, '/retailer/contact-us');
  await expect(message).toHaveValue('');
  await expect(name).toHaveValue('');
});

test('after a logout on the screen of an order, the next shopper starts on the home screen', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  await page.goto('/');
  await logInAs(page, 'dana', 501);
  await clickLink(page, `/orders-history/${order.id}`);
  await expect(page).toHaveURL(/orders-history/);
  await logOut(page);
  await logIn(page, 'yael');
  await expect.poll(() => loggedInId(page).catch(() => undefined)).toBe(503);
  await expect(loginDialog(page)).toHaveCount(0);
  await expect(page).toHaveURL(`${demo.url}/`);
  await expect(page.getByText('Page not found')).toHaveCount(0);
});

test('after “back”, the order history doesn’t show the orders of the previous shopper', async ({
  page,
  demo,
  inApp,
}) => {
  test.skip(inApp, 'The phone’s back button closes the app on the home screen');
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  const shown = page.getByRole('main').getByText(String(order.id));
  await page.goto('/');
  await logInAs(page, 'dana', 501);
  await clickLink(page, '/orders-history');
  await expect(shown).toBeVisible();
  await clickLink(page, '/specials');
  await logOut(page);
  await logInAs(page, 'yael', 503);
  const asked = page.waitForResponse(/\/users\/503\/orders/);
  for (let left = 4; left && !page.url().includes('orders-history'); left--) {
    await page.goBack();
    await page.waitForTimeout(500);
  }
  await asked;
  await expect(page).toHaveURL(/orders-history/);
  await expect(shown).toHaveCount(0);
});

test('a shopper is logged out even if the page reloads during the logout', async ({ page, demo }) => {
  await page.goto('/');
  await logInAs(page, 'dana', 501);
  demo.delay('/sessions/session', 3000);
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect(page.getByRole('dialog', { name: 'Menu' })).toBeHidden();
  await page.reload();
  demo.delay('/sessions/session', 0);
  await expect.poll(() => loggedInId(page).catch(() => 'somebody')).toBeUndefined();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('a logout also closes an order that is open in another tab', async ({ context, page, demo, inApp }) => {
  test.skip(inApp, 'The app has one window');
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  await page.goto('/');
  await logInAs(page, 'dana', 501);
  const other = await context.newPage();
  await other.goto(`${demo.url}/orders-history/${order.id}`);
  await expect(other.getByRole('main')).toContainText(String(order.id));
  await logOut(page);
  await expect(other).toHaveURL(`${demo.url}/`);
});

test('the login dialog closes when the shopper logs in in another tab', async ({ context, page, demo, inApp }) => {
  test.skip(inApp, 'The app has one window');
  await openCartAsGuest(page);
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await loginDialog(page).getByLabel('Email').fill('dana@');
  const other = await context.newPage();
  await other.goto(demo.url);
  await logInAs(other, 'dana', 501);
  await expect(loginDialog(page)).toHaveCount(0);
  await expect(page).toHaveURL(/\/cart/);
});

test('after joining the club in another tab, the cart shows the cashback', async ({ context, page, demo, inApp }) => {
  test.skip(inApp, 'The app has one window');
  await shopWithRice(page, demo);
  await page.goto('/cart');
  await expect(page.getByRole('main')).toContainText('Club members earn');
  const { loyaltyClubCardId, loyaltyClubs } = demo.state.shoppers.find(({ id }) => id === 504)!;
  Object.assign(
    demo.state.shoppers.find(({ id }) => id === 501)!,
    { loyaltyClubCardId, loyaltyClubs },
  );
  const other = await context.newPage();
  await other.goto(demo.url);
  const card = () => page.evaluate(() => JSON.parse(localStorage['userLoginData']).loyaltyClubCardId);
  await expect.poll(card).toBeTruthy();
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(page.getByRole('main')).toContainText('You earn with the club');
});

test('a shopper’s filters for the whole store no longer apply after their logout', async ({ page, demo }) => {
  const tools = page.locator('.tools');
  const look = async () => {
    await clickLink(page, '/search/milk');
    await expect(page.locator('qv-product-tile').first()).toBeVisible();
  };
  await page.goto('/');
  await logInAs(page, 'dana', 501);
  await look();
  await page.getByRole('button', { name: 'Filters' }).click();
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  const dialog = page.getByRole('dialog').last();
  await dialog.getByRole('checkbox', { name: 'Organic' }).first().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await dialog.getByRole('button', { name: 'Continue shopping' }).click();
  await page.getByRole('button', { name: 'Show results' }).click();
  await expect(tools).toContainText('Organic');

  await logOut(page);
  await look();
  await expect(tools).not.toContainText('Organic');
  await logInAs(page, 'dana', 501);
  await look();
  await expect(tools).toContainText('Organic');

  await page.evaluate(() => (localStorage['ageRestriction'] = '18'));
  demo.state.sessions.clear();
  await page.reload();
  await expect.poll(() => loggedInId(page).catch(() => 'somebody')).toBeUndefined();
  await page.getByRole('alertdialog').getByRole('button').last().click();
  expect(await page.evaluate(() => localStorage['ageRestriction'])).toBeUndefined();
  await look();
  await expect(tools).not.toContainText('Organic');
});

test.describe('a shop for registered shoppers only', () => {
  test.use({ retailer: { status: 1 } });

  test('opens in every tab after a login, and closes again after a logout', async ({ context, page, inApp }) => {
    test.skip(inApp, 'The app has one window');
    await page.goto('/');
    const other = await context.newPage();
    await chooseArea(other, 101);
    await other.goto('/specials');
    await loginDialog(other).waitFor();
    // The other tab notices the login while this tab is still completing it. This tab mustn't reload because of that.
    const end = await holdRequests(page, /\/carts/);
    await page.evaluate(() => Object.assign(window, { isSame: true }));
    await logIn(page, 'yael');
    await expect(loginDialog(other)).toHaveCount(0);
    await other.evaluate(() => localStorage.setItem('lastSeen', '1'));
    await end();
    await expect(loginDialog(page)).toHaveCount(0);
    expect(await page.evaluate(() => 'isSame' in window)).toBe(true);
    await expect(other).toHaveURL(/\/specials$/);
    await expect(loginDialog(page)).toHaveCount(0);
    await logOut(page);
    await expect(loginDialog(page)).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(loginDialog(page)).toBeVisible();
  });
});

test('a guest who enters a personal coupon has to log in first', async ({ page, demo }) => {
  const coupon = demo.state.coupons.find(({ coupon }) => coupon)!.coupon!;
  coupon.localBarcode = 'GIFT-12345678';
  await openCartAsGuest(page);
  await type(page.getByPlaceholder(/coupon/i), 'GIFT-12345678');
  await page.keyboard.press('Enter');
  // If the shopper closes the login dialog, it doesn't open again by itself.
  await loginDialog(page).getByRole('button', { name: 'Back', exact: true }).click();
  await expect(loginDialog(page)).toHaveCount(0);
  await page.waitForTimeout(1000);
  await expect(loginDialog(page)).toHaveCount(0);
  await page.getByPlaceholder(/coupon/i).press('Enter');
  await logIn(page, 'dana');
  const held = () => [...demo.state.carts.values()].flatMap(({ lines }) => [...lines.values()]);
  await expect.poll(() => held().some(({ retailerProductId }) => retailerProductId === coupon.id)).toBe(true);
});
