import { expect, test } from './shop.ts';

test.use({ retailer: { isDeliveryWithinDaysByTag: true } });

test('a warning appears if the shopper adds a product that isn’t delivered to their area', async ({ page }) => {
  await page.route('**/areas/delivery-time-types*', route =>
    route.fulfill({ json: { areas: [{ id: 101, deliveryTimeTypes: [3] }] } }),
  );
  await page.goto('/search/rice');
  const add = page.locator('qv-product-tile').first().locator('.actions button');
  await add.click();
  const warning = page.getByRole('dialog').filter({ hasText: 'Sorry...' });
  await expect(warning).toContainText('marked "Delivered within days"');
  await warning.getByRole('button', { name: 'remove' }).click();
  await expect(warning).toBeHidden();
  const cart = page.getByRole('banner').getByRole('link', { name: /^Cart/ });
  await expect(cart).toHaveAccessibleName('Cart');
  await add.click();
  await warning.getByRole('button', { name: 'change the delivery area' }).click();
  await expect(warning).toBeHidden();
  await expect(page.getByRole('dialog')).toContainText('Change area');
});
