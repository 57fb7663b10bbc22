import type { Page } from '@playwright/test';
import { logIn, login } from './login-form.ts';
import { chooseArea, expect, follow, hold, shopWithRice, test, toCart, type } from './shop.ts';

const holder = (page: Page) => page.evaluate(() => JSON.parse(localStorage['userLoginData'] ?? '{}').uid);

async function enter(page: Page, name: string, uid: number): Promise<void> {
  await follow(page, '/?loginOrRegister=1');
  await logIn(page, name);
  await expect.poll(() => holder(page).catch(() => undefined)).toBe(uid);
  await expect(login(page)).toHaveCount(0);
}

async function leave(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect.poll(() => holder(page).catch(() => 'somebody')).toBeUndefined();
}

test('a message that a guest has begun goes along into the login, and to nobody after that', async ({ page }) => {
  await page.goto('/retailer/contact-us');
  const [name, message] = ['Full name', 'How can we help you?'].map(label => page.getByLabel(label));
  await type(name, 'Anna');
  await type(message, 'The rice was late');
  await enter(page, 'dana', 501);
  await follow(page, '/retailer/contact-us');
  await expect(message).toHaveValue('The rice was late');
  await expect(name).toHaveValue('Anna');
  await follow(page, '/');
  await leave(page);
  await follow(page, '/retailer/contact-us');
  await expect(message).toHaveValue('');
  await expect(name).toHaveValue('');
});

test('who logs out at an order and hands the phone on leads nobody to it', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  await page.goto('/');
  await enter(page, 'dana', 501);
  await follow(page, `/orders-history/${order.id}`);
  await expect(page).toHaveURL(/orders-history/);
  await leave(page);
  await logIn(page, 'yael');
  await expect.poll(() => holder(page).catch(() => undefined)).toBe(503);
  await expect(login(page)).toHaveCount(0);
  await expect(page).toHaveURL(`${demo.url}/`);
  await expect(page.getByText('Page not found')).toHaveCount(0);
});

test('"back" leads the next shopper to their own orders', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  const shown = page.getByRole('main').getByText(String(order.id));
  await page.goto('/');
  await enter(page, 'dana', 501);
  await follow(page, '/orders-history');
  await expect(shown).toBeVisible();
  await follow(page, '/specials');
  await leave(page);
  await enter(page, 'yael', 503);
  const asked = page.waitForResponse(/\/users\/503\/orders/);
  for (let left = 4; left && !page.url().includes('orders-history'); left--) {
    await page.goBack();
    await page.waitForTimeout(500);
  }
  await asked;
  await expect(page).toHaveURL(/orders-history/);
  await expect(shown).toHaveCount(0);
});

test('who closes the page right after "Log out" has left', async ({ page, demo }) => {
  await page.goto('/');
  await enter(page, 'dana', 501);
  demo.delay('/sessions/session', 3000);
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect(page.getByRole('dialog', { name: 'Menu' })).toBeHidden();
  await page.reload();
  demo.delay('/sessions/session', 0);
  await expect.poll(() => holder(page).catch(() => 'somebody')).toBeUndefined();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('an order stands in no tab any more once its shopper has left in another', async ({
  context,
  page,
  demo,
  inApp,
}) => {
  test.skip(inApp, 'The app has one window');
  const order = demo.state.orders.find(({ userId }) => userId === 501)!;
  await page.goto('/');
  await enter(page, 'dana', 501);
  const other = await context.newPage();
  await other.goto(`${demo.url}/orders-history/${order.id}`);
  await expect(other.getByRole('main')).toContainText(String(order.id));
  await leave(page);
  await expect(other).toHaveURL(`${demo.url}/`);
});

test('who is asked to log in here, and does so in another tab, goes on', async ({ context, page, demo, inApp }) => {
  test.skip(inApp, 'The app has one window');
  await toCart(page);
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await login(page).getByLabel('Email').fill('dana@');
  const other = await context.newPage();
  await other.goto(demo.url);
  await enter(other, 'dana', 501);
  await expect(login(page)).toHaveCount(0);
  await expect(page).toHaveURL(/\/cart/);
});

test('a club that the shopper has joined in another tab counts in this one', async ({ context, page, demo, inApp }) => {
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

test('what filters the shop and the age go with their shopper, however the login ends, and the filter comes back', async ({
  page,
  demo,
}) => {
  const tools = page.locator('.tools');
  const look = async () => {
    await follow(page, '/search/milk');
    await expect(page.locator('qv-product-tile').first()).toBeVisible();
  };
  await page.goto('/');
  await enter(page, 'dana', 501);
  await look();
  await page.getByRole('button', { name: 'Filters' }).click();
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  const dialog = page.getByRole('dialog').last();
  await dialog.getByRole('checkbox', { name: 'Organic' }).first().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await dialog.getByRole('button', { name: 'Continue shopping' }).click();
  await page.getByRole('button', { name: 'Show results' }).click();
  await expect(tools).toContainText('Organic');

  await leave(page);
  await look();
  await expect(tools).not.toContainText('Organic');
  await enter(page, 'dana', 501);
  await look();
  await expect(tools).toContainText('Organic');

  await page.evaluate(() => (localStorage['ageRestriction'] = '18'));
  demo.state.sessions.clear();
  await page.reload();
  await expect.poll(() => holder(page).catch(() => 'somebody')).toBeUndefined();
  await page.getByRole('alertdialog').getByRole('button').last().click();
  expect(await page.evaluate(() => localStorage['ageRestriction'])).toBeUndefined();
  await look();
  await expect(tools).not.toContainText('Organic');
});

test.describe('a shop for registered customers', () => {
  test.use({ retailer: { status: 1 } });

  test('is closed again after a logout, and opens in every tab with a login', async ({ context, page, inApp }) => {
    test.skip(inApp, 'The app has one window');
    await page.goto('/');
    const other = await context.newPage();
    await chooseArea(other, 101);
    await other.goto('/specials');
    await login(other).waitFor();
    // What comes with a login isn't broken off by what the other tab makes of it.
    const end = await hold(page, /\/carts/);
    await page.evaluate(() => Object.assign(window, { isSame: true }));
    await logIn(page, 'yael');
    await expect(login(other)).toHaveCount(0);
    await other.evaluate(() => localStorage.setItem('lastSeen', '1'));
    await end();
    await expect(login(page)).toHaveCount(0);
    expect(await page.evaluate(() => 'isSame' in window)).toBe(true);
    await expect(other).toHaveURL(/\/specials$/);
    await expect(login(page)).toHaveCount(0);
    await leave(page);
    await expect(login(page)).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(login(page)).toBeVisible();
  });
});

test('a personal coupon is in the cart after the login that it asks for', async ({ page, demo }) => {
  const coupon = demo.state.coupons.find(({ coupon }) => coupon)!.coupon!;
  coupon.localBarcode = 'GIFT-12345678';
  await toCart(page);
  await type(page.getByPlaceholder(/coupon/i), 'GIFT-12345678');
  await page.keyboard.press('Enter');
  // Who backs out is asked once.
  await login(page).getByRole('button', { name: 'Back', exact: true }).click();
  await expect(login(page)).toHaveCount(0);
  await page.waitForTimeout(1000);
  await expect(login(page)).toHaveCount(0);
  await page.getByPlaceholder(/coupon/i).press('Enter');
  await logIn(page, 'dana');
  const held = () => [...demo.state.carts.values()].flatMap(({ lines }) => [...lines.values()]);
  await expect.poll(() => held().some(({ retailerProductId }) => retailerProductId === coupon.id)).toBe(true);
});
