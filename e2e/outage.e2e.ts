import { expect, logIn, loseCode, test } from './shop.ts';

test.use({ settings: { discountClubActive: true } });

for (const [path, request, heading] of [
  ['/categories/100/products', '/tree', 'Fruit & Vegetables'],
  ['/?recipe=301', '/recipes/301', 'Shakshuka for four'],
]) {
  test(`${path} offers another try when it can’t be had, and then opens`, async ({ page, demo }) => {
    demo.fail(request, 500);
    await page.goto(path);
    const retry = page.getByRole('alertdialog').getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    // Others have asked, too, and "Retry" would get their failure.
    await page.waitForLoadState('networkidle');
    demo.fail(request, 200);
    await retry.click();
    await expect(page.getByRole('heading', { name: heading }).first()).toBeVisible();
    await expect(page).toHaveURL(path);
  });
}

test('a special by address offers another try in its dialog', async ({ page, demo }) => {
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
  test(`${screen} says once that it couldn’t be had, in its place`, async ({ page, demo }) => {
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

test('what couldn’t be had comes by itself once the network is back', async ({ page, demo }) => {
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

test('what nobody asked for fails in silence', async ({ page, demo }) => {
  for (const path of ['/limitations', '/has-mobile-carousel', '/native-promotion']) demo.fail(path, 500);
  await page.goto('/');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  await page.waitForTimeout(1000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});

test('code that gets lost on the way is fetched again: a screen’s, and the menu’s before it opens', async ({
  page,
  inApp,
}) => {
  await loseCode(page, inApp, /later\.js/);
  const lose = (file: RegExp) => page.route(file, route => route.abort(), { times: 1 });
  await lose(/\/cart-[^/]*\.js$/);
  await lose(/\/side-menu-[^/]*\.js$/);
  // Nobody asked for these, nor hears that they were lost.
  await lose(/\/coupon-count-[^/]*\.js$/);
  await lose(/\/companions-[^/]*\.js$/);
  const companions = page.waitForResponse(/\/companions-[^/]*\.js$/);
  await page.goto('/cart');
  await expect(page).toHaveTitle(/cart/i);
  await expect(page).toHaveURL(/\/cart$/);
  // It is fetched while nobody needs it.
  await page.waitForTimeout(1000);
  await page.getByRole('button', { name: 'Side menu' }).click();
  await expect(page.getByText('Change language')).toBeVisible();
  await companions;
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});
