import { expect, test } from './shop.ts';

test('a link whose screen can’t be had offers another try, and then opens', async ({ page, demo }) => {
  demo.fail('/tree', 500);
  await page.goto('/categories/100/products');
  const retry = page.getByRole('alertdialog').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  demo.fail('/tree', 200);
  await retry.click();
  await expect(page.getByRole('heading', { name: 'Fruit & Vegetables' })).toBeVisible();
  await expect(page).toHaveURL(/\/categories\/100\/products$/);
});

test('a special by address offers another try in its dialog', async ({ page, demo }) => {
  const { id } = demo.state.specials[0].special;
  demo.fail(`/specials/${id}`, 500);
  await page.goto(`/?special=${id}`);
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('button', { name: 'Retry' })).toBeVisible();
  demo.fail(`/specials/${id}`, 200);
  await dialog.getByRole('button', { name: 'Retry' }).click();
  await expect(dialog.locator('.end')).toBeAttached();
  await expect(dialog.getByRole('button', { name: 'Retry' })).toHaveCount(0);
});

test('what nobody asked for fails in silence', async ({ page, demo }) => {
  for (const path of ['/limitations', '/has-mobile-carousel', '/native-promotion']) demo.fail(path, 500);
  await page.goto('/');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  await page.waitForTimeout(1000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
});
