import { Page } from '@playwright/test';
import { expect, clickLink, test } from './shop.ts';

const dialog = (page: Page) => page.getByRole('dialog');
const query = (page: Page) => decodeURIComponent(new URL(page.url()).search);

/** Holds back the request for the specials. The returned function lets it fail, which opens an alert. */
async function holdFailure(page: Page): Promise<() => void> {
  let fail!: () => void;
  const failing = new Promise<void>(resolve => (fail = resolve));
  await page.route(/branches\/1\/specials\?/, async route => {
    await failing;
    await route.fulfill({ status: 400, json: { error: 'Not now' } });
  });
  return fail;
}

test('if a link opens the shop with a dialog, closing the dialog doesn’t leave the shop', async ({ page }) => {
  await page.goto('/specials?externalCart=1001,12');
  await expect(dialog(page)).toContainText('12');
  await page.getByRole('dialog').getByLabel('Close').click();
  await expect(dialog(page)).toHaveCount(0);
  await expect.poll(() => query(page)).toBe('');
  await page.goBack();
  await expect(dialog(page)).toContainText('12');
});

test('the browser’s “back” closes a dialog, and “forward” opens it again', async ({ page }) => {
  await page.goto('/specials');
  await clickLink(page, '/specials?externalCart=1001,12');
  await expect(dialog(page)).toContainText('12');
  await page.goBack();
  await expect(dialog(page)).toHaveCount(0);
  await page.goForward();
  await expect(dialog(page)).toContainText('12');
  await clickLink(page, '/specials?externalCart=1001,13');
  await expect.poll(() => query(page)).toBe('?externalCart=1001,13');
  await page.reload();
  await expect(dialog(page)).toContainText('13');
  await page.getByRole('dialog').getByLabel('Close').click();
  await expect(dialog(page)).toHaveCount(0);
  await expect.poll(() => query(page)).toBe('');
  await page.goForward();
  await expect.poll(() => query(page)).toBe('?externalCart=1001,12');
});

test('a dialog that was closed with a tap outside it can be opened again', async ({ page }) => {
  // On a phone, the dialog covers the whole screen.
  await page.setViewportSize({ width: 1280, height: 800 });
  await page.goto('/specials');
  for (let time = 0; time < 2; time++) {
    await clickLink(page, '/specials?externalCart=1001,12');
    await expect(dialog(page)).toBeVisible();
    await page.mouse.click(40, 400);
    await expect(dialog(page)).toHaveCount(0);
    await expect.poll(() => query(page)).toBe('');
  }
});

test('the second tap of a double tap doesn’t close the dialog that the first tap opened', async ({ page }) => {
  await page.goto('/specials?externalCart=1001,12');
  await expect(dialog(page)).toBeVisible();
  await page.locator('.dialog-backdrop').dispatchEvent('click', { detail: 2 });
  await expect(page.locator('.dialog-leaving')).toHaveCount(0);
});

test('while the shopper types in a dialog, a tap outside it only closes the phone’s keyboard', async ({ page }) => {
  await page.goto('/search/tomato');
  await page.getByRole('button', { name: 'Click here' }).click();
  const field = dialog(page).getByLabel('Quantity');
  await field.pressSequentially('2');
  await page.touchscreen.tap(200, 100);
  await expect(field).not.toBeFocused();
  await page.touchscreen.tap(100, 200);
  await expect(dialog(page)).toHaveCount(0);
});

test('a link with an invalid product id opens no dialog', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/specials?product=none');
  await expect(page).toHaveURL(/\/specials$/);
  await expect(dialog(page)).toHaveCount(0);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
});

test('opening another screen closes an open dialog', async ({ page }) => {
  await page.goto('/specials');
  await clickLink(page, '/specials?externalCart=1001,12');
  await expect(dialog(page)).toBeVisible();
  await clickLink(page, '/cart');
  await expect(dialog(page)).toHaveCount(0);
  expect(page.url()).toMatch(/\/cart$/);
});

test('while the login dialog is open, links on the screen behind it don’t lead to the login dialog', async ({
  page,
}) => {
  await page.goto('/?loginOrRegister=1');
  await page.getByRole('dialog').waitFor();
  await page.locator('qv-point-redemption a').waitFor();
  await expect(page.locator('a[href*=loginOrRegister]')).toHaveCount(0);
});

test('if an alert covers a dialog, the first “back” closes only the alert', async ({ page }) => {
  const fail = await holdFailure(page);
  await page.goto('/specials');
  await clickLink(page, '/specials?externalCart=1001,12');
  await expect(dialog(page)).toBeVisible();
  fail();
  await expect(page.getByRole('alertdialog')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  await expect(dialog(page)).toContainText('12');
  expect(query(page)).toBe('?externalCart=1001,12');
  await page.goBack();
  await expect(dialog(page)).toHaveCount(0);
});

test('“back” closes an alert without leaving the screen', async ({ page }) => {
  const fail = await holdFailure(page);
  await page.goto('/');
  await clickLink(page, '/specials');
  await expect(page).toHaveTitle(/^Specials/);
  fail();
  await expect(page.getByRole('alertdialog')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(page.url()).toMatch(/\/specials$/);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
  await page.goForward();
  await expect(page).toHaveURL(/\/specials$/);
});

test('the phone’s “back” button closes a dialog, even on the first screen after the start', async ({ page }) => {
  // Stores the latest `CloseWatcher`, because the phone's “back” asks that one to close.
  await page.addInitScript(() => {
    const Watcher = (window as unknown as { CloseWatcher: new () => EventTarget }).CloseWatcher;
    const latest = class extends Watcher {
      constructor() {
        super();
        Object.assign(window, { latest: this });
      }
    };
    Object.assign(window, { CloseWatcher: latest });
  });
  await page.goto('/?externalCart=1001,12');
  await expect(dialog(page)).toBeVisible();
  const back = () =>
    page.evaluate(() => (window as unknown as { latest: { requestClose(): void } }).latest.requestClose());
  await back();
  await expect(dialog(page)).toHaveCount(0);
  await expect.poll(() => query(page)).toBe('');

  await page.locator('#search input').click();
  const suggestions = page.locator('#qv_search_autocomplete');
  await expect(suggestions).toBeVisible();
  await back();
  await expect(suggestions).toBeHidden();
});

test('Escape closes a dialog in browsers without `CloseWatcher`, also if a password manager has added a popover', async ({
  page,
}) => {
  await page.addInitScript(() => Reflect.deleteProperty(window, 'CloseWatcher'));
  await page.goto('/specials?externalCart=999,1');
  await expect(dialog(page)).toBeVisible();
  await page.evaluate(() => document.body.append(Object.assign(document.createElement('div'), { popover: 'manual' })));
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toHaveCount(0);
});

test('the Tab key moves the focus only inside an open dialog', async ({ page }) => {
  await page.goto('/specials');
  await page.getByRole('heading', { level: 1 }).click();
  await clickLink(page, '/specials?externalCart=999,1');
  await expect(page.getByRole('dialog').getByLabel('Close')).toBeFocused();
  await expect(dialog(page)).toHaveAccessibleName('Cart');
  await page.keyboard.press('Shift+Tab');
  await expect(page.getByRole('button', { name: 'Finish & go to cart' })).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(page.getByRole('dialog').getByLabel('Close')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toHaveCount(0);
  await expect(page.getByText('here', { exact: true })).toBeFocused();
});
