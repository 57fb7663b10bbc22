import type { Page } from '@playwright/test';
import { expect, shopWithRice, test } from './shop.ts';

const bar = (page: Page) => page.locator('#footer');
const field = (page: Page) => page.getByRole('search').locator('input');

test.describe('if the search field suggests texts instead of products', () => {
  test.use({ retailer: { searchAutocompleteIsActive: false } });

  test('a shopper can choose a suggestion that searches only the specials', async ({ page }) => {
    await page.goto('/categories');
    await bar(page).getByText('Specials').tap();
    await expect(page).toHaveURL(/\/specials$/);
    await field(page).tap();
    await field(page).fill('milk');
    const options = page.getByRole('listbox').getByRole('option');
    await expect(options.filter({ hasText: 'Fresh milk 3%' })).toBeVisible();
    await options.filter({ hasText: 'in specials' }).tap();
    await expect(page).toHaveURL(/\/search\/milk\?filter=specials$/);
    await expect(field(page)).toHaveValue('milk');

    await field(page).fill('bread');
    await field(page).press('Enter');
    await expect(page).toHaveURL(/\/search\/bread$/);
    await page.goBack();
    await expect(field(page)).toHaveValue('milk');

    // An empty search returns to the screen from which the shopper started to search.
    await field(page).fill('');
    await field(page).press('Enter');
    await expect(page).toHaveURL(/\/specials$/);
    await expect(field(page)).toHaveValue('');
  });
});

test('a tap on “Back” closes the search suggestions', async ({ page }) => {
  await page.goto('/');
  await field(page).tap();
  const suggestions = page.locator('qv-search-autocomplete').getByRole('button', { name: /^Add [A-Z]/ });
  await expect(suggestions.first()).toBeVisible();
  await page.getByRole('button', { name: 'Back' }).tap();
  await expect(suggestions).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Side menu' })).toBeVisible();
  await expect(page).toHaveURL(/\/$/);
});

test('the bottom bar marks the link to the current screen', async ({ page }) => {
  await page.goto('/');
  const current = bar(page).locator('[aria-current=page]');
  await expect(current).toHaveText('Home');
  const back = page.getByRole('button', { name: 'Back' });
  await expect(back).toHaveCount(0);
  await bar(page).getByText('Specials').tap();
  await expect(current).toHaveText('Specials');
  // The bar marks the tapped screen at once, but the URL changes only when that screen is loaded.
  await expect(page).toHaveURL(/\/specials$/);
  await bar(page).getByText('All products').tap();
  await expect(current).toHaveText('All products');
  await expect(page).toHaveURL(/\/categories$/);
  await back.tap();
  await expect(current).toHaveText('Specials');
  await page.goto('/search/milk');
  await expect(current).toHaveCount(0);
});

test('a shopper can open screens, log in and change the language in the side menu', async ({ page }) => {
  await page.goto('/?lang=en');
  const menu = page.getByRole('dialog', { name: 'Menu' });
  const open = page.getByRole('button', { name: 'Side menu' });
  await open.tap();
  await expect(menu).toBeVisible();
  await expect(menu.getByText('Log out')).toHaveCount(0);
  await page.keyboard.press('Escape');
  await expect(menu).toBeHidden();
  // Without this pause, the next tap would count as the second one of a double tap, and be ignored.
  await page.waitForTimeout(500);
  await open.tap();
  await menu.getByText('Contact us').tap();
  await expect(menu).toBeHidden();
  await expect(page).toHaveURL(/contact-us/);

  await open.tap();
  await menu.getByRole('button', { name: 'Log in' }).tap();
  await expect(page).toHaveURL(/loginOrRegister=1/);
  await page.goBack();

  await open.tap();
  await menu.getByText('Change language').tap();
  await page.getByLabel('עברית').tap();
  await expect(page.locator('html')).toHaveAttribute('dir', 'rtl');
  await expect(bar(page)).toContainText('מבצעים');
  expect(page.url()).not.toContain('lang=');
});

test('the side menu opens even if the shopper’s account can’t be loaded', async ({ page, demo }) => {
  await shopWithRice(page, demo, 502);
  await page.goto('/');
  await page.getByRole('button', { name: 'Start shopping' }).click();
  demo.fail('/users/502', 503);
  const lost = page.waitForResponse(/\/users\/502\?/);
  await page.getByRole('button', { name: 'Side menu' }).click();
  await lost;
  await page.waitForTimeout(500);
  await expect(page.getByRole('dialog', { name: 'Menu' })).toContainText('Noam');
});

for (const [name, siteMainColor, background] of [
  ['yellow', 'FFE04A', 'rgb(255, 224, 74)'],
  ['orange', 'F58220', 'rgb(245, 130, 32)'],
]) {
  test.describe(`in a shop whose colour is ${name}`, () => {
    test.use({ mobileData: { siteMainColor } });

    test(`the header is ${name}, too, with dark icons`, async ({ page }) => {
      await page.goto('/');
      const header = page.locator('app-header');
      await expect(header).toHaveCSS('background-color', background);
      await expect(header).toHaveCSS('color', 'rgb(29, 35, 32)');
    });
  });
}

test.describe('in a shop whose colour is nearly white', () => {
  test.use({ mobileData: { siteMainColor: 'F7F7F7' } });

  test('the selected item of the footer still stands out from the others', async ({ page }) => {
    await page.goto('/');
    // 6% darker than the white footer.
    const selected = page.locator('app-footer').getByRole('link', { name: 'Home' }).locator('.icon');
    await expect(selected).toHaveCSS('background-color', /^color\(srgb 0\.94/);
  });
});

const shortcut = (shortcutTo: string, name: string) => ({
  shortcutTo,
  isEnabled: true,
  displayName: { en: name },
  iconSvg: { selected: { en: `/favicon.svg?${name}-selected` }, unselected: { en: `/favicon.svg?${name}` } },
});

test.describe('the header and the bottom bar', () => {
  const mobileNavbarSettings = JSON.stringify({
    lastUpdated: 1,
    isEnable: { appHeader: true, appNavigationHeader: true },
    total: 4,
    appNavigationHeader: ['home', 'gone', 'scanner-cart', 'off', 'coupons', 'specials'].map(shortcutTo => ({
      shortcutTo,
    })),
    shortcuts: {
      home: shortcut('home', 'Start'),
      'scanner-cart': { ...shortcut('scanner-cart', 'Scan'), additionalField: shortcut('cart', 'Basket') },
      off: { ...shortcut('off', 'Off'), isEnabled: 'true' },
      coupons: shortcut('coupons', 'Savings'),
      specials: shortcut('specials', 'Beyond the total'),
      menu: shortcut('menu', 'More'),
      'cart-home': shortcut('cart-home', 'My basket'),
    },
  });
  test.use({ retailer: { mobileNavbarSettings }, settings: { searchText: { 5: 'Chercher chez {Store name}' } } });

  test('contain the links, texts and icons that the retailer has chosen', async ({ page, inApp }) => {
    test.skip(inApp, 'In the phone app, the scanner takes the place of the cart');
    await page.goto('/');
    await expect(bar(page).getByRole('link')).toHaveText(['Start', 'Basket', 'Savings']);
    await expect(bar(page).locator('img').first()).toHaveAttribute('src', /Start-selected/);
    await bar(page).getByText('Basket').tap();
    await expect(page).toHaveURL(/\/cart$/);
    await expect(bar(page).locator('[aria-current=page]')).toHaveText('Basket');
    await page.getByRole('button', { name: 'More' }).tap();
    await expect(page.getByRole('dialog', { name: 'Menu' })).toBeVisible();
  });

  test('use another language’s texts, icons and placeholders if there are none in the shopper’s', async ({ page }) => {
    await page.addInitScript(() => (localStorage['zentaroLanguageId'] = '5'));
    await page.goto('/');
    await expect(bar(page).getByText('Start')).toBeVisible();
    await expect(bar(page).locator('img').first()).toHaveAttribute('src', /Start-selected/);
    await expect(page.getByRole('button', { name: 'More' }).locator('img')).toHaveAttribute('src', /More/);
    await expect(page.getByRole('search').locator('input')).toHaveAttribute('placeholder', /^Chercher chez Green/);
  });
});

test.describe('the bottom bar with four entries', () => {
  test.use({ mobileData: { hasFourItemFooter: true } });

  test('has a link to the specials if there are any', async ({ page }) => {
    await page.goto('/');
    await expect(bar(page).locator('a, button')).toHaveText(['Home', 'Shop', 'Scanner', 'Specials']);
  });
});
