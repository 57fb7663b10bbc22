import type { Locator, Page } from '@playwright/test';
import { cart, expect, logIn, test, type } from './shop.ts';

const SLOWLY = 400;
const GOUDA = 'Goat’s Gouda from the counter';

const tile = (page: Page, name: string) =>
  page.locator('qv-product-tile').filter({ has: page.getByText(name, { exact: true }) });
const box = (place: Locator) => place.locator('qv-line-quantity').getByRole('textbox');

test('an amount that is typed slowly stays as it is typed, and is what the cart gets', async ({ page, demo }) => {
  await page.goto('/search/gouda');
  const gouda = tile(page, GOUDA);
  await gouda.getByRole('button', { name: 'Add' }).click();
  const amount = box(gouda);
  await expect(amount).toHaveValue('100');
  await type(amount, '1200', SLOWLY);
  await amount.press('Enter');
  await expect(amount).toHaveValue('1.2');
  for (const text of ['0.5', '0,7']) {
    await type(amount, text, SLOWLY);
    await expect(amount).toHaveValue(text);
  }
  await amount.press('Enter');
  // Whoever has only taken out the old number hasn't said anything yet.
  await amount.click();
  for (let keys = 3; keys; keys--) await amount.press('Backspace', { delay: SLOWLY });
  await amount.press('Tab');
  await expect(amount).toHaveValue('700');
  await expect.poll(() => cart(demo)).toEqual([`${GOUDA} 0.7 units`]);
});

test('there is no half a bag, nor fifteen for one and a half', async ({ page, demo }) => {
  await page.goto('/search/rice');
  const rice = tile(page, 'Basmati rice');
  await rice.getByRole('button', { name: 'Add' }).click();
  await type(box(rice), '12', SLOWLY);
  await box(rice).press('Enter');
  await type(box(rice), '1.5', SLOWLY);
  await box(rice).press('Enter');
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Please enter a whole number');
  await told.getByRole('button').click();
  await expect(box(rice)).toHaveValue('12');
  await expect.poll(() => cart(demo)).toEqual(['Basmati rice 12 units']);
});

test('a saved list keeps a product whose amount is being typed anew', async ({ page, demo }) => {
  await logIn(page, demo);
  await page.goto('/shop-lists/1');
  const milk = page.locator('list-item', { hasText: 'Fresh milk 3%' });
  const { items } = demo.state.shopLists[0];
  const before = items.length;
  await box(milk).click();
  await page.keyboard.press('Backspace');
  await page.waitForTimeout(1000);
  await page.keyboard.type('4', { delay: SLOWLY });
  await expect.poll(() => items.map(({ quantity }) => quantity)).toContain(4);
  expect(items).toHaveLength(before);
});
