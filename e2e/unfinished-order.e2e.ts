import type { Page } from '@playwright/test';
import { expect, follow, next, shopWithRice, takeSlot, test } from './shop.ts';

/** The shopper looks at something else, and comes back to the order. */
async function lookAround(page: Page): Promise<void> {
  await follow(page, '/specials');
  await expect(page).toHaveURL(/\/specials$/);
  await follow(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
}

test.beforeEach(({ page, demo }) => shopWithRice(page, demo));

test('an order to another town keeps its area and its step, until the stored address changes', async ({
  page,
  demo,
}) => {
  await page.goto('/cart/checkout/delivery/address');
  await page.getByRole('combobox', { name: 'City' }).fill('Ramat Gan');
  await page.getByRole('option', { name: 'Ramat Gan' }).tap();
  await page.getByRole('combobox', { name: 'Street' }).fill('bialik');
  await page.getByRole('option', { name: 'Bialik St' }).tap();
  await next(page).click();
  await expect(page).toHaveURL(/times$/);
  await lookAround(page);
  await expect(page).toHaveURL(/times$/);
  await takeSlot(page, demo);
  // Rice for 149, and what Ramat Gan costs.
  await expect(page.locator('checkout-process footer .price')).toHaveText('₪173.90');

  Object.assign(demo.state.shoppers.find(({ id }) => id === 501)!.addresses![0], { houseNumber: '99' });
  await lookAround(page);
  await expect(page).toHaveURL(/address$/);
});
