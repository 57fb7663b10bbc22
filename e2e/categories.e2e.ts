import { expect, clickLink, test } from './shop.ts';

test('a tap opens a category, and “back” closes it', async ({ page }) => {
  await page.goto('/categories');
  await page.getByRole('button', { name: 'Fruit & Vegetables' }).click();
  await page.getByRole('button', { name: 'Vegetables', exact: true }).click();
  expect(new URL(page.url()).search).toBe('?level1=100&level2=120');
  await expect(page.locator('#cat_120')).toBeVisible();
  await page.goBack();
  await expect(page.locator('#cat_120')).toBeHidden();
  await page.goBack();
  await expect(page.locator('#sub_categories')).toHaveCount(0);
  await page.goForward();
  // This link of the bottom bar shows all categories, with none of them open.
  await page.getByRole('link', { name: 'All Products' }).click();
  await expect(page.locator('#sub_categories')).toHaveCount(0);
  await page.goBack();
  await page.getByRole('button', { name: 'Fruit', exact: true }).click();
  await page.getByRole('button', { name: 'Citrus' }).click();
  await expect(page.getByRole('heading', { name: 'Citrus' })).toBeVisible();
  await expect(page).toHaveTitle(/^Citrus/);
  expect(new URL(page.url()).search).toBe('');
  await expect(page.locator('product-list qv-product-tile').first()).toBeVisible();
});

test('a tapped category doesn’t move on the screen when the open category above it closes', async ({ page }) => {
  await page.setViewportSize({ width: 640, height: 360 });
  await page.goto('/categories?level1=100&level2=110');
  const aisle = page.getByRole('button', { name: 'Vegetables', exact: true });
  await aisle.scrollIntoViewIfNeeded();
  const { y } = (await aisle.boundingBox())!;
  await aisle.click();
  await expect(page.locator('#cat_110')).toBeHidden();
  await expect.poll(async () => Math.round((await aisle.boundingBox())!.y - y)).toBe(0);
});

test('if the categories fail to load, “Retry” loads them', async ({ page, demo }) => {
  demo.fail('/tree', 500);
  await page.goto('/categories');
  await expect(page.getByRole('alert')).toBeVisible();
  // If another request for the categories is still in progress, “Retry” shares it, and would fail with it.
  await page.waitForLoadState('networkidle');
  demo.fail('/tree', 200);
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('button', { name: 'Bakery' })).toBeVisible();
});

test('a link to an unknown category opens the home screen', async ({ page }) => {
  await page.goto('/categories/99999/products');
  await expect(page).toHaveURL('/');
});

test('a link to a department with only one category opens the products of that category', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/categories?level1=1100');
  await expect(page).toHaveURL(/\/categories\/1110\/products$/);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
});
