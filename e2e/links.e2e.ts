import { expect, test } from './shop.ts';

test('a plain link within the shop opens its screen without loading the page anew', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('#placeholder')).toHaveCount(0);
  await page.evaluate(() => {
    document.title = 'still here';
    document.getElementById('main')!.insertAdjacentHTML('afterbegin', '<a href="/terms-and-conditions?x=1">Terms</a>');
    Object.assign(window, { same: true });
  });
  await page.getByText('Terms', { exact: true }).click();
  await expect(page).toHaveURL(/terms-and-conditions/);
  expect(await page.evaluate(() => 'same' in window)).toBe(true);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
});
