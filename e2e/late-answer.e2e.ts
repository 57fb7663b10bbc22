import type { Page } from '@playwright/test';
import { clubWithCard } from '../demo/data/clubs.ts';
import { expect, clickLink, holdRequests, nextButton, shopWithRice, test, openPaymentStep } from './shop.ts';

/** Requests whose response arrives only after the shopper has opened another screen. Guests have no `uid`. */
const cases: { name: string; uid?: number; path: string; request: RegExp; ask: (page: Page) => Promise<void> }[] = [
  {
    name: 'an unknown order',
    uid: 501,
    path: '/cart/checkout/finish/999',
    request: /\/orders\/999\?/,
    ask: page => page.locator('checkout-finish').waitFor(),
  },
  {
    name: 'a login',
    path: '/?loginOrRegister=1&loginDialogRetState=app.cart',
    request: /\/sessions\b/,
    async ask(page) {
      const login = page.getByRole('dialog', { name: 'Log in or sign up' });
      await login.getByLabel('Email').fill('dana@greenbasket.example');
      await login.locator('[name=password]').fill('basket123');
      await login.getByRole('button', { name: 'Log in', exact: true }).click();
      await page.keyboard.press('Escape');
      await expect(login).toHaveCount(0);
    },
  },
  {
    name: 'the shopping lists',
    uid: 501,
    path: '/orders-history',
    request: /\/shopLists\?/,
    async ask(page) {
      await page.getByRole('link', { name: 'Order details' }).last().click();
      await page.getByRole('button', { name: 'Add to shopping list' }).click();
    },
  },
  {
    name: 'the history of points',
    uid: 504,
    path: '/premium-loyalty-club?loyaltyClubDriverId=3',
    request: /\/_lastTransactions\?/,
    ask: page => page.getByRole('button', { name: 'Accumulation and redemption history' }).click(),
  },
];

for (const { name, uid, path, request, ask } of cases) {
  test(`a late response doesn’t interrupt a shopper on another screen (request: ${name})`, async ({ page, demo }) => {
    if (uid) await shopWithRice(page, demo, uid);
    const answer = await holdRequests(page, request);
    await page.goto(path);
    await ask(page);
    await clickLink(page, '/specials');
    await expect(page).toHaveURL('/specials');
    await answer();
    // After a login, the app waits up to three seconds for the cart before it opens a screen.
    if (!uid) await page.waitForTimeout(4000);
    await expect(page).toHaveURL('/specials');
    await expect(page.getByRole('dialog')).toHaveCount(0);
  });
}

test('a shopper who leaves the checkout isn’t taken back when the delivery slots load', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  const place = page.getByRole('button', { name: 'Place order' });
  await place.waitFor();
  const today = Math.floor(Date.now() / 86_400_000) % 1e4;
  for (let slot = today * 10; slot < (today + 5) * 10; slot++) demo.state.takenSlots.add(101 * 1e6 + slot);
  await place.click();
  const back = page.getByRole('button', { name: 'Return to schedule' });
  await back.waitFor();
  const answer = await holdRequests(page, /\/areas\?/);
  const asked = page.waitForRequest(/\/areas\?/);
  await back.click();
  await asked;
  await clickLink(page, '/specials');
  await expect(page).toHaveURL('/specials');
  await answer();
  await expect(page).toHaveURL('/specials');
});

test.describe('in a shop that requires verified phone numbers', () => {
  test.use({ settings: { isUserVerificationActive: true } });

  test.beforeEach(async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.addInitScript(() => {
      const look = () => document.querySelector('qv-home') && (document.documentElement.dataset['sawHome'] = 'true');
      new MutationObserver(look).observe(document, { childList: true, subtree: true });
    });
    demo.delay('/users/501', 2500);
  });

  test('the home screen doesn’t flash up when the checkout reloads', async ({ page }) => {
    await page.goto('/cart/checkout/delivery/address');
    await expect(nextButton(page)).toBeVisible();
    await expect(page.locator('html')).not.toHaveAttribute('data-saw-home');
  });

  test('a shopper who opens another screen while the checkout reloads stays on that screen', async ({ page }) => {
    await page.goto('/cart/checkout/delivery/address');
    await page.getByRole('link', { name: 'All products' }).click();
    await expect(page).toHaveURL('/categories');
    await page.waitForTimeout(4000);
    await expect(page).toHaveURL('/categories');
  });
});

test('a link to the order history opens the orders after the guest has logged in', async ({ page, demo }) => {
  demo.delay('/configuration', 3000);
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.goto('/orders-history');
  await page.getByRole('banner').getByRole('button', { name: 'Log in' }).click();
  const login = page.getByRole('dialog');
  await login.getByLabel('Email').fill('dana@greenbasket.example');
  await login.getByLabel('Password', { exact: true }).fill('basket123');
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(/orders/);
});

test('a recipe stays open when another recipe, tapped earlier, fails to load', async ({ page, demo }) => {
  demo.fail('/recipes/301', 503);
  const answers = [];
  await page.goto('/');
  for (const id of [301, 304]) {
    const asked = page.waitForRequest(new RegExp(`/recipes/${id}`));
    answers.push(await holdRequests(page, new RegExp(`/recipes/${id}`)));
    await clickLink(page, `/?recipe=${id}`);
    await asked;
  }
  for (const answer of answers) await answer();
  await expect(page.getByRole('dialog')).toBeVisible();
});

test.describe('in a shop with a loyalty club', () => {
  test.use({ retailer: clubWithCard() });

  test('a new club member sees a welcome message even before the club’s specials load', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/user-edit/extended-loyalty');
    await page.getByLabel('ID', { exact: true }).fill('012345674');
    await page.getByRole('checkbox', { name: 'loyalty terms' }).check();
    await holdRequests(page, /\/specials\?/);
    await page.getByRole('button', { name: 'Join club' }).click();
    await expect(page.getByText('you have successfully signed up')).toBeInViewport();
  });
});

test('changing to a pickup point replaces the delivery fee with the fee of the pickup point', async ({
  page,
  demo,
}) => {
  await page.goto('/');
  const release = await holdRequests(page, /\/carts\b/);
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByRole('button', { name: 'Change Area' }).click();
  const dialog = page.locator('qv-dialog-container');
  await dialog.getByText('Or choose branch for pickup').click();
  await dialog.getByRole('listitem').filter({ hasText: 'lockers' }).getByRole('button').click();
  await page.waitForTimeout(500);
  await release();
  await expect(dialog).toHaveCount(0);
  const lines = [...demo.state.carts.values()].flatMap(cart => [...cart.lines.values()]);
  expect(lines.filter(({ type }) => type === 2)).toMatchObject([{ areaId: 106 }]);
});
