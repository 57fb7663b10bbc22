import { expect, test } from './shop.ts';

test('a visitor sees the retailer', async ({ page }) => {
  await page.goto('/');
  await expect(page).toHaveTitle(/Green Basket/);
});
