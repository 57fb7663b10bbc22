import { expect, test } from './shop.ts';

test('a shopper who chose Hebrew last time reads from right to left', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('zentaroLanguageId', '1'));
  await page.goto('/');
  await expect(page.locator('html[lang=he][dir=rtl] body.rtl')).toBeVisible();
});
