import { expect, logIn, blockScript, test } from './shop.ts';

test.use({ settings: { discountClubActive: true } });

for (const [path, request, heading] of [
  ['/categories/100/products', '/tree', 'Fruit & Vegetables'],
  ['/?recipe=301', '/recipes/301', 'Shakshuka for four'],
]) {
  test(`after an outage, “Retry” in an alert loads the screen (${path})`, async ({ page, demo }) => {
    demo.fail(request, 500);
    await page.goto(path);
    const retry = page.getByRole('alertdialog').getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    // Waits until all requests for the same data have failed. "Retry" would wait for one that is still in progress, and
    // fail with it.
    await page.waitForLoadState('networkidle');
    demo.fail(request, 200);
    await retry.click();
    await expect(page.getByRole('heading', { name: heading }).first()).toBeVisible();
    await expect(page).toHaveURL(path);
  });
}

test('after an outage, “Retry” in a special’s dialog loads the special’s products', async ({ page, demo }) => {
  const { id } = demo.state.specials[0].special;
  demo.fail(`/specials/${id}`, 500);
  await page.goto(`/?special=${id}`);
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('button', { name: 'Retry' })).toBeVisible();
  demo.fail(`/specials/${id}`, 200);
  await dialog.getByRole('button', { name: 'Retry' }).click();
  await expect(dialog.locator('[id^=product_line_]').first()).toBeVisible();
  await expect(dialog.getByRole('button', { name: 'Retry' })).toHaveCount(0);
});

for (const [screen, path] of [
  ['/coupons', '/coupons'],
  ['/shop-lists', '/shopLists'],
  ['/account', '/users/501'],
  ['/loyalty-club', '/users/501'],
  ['/special-discount', '/users/501'],
]) {
  test(`a screen that fails to load has a “Retry” button instead of an alert (${screen})`, async ({ page, demo }) => {
    await logIn(page, demo);
    demo.fail(path, 500);
    await page.goto(screen);
    const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    await page.waitForTimeout(500);
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
    demo.fail(path, 200);
    await retry.click();
    await expect(retry).toHaveCount(0);
  });
}

test('a screen that failed to load is loaded again when the network is back', async ({ page, demo }) => {
  await logIn(page, demo);
  demo.fail('/coupons', 500);
  await page.goto('/coupons');
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  demo.fail('/coupons', 200);
  await page.context().setOffline(true);
  await page.context().setOffline(false);
  await expect(retry).toHaveCount(0);
});

test('no alert appears if requests in the background fail', async ({ page, demo }) => {
  for (const path of ['/limitations', '/has-mobile-carousel', '/native-promotion']) demo.fail(path, 500);
  await page.goto('/');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  await page.waitForTimeout(1000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('the cart opens without an alert even if its code fails to load at first', async ({ page, inApp }) => {
  await blockScript(page, inApp, /later\.js/);
  const lose = (file: RegExp) => page.route(file, route => route.abort(), { times: 1 });
  await lose(/\/cart-[^/]*\.js$/);
  await lose(/\/side-menu-[^/]*\.js$/);
  // These scripts work in the background, so no alert appears if they fail to load.
  await lose(/\/coupon-count-[^/]*\.js$/);
  await lose(/\/companions-[^/]*\.js$/);
  const companions = page.waitForResponse(/\/companions-[^/]*\.js$/);
  await page.goto('/cart');
  await expect(page).toHaveTitle(/cart/i);
  await expect(page).toHaveURL(/\/cart$/);
  // Leaves time to request the side menu's code again, because that happens before the menu is opened.
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: 'Side menu' }).click();
  await expect(page.getByText('Change language')).toBeVisible();
  await companions;
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});
