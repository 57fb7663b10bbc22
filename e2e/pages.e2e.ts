import { expect, test } from './shop.ts';

test('a shop is found in the list, with its ways of reaching it', async ({ page, demo }) => {
  demo.state.retailer.branches[1].isDisabled = true;
  await page.goto('/retailer/information');
  await expect(page).toHaveTitle(/Branches/);
  await expect(page.locator('.rows a')).toHaveCount(1);
  await page.getByRole('link', { name: 'Green Basket Tel Aviv' }).click();
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Green Basket Tel Aviv');
  await expect(page.locator('.rows a').nth(1)).toHaveAttribute('href', 'geo:0,0?q=32.0809%2C34.7739');
  await page.goBack();
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Stores Info');
});

test.describe('a text of the retailer’s', () => {
  const aboutUsText =
    '<p>Since <b>1998</b> <img src=data:, onerror="window.ran = 1"></p><script>window.ran = 1</script>';
  test.use({ settings: { aboutUsText } });

  test('keeps its form, and runs nothing', async ({ page }) => {
    await page.goto('/about');
    await expect(page.locator('.markup b')).toHaveText('1998');
    expect(await page.evaluate(() => 'ran' in window)).toBe(false);
  });
});

test('a shipment shows without the shop’s bars, which come back after it', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ boxes }) => boxes.length === 3)!;
  await page.goto(`/shipment-tracking?orderId=${order.id}`);
  await expect(page.getByText('Package number 3')).toBeVisible();
  await expect(page.locator('#header')).toBeHidden();
  await page.evaluate(() => history.pushState({}, '', '/about'));
  await page.evaluate(() => dispatchEvent(new PopStateEvent('popstate')));
  await expect(page.getByRole('heading', { name: 'About us' })).toBeVisible();
  await expect(page.locator('#header')).toBeVisible();
  await expect(page.locator('#footer')).toBeVisible();

  await page.goto('/shipment-tracking?orderId=7');
  await expect(page).toHaveURL(/\/$/);
});
