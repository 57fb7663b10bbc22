import { Page } from '@playwright/test';
import { expect, test } from './shop.ts';

const dialog = (page: Page) => page.getByRole('dialog');
const query = (page: Page) => new URL(page.url()).search;

test('a dialog named by the first address closes into the shop, not out of it', async ({ page }) => {
  await page.goto('/?product=12');
  await expect(dialog(page)).toBeVisible();
  await page.getByLabel('Close').click();
  await expect(dialog(page)).toHaveCount(0);
  expect(query(page)).toBe('');
  await page.goBack();
  await expect(dialog(page)).toBeVisible();
});
