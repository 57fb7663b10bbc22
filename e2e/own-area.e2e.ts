import type { Page } from '@playwright/test';
import { logIn } from './login-form.ts';
import { cartContents, expect, clickLink, shopWithRice, test } from './shop.ts';

async function openAreaDialog(page: Page) {
  await page.goto('/');
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByRole('button', { name: 'Change Area' }).click();
  return page.locator('qv-dialog-container');
}

test('a guest’s chosen area is stored in their account once they log in and add a product', async ({ page, demo }) => {
  const shopper = demo.state.shoppers.find(({ id }) => id === 501)!;
  shopper.areaId = 201;
  const question = await openAreaDialog(page);
  await question.getByText('Or choose branch for pickup').click();
  await question.getByRole('listitem').filter({ hasText: 'lockers' }).getByRole('button').click();
  await expect(question).toHaveCount(0);
  await clickLink(page, '/?loginOrRegister=1');
  await logIn(page, 'dana');
  await clickLink(page, '/categories/100/products');
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await expect.poll(() => shopper.areaId).toBe(106);
});

test('closing the area dialog without choosing an area keeps the products in the cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const question = await openAreaDialog(page);
  const [line] = [...demo.state.carts.values()][0].lines.values();
  demo.state.notSoldAt.set(1, new Set([line.retailerProductId!]));
  await question.getByRole('button', { name: 'Close' }).click();
  await expect(question).toHaveCount(0);
  // This request also sends changes that aren't saved yet. If the app had removed the product, it would be missing
  // below.
  const answer = page.waitForResponse(/\/carts\//);
  await page.getByRole('link', { name: /cart/i }).first().click();
  await answer;
  expect(cartContents(demo)).toEqual(['Basmati rice 10 units']);
});
