import { cartContents, expect, clickLink, test } from './shop.ts';

test('a shopper can add a recipe’s products to the cart', async ({ page, demo }) => {
  await page.goto('/recipes/301');
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText(/1 1\/2\W? tsp sweet paprika/);
  await dialog.getByRole('tab', { name: 'Add to cart' }).click();
  // Only the recipe's own texts have several lines.
  await expect(dialog.locator('[itemprop=brand]').first()).toHaveCSS('white-space', 'nowrap');
  await dialog.locator('section', { hasText: 'sweet paprika' }).getByRole('button', { name: 'Add' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Sweet paprika 1 units']);
  // A product opens in place of the recipe. When it closes, the recipe is back at the same position.
  const product = dialog.getByText('Sweet paprika', { exact: true });
  await product.click();
  await expect(page).toHaveURL(/catalogProduct=/);
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(product).toBeInViewport();
  await dialog.getByRole('button', { name: 'Back' }).click();
  await expect(dialog).toBeHidden();
  await expect(page).toHaveURL(/\/$/);
});

test('the URL parameter “showProductsOnly” opens only the products of a recipe', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/recipes/301?showProductsOnly=1');
  const dialog = page.getByRole('dialog');
  await expect(dialog.locator('section', { hasText: 'sweet paprika' })).toBeVisible();
  await expect(dialog.getByRole('tab')).toHaveCount(0);
});

test('a link that adds a recipe’s ingredients to the cart doesn’t add them again on reload', async ({ page, demo }) => {
  await page.goto('/categories/100/products');
  await page.getByRole('button', { name: /^Add/ }).first().click();
  await expect.poll(() => cartContents(demo)).toHaveLength(1);
  // Without the cart's id on the device, the link would create another cart.
  await page.waitForFunction(() => localStorage['serverCartId']);
  const before = cartContents(demo);
  await page.goto('/?addRecipeIngredients=304');
  await expect.poll(() => cartContents(demo).length).toBeGreaterThan(4);
  await expect(page).toHaveURL(/\/$/);
  expect(cartContents(demo)).toEqual(expect.arrayContaining(before));
  expect(demo.state.carts.size).toBe(1);
  const filled = cartContents(demo);
  await page.reload();
  await expect(page.getByRole('link', { name: /cart/i }).first()).toBeVisible();
  expect(cartContents(demo)).toEqual(filled);
});

test('a link adds a recipe’s ingredients to the cart even if the shopper leaves the screen', async ({ page, demo }) => {
  demo.delay('/recipes/304', 3000);
  const asked = page.waitForRequest(/\/recipes\/304/);
  await page.goto('/?addRecipeIngredients=304');
  await asked;
  await page.getByRole('link', { name: /cart/i }).first().click();
  await expect(page).toHaveURL(/\/cart$/);
  await expect.poll(() => cartContents(demo).length).toBeGreaterThan(4);
  await page.goBack();
  await expect(page).toHaveURL(/\/$/);
});

test('HTML in a recipe from another website appears as plain text', async ({ page, demo, inApp }) => {
  test.skip(inApp, 'The phone app neither prints nor saves');
  const [{ barcode, names }] = demo.state.products;
  const recipe = {
    name: '<img src=x onerror=alert(1)>Soup',
    sourceUrl: 'javascript:alert(1)',
    source: 'A site',
    groups: [
      { steps: [{ description: 'Boil' }], ingredients: [{ name: 'something', productsFilters: [{ barcode }] }] },
    ],
  };
  await page.goto(`/?recipe=${encodeURIComponent(JSON.stringify(recipe))}`);
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByText('onerror=alert(1)').first()).toBeVisible();
  await expect(dialog.getByRole('link', { name: 'A site' })).toHaveCount(0);
  const paper = page.waitForEvent('popup');
  await dialog.getByRole('button', { name: 'Print' }).click();
  await expect((await paper).getByRole('heading', { name: 'Soup' })).toContainText('<img');
  const saved = page.waitForEvent('download');
  await dialog.getByRole('button', { name: 'Save' }).click();
  expect((await saved).suggestedFilename()).toBe('recipe-download.png');
  await dialog.getByRole('tab', { name: 'Add to cart' }).click();
  await expect(dialog).toContainText(names[2].short);
});
