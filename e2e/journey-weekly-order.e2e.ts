import { cartContents, expect, nextButton, tapCheckout, test, type } from './shop.ts';

test.use({ area: null });

test('an order can contain products from past purchases, a shopping list and a recipe', async ({ page, demo }) => {
  const dana = demo.state.shoppers.find(({ id }) => id === 501)!;
  dana.creditCards = [{ id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 }];
  const before = demo.state.orders.length;
  const dialog = page.getByRole('dialog');
  const toCart = page.getByRole('button', { name: 'Add to cart' });
  const myLists = page.getByRole('link', { name: 'My lists', exact: true }).last();
  const main = page.getByRole('main');

  await page.goto('/');
  await page.getByRole('button', { name: 'Menu' }).first().click();
  await page.getByRole('button', { name: 'Log in', exact: true }).click();
  await dialog.getByLabel('Email').fill('dana@greenbasket.example');
  await dialog.locator('[type=password]').fill('basket123');
  await dialog.getByRole('button', { name: 'Log in', exact: true }).click();
  await expect(dialog).toBeHidden();

  await myLists.click();
  await main.getByRole('link', { name: 'Products I usually purchase' }).click();
  await page.getByRole('checkbox', { name: 'All', exact: true }).check();
  await toCart.click();
  // The chicken can't be added before its cut is chosen, so the app scrolls to it.
  await expect(page.getByRole('alertdialog')).toContainText('Chicken breast fillet');
  await page.getByRole('alertdialog').getByRole('button').click();
  const chicken = page.locator('list-item', { hasText: 'Chicken breast fillet' });
  await expect(chicken).toBeInViewport();
  await chicken.getByRole('combobox').selectOption({ index: 1 });
  await toCart.click();
  await expect(page).toHaveURL(/\/cart/);
  await expect.poll(() => cartContents(demo)).toContain('Bananas 4 Unit');

  await myLists.click();
  await main.getByRole('link', { name: 'My Shopping Lists' }).click();
  await page.getByRole('link', { name: 'Every week' }).click();
  await toCart.click();
  await expect.poll(() => cartContents(demo)).toContain('Bananas 5 Unit');

  await page.getByRole('link', { name: 'Home', exact: true }).last().click();
  const recipe = page.locator('a[href*="recipes/301"]').first();
  const ingredients = dialog.getByRole('tab', { name: 'Add to cart' });
  await expect(async () => {
    if (await ingredients.isVisible()) return;
    await page.locator('#main').evaluate(screen => screen.scrollBy(0, 600));
    await recipe.click({ timeout: 300 });
  }).toPass({ intervals: [100] });
  await ingredients.click();
  await dialog.locator('section', { hasText: 'sweet paprika' }).getByRole('button', { name: 'Add' }).click();
  await expect.poll(() => cartContents(demo)).toContain('Sweet paprika 1 units');
  await dialog.getByRole('button', { name: 'Back' }).click();
  await expect(recipe).toBeInViewport();

  await page
    .getByRole('link', { name: /coupons/i })
    .first()
    .click();
  await page.locator('.card:has(single-coupon-content)', { hasText: 'Coffee break' }).click();
  await dialog.getByRole('button', { name: 'Clip', exact: true }).click();
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect.poll(() => cartContents(demo)).toContain('Coffee break 1 units');

  await page.getByRole('link', { name: /^Cart/ }).first().click();
  const delivery = page.getByText('Home delivery');
  await tapCheckout(page, delivery);
  await delivery.click();
  // The address is filled in, and a slot is selected.
  await nextButton(page).click();
  await expect(page.getByRole('heading', { name: 'Choose Delivery Time' })).toBeVisible();
  await nextButton(page).click();
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await nextButton(page).click();
  await page.getByRole('button', { name: 'Place order' }).click();
  await expect(page.getByText('Dana, thank you for shopping at')).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
  const order = demo.state.orders.at(-1)!;
  expect(order.paymentData).toMatchObject({ mainPayment: { lastFourDigits: '4242' } });
  expect(order.lines!.map(({ name }) => name)).toEqual(expect.arrayContaining(['Bananas', 'Sweet paprika']));
});
