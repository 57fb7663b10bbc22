import type { Page } from '@playwright/test';
import { continueInOtherBranch } from './area-dialog.ts';
import { FULL, cartContents, expect, test } from './shop.ts';

const BLOCKED = `for (const name of ['localStorage', 'sessionStorage'])
  Object.defineProperty(window, name, { configurable: true, get() { throw new DOMException('no', 'SecurityError'); } });`;

test.describe('if the browser’s storage is faulty', () => {
  test.use({ area: null });

  for (const [name, script] of Object.entries({
    'blocked storage': BLOCKED,
    'full storage': FULL,
    'unreadable stored login': `localStorage.setItem('userLoginData', '{"uid"');`,
    'stored login without a token': `localStorage.setItem('userLoginData', '{"uid":501}');`,
  })) {
    test(`the shop still opens (${name})`, async ({ page }) => {
      await page.addInitScript(script);
      await page.goto('/categories/100/products');
      await expect(page.locator('qv-product-tile').first()).toBeVisible();
    });
  }

  test.describe('and the shop asks new visitors for their area', () => {
    test.use({ settings: { chooseAreaOnEnterSite: true } });

    for (const [name, script] of Object.entries({ blocked: BLOCKED, full: FULL })) {
      test(`visitors are asked only once (${name} storage)`, async ({ page }) => {
        await page.addInitScript(script);
        await page.goto('/categories/100/products');
        await page.getByRole('dialog').getByRole('combobox').fill('Haifa');
        await page.getByRole('option', { name: 'Haifa' }).click();
        await continueInOtherBranch(page);
        await expect(page.locator('qv-product-tile').first()).toBeVisible();
        await expect(page.getByRole('dialog')).toHaveCount(0);
      });
    }
  });
});

test.describe('if the browser’s storage is full for a while', () => {
  const read = (page: Page) => page.evaluate(() => localStorage.getItem('text'));

  test.beforeEach(async ({ page }) => {
    // The storage refuses the text until `isFree` is stored, ten minutes later.
    await page.addInitScript(() => {
      const { setItem } = Storage.prototype;
      Storage.prototype.setItem = function (key, value) {
        if (key === 'text' && !localStorage['isFree']) throw new DOMException('full', 'QuotaExceededError');
        setItem.call(this, key, value);
      };
      const { now } = Date;
      Date.now = () => now() + (localStorage['isFree'] ? 600_000 : 0);
    });
    await page.goto('/');
    await page.evaluate(() => localStorage.setItem('text', 'old'));
  });

  test('a reload keeps a value that another tab has stored meanwhile', async ({ page }) => {
    await page.reload();
    expect(await read(page)).toBe('old');
    await page.evaluate(() => addEventListener('pagehide', () => Object.assign(localStorage, { text: 'new' })));
    await page.reload();
    expect(await read(page)).toBe('new');
  });

  test('a value from before a link opened the mail app doesn’t come back later', async ({ page }) => {
    await page.evaluate(() => {
      dispatchEvent(new Event('beforeunload'));
      history.pushState({ position: 1 }, '', '/specials');
      localStorage.removeItem('text');
      localStorage['isFree'] = true;
    });
    await page.reload();
    await page.evaluate(() => history.back());
    await expect(page).toHaveURL('/');
    await page.reload();
    expect(await read(page)).toBeNull();
  });
});

test('a product is saved in the cart even if a Wi-Fi login page answers the first request', async ({ page, demo }) => {
  await page.goto('/categories/100/products');
  const tile = page.locator('qv-product-tile').first();
  await expect(tile).toBeVisible();
  demo.fail('/carts', 203, '<!doctype html><title>Free Wi-Fi</title>');
  const refused = page.waitForResponse(answer => answer.status() === 203);
  await tile.locator('.actions button').click();
  await refused;
  demo.fail('/carts', 200);
  await expect.poll(() => cartContents(demo)).toHaveLength(1);
  await page.goto('/cart');
  await expect(page.locator('cart-line')).toHaveCount(1);
});

for (const query of ['sort=5', 'sort=["a",null]', 'filters=[1]', 'filters=[[[[1]]]]', 'filters=a&filters=b']) {
  test(`a product list opens even if its URL has invalid parameters (${query})`, async ({ page }) => {
    await page.goto(`/categories/100/products?${query}`);
    await expect(page.getByRole('heading', { name: 'Fruit & Vegetables' })).toBeVisible();
    await expect(page.locator('qv-product-tile').first()).toBeVisible();
  });
}
