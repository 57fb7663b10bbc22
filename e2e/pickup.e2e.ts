import type { Page } from '@playwright/test';
import { expect, nextButton, openCheckout, placeOrderButton, shopWithRice, test } from './shop.ts';

const total = (page: Page) => page.locator('checkout-process footer .price');

test.beforeEach(({ page, demo }) => shopWithRice(page, demo));

test('changing from delivery to pickup removes the delivery fee from the total', async ({ page, demo }) => {
  const [{ id, lines }] = demo.state.carts.values();
  lines.set('9001', { retailerProductId: 9001, type: 2, quantity: 1 });
  await openCheckout(page);
  demo.delay('/users/501', 500);
  // The request that removes the fee is still in progress when the shopper changes back to delivery.
  demo.delay(`/carts/${id}`, 1500);
  const change = page.getByRole('button', { name: 'Change to pickup' });
  await change.click();
  await expect(change).toHaveAttribute('aria-busy', 'true');
  await expect(total(page)).toHaveText('₪149.00');
  await page.getByRole('button', { name: 'Back' }).click();
  await page.getByRole('button', { name: 'Change to delivery' }).click();
  await expect(total(page)).toHaveText('₪168.90');
});

test('the total has no delivery fee while the shopper chooses a pickup address', async ({ page, demo }) => {
  const [{ lines }] = demo.state.carts.values();
  lines.set('9001', { retailerProductId: 9001, type: 2, quantity: 1 });
  await page.goto('/cart/checkout/pickup/address');
  await expect(total(page)).toHaveText('₪149.00');
  await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
  await expect(total(page)).toHaveText('₪149.00');
});

test.describe('for a pickup, if the shop’s prices don’t include tax', () => {
  const retailer = { isRegularPriceWithTax: false, includeTaxInPrice: false };
  test.use({ area: 105, retailer, settings: { includeDeliveryFeeInCart: true } });

  test('the cart shows the same total as the checkout', async ({ page }) => {
    await page.goto('/cart');
    await expect(page.getByRole('button', { name: /^Checkout/ })).toContainText('₪175.82');
    await openCheckout(page);
    await page.getByRole('link', { name: 'Next' }).click();
    await expect(total(page)).toHaveText('₪175.82');
  });
});

test.describe('for a pickup', () => {
  test.use({ area: 105 });

  test('the order has the pickup address that the shopper chose', async ({ page, demo }) => {
    await openCheckout(page);
    await page.getByRole('link', { name: 'Next' }).click();
    await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
    await nextButton(page).click();
    await expect(page).toHaveURL(/pickup\/times$/);
    await expect(page.getByRole('main')).toContainText('Savidor station lockers');
    await nextButton(page).click();
    await expect(page).toHaveURL(/pickup\/payment$/);
    await expect(total(page)).toHaveText('₪149.00');
    await page.getByText('Call me').click();
    await nextButton(page).click();
    await placeOrderButton(page).click();
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    await page.goto(`/orders-history/${demo.state.orders.at(-1)!.id}`);
    await expect(page.getByRole('main')).toContainText('Savidor station lockers');
  });

  test('“Retry” loads the pickup addresses after a failure', async ({ page }) => {
    await page.route(/\/areas\?/, route => route.abort());
    await page.goto('/cart/checkout/pickup/address');
    const retry = page.locator('checkout-address').getByRole('button', { name: 'Retry' });
    await retry.waitFor();
    await page.unrouteAll();
    await retry.click();
    await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
    await nextButton(page).click();
    await expect(page).toHaveURL(/pickup\/times$/);
  });
});
