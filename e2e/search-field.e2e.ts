import { Page } from '@playwright/test';
import { expect, collectQueries, test } from './shop.ts';

const tiles = (page: Page) => page.locator('product-list qv-product-tile');

async function openFilters(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Filters' }).click();
}

test.describe('the search field', () => {
  const panel = (page: Page) => page.locator('#qv_search_autocomplete');

  test('suggests products that can be added to the cart right there', async ({ page }) => {
    const asked = collectQueries(page, /autocomplete$/);
    await page.goto('/categories');
    await page.locator('#search input').click();
    await expect(panel(page)).toContainText('Popular now');
    // The app waits a moment before each request. These letters come faster, so that it only requests “mil”.
    await page.locator('#search input').evaluate((input: HTMLInputElement) => {
      for (const text of ['m', 'mi', 'mil']) {
        input.value = text;
        input.dispatchEvent(new Event('input', { bubbles: true }));
      }
    });
    await expect(panel(page).getByRole('button', { name: 'All results' })).toBeVisible();
    expect(asked.map(({ query }) => query)).toEqual(['', 'mil']);
    await panel(page)
      .getByRole('button', { name: /^Add [A-Z]/ })
      .first()
      .click();
    await expect(panel(page).getByRole('button', { name: 'Increase the amount' })).toBeFocused();
    await panel(page).getByRole('button', { name: 'Increase the amount' }).click();
    await expect(panel(page)).toBeVisible();
    await page.locator('#search input').press('Enter');
    await expect(page.getByRole('heading', { name: 'Results for “mil”' })).toBeVisible();
    await expect(panel(page)).toBeHidden();
    await expect(tiles(page).first()).toBeVisible();

    // The picture that flies to the cart has the size of the tapped tile, not of the hidden suggestion.
    const widths = await page.evaluateHandle(() => {
      const seen: number[] = [];
      const isFlying = (node: Node) => node instanceof HTMLElement && node.matches('.fly-cart');
      new MutationObserver(changes => {
        for (const { addedNodes } of changes)
          for (const node of addedNodes) if (isFlying(node)) seen.push((node as HTMLElement).offsetWidth);
      }).observe(document.body, { childList: true });
      return seen;
    });
    await tiles(page).nth(1).getByRole('button', { name: /^Add / }).click();
    const { width } = (await tiles(page).nth(1).locator('a.open img').boundingBox())!;
    await expect.poll(() => widths.jsonValue()).toEqual([Math.round(width)]);
  });

  for (const way of ['Escape', 'back']) {
    test(`keeps its suggestions open after a suggested product is closed with ${way}`, async ({ page }) => {
      await page.goto('/categories');
      await page.getByRole('button', { name: 'Bakery' }).click();
      await page.locator('#search input').pressSequentially('milk', { delay: 120 });
      const product = panel(page).getByText('Milk chocolate', { exact: true });
      await product.click();
      await expect(page.getByRole('dialog').getByRole('heading', { name: /^Milk chocolate/ })).toBeVisible();
      const before = await product.boundingBox();
      await (way === 'back' ? page.goBack() : page.keyboard.press('Escape'));
      await expect(page.getByRole('dialog')).toHaveCount(0);
      await expect(page).toHaveURL(/level1=300$/);
      await expect(product).toBeVisible();
      expect(await product.boundingBox()).toEqual(before);
      await expect(page.locator('#search input')).toHaveValue('milk');
      await page.goBack();
      await expect(panel(page)).toBeHidden();
      await expect(page).toHaveURL(/level1=300$/);
    });
  }

  test('keeps its suggestions open while the shopper confirms their age to add a wine', async ({ page }) => {
    await page.goto('/categories');
    await page.getByRole('button', { name: 'Bakery' }).click();
    await page.locator('#search input').pressSequentially('wine', { delay: 120 });
    const add = panel(page).getByRole('button', { name: /^Add [A-Z]/ });
    await add.first().click();
    await expect(page.getByRole('dialog')).toBeVisible();
    await page.goBack();
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await expect(add.first()).toBeFocused();
    for (const [answer, next] of [
      [/under/, add.first()],
      [/over/, panel(page).getByRole('button', { name: 'Increase the amount' })],
    ] as const) {
      await add.first().click();
      await page.getByRole('dialog').getByRole('button', { name: answer }).click();
      await expect(page.getByRole('dialog')).toHaveCount(0);
      await expect(next).toBeFocused();
    }
  });

  test('closes its suggestions on “back”, without leaving the screen', async ({ page }) => {
    await page.goto('/categories');
    await page.getByRole('button', { name: 'Bakery' }).click();
    await page.locator('#search input').click();
    await expect(panel(page)).toContainText('Popular now');
    await page.goBack();
    await expect(panel(page)).toBeHidden();
    await expect(page).toHaveURL(/level1=300/);
    // The field's own “Back” button closes the suggestions, too, and empties the field.
    await page.locator('#search input').pressSequentially('milk');
    await expect(panel(page)).toContainText('Fresh milk');
    await page.locator('#search').getByRole('button', { name: 'Back' }).click();
    await expect(page.locator('#my-cart')).toBeVisible();
    await expect(page.locator('#search input')).toHaveValue('');
    await page.goBack();
    await expect(page).toHaveURL(/categories$/);
  });

  test('searches only among a brand’s products after a tap on the suggested brand', async ({ page }) => {
    const asked = collectQueries(page, /branches.\d+.products$/);
    await page.goto('/categories');
    await page.locator('#search input').click();
    await page.locator('#search input').fill('milk');
    await panel(page).getByRole('button', { name: 'Tal Meadow' }).click();
    await expect(page.getByRole('heading', { name: 'Results for “milk”' })).toBeVisible();
    await expect(tiles(page).first()).toBeVisible();
    expect(asked[0]).toMatchObject({
      query: 'milk',
      filters: { must: { term: { 'brand.id': [expect.any(Number)] } } },
    });
    await page.reload();
    await expect(page.getByRole('heading', { name: 'Results for “milk”' })).toBeVisible();
    await page.locator('#search input').click();
    await page.locator('#search input').fill('butter');
    await panel(page).getByRole('button', { name: 'Tal Meadow' }).click();
    await expect(page.getByRole('heading', { name: 'Results for “butter”' })).toBeVisible();
    await expect.poll(() => asked.at(-1)!['query']).toBe('butter');
    await page.goBack();
    await expect(page.getByRole('heading', { name: 'Results for “milk”' })).toBeVisible();
    await openFilters(page);
    await page.getByPlaceholder('Find a product').fill('chocolate');
    await expect.poll(() => asked.at(-1)!['query']).toBe('chocolate');
    await page.getByPlaceholder('Find a product').fill('ch');
    await expect.poll(() => asked.at(-1)!['query']).toBe('');
  });

  test('shows only suggestions for the text that was typed last', async ({ page, demo }) => {
    await page.goto('/categories');
    await page.locator('#search input').click();
    await expect(panel(page)).toHaveAttribute('aria-busy', 'false');
    demo.delay('/autocomplete', 1200);
    await page.locator('#search input').fill('milk');
    await expect(panel(page)).toHaveAttribute('aria-busy', 'true');
    await page.waitForTimeout(500);
    demo.delay('/autocomplete', 0);
    await page.locator('#search input').fill('bread');
    await expect(panel(page).getByText('Sliced white bread')).toBeVisible();
    await page.waitForTimeout(1200);
    await expect(panel(page).getByText('Sliced white bread')).toBeVisible();
    // If the request for a new text fails, the suggestions for the old text disappear.
    demo.fail('/autocomplete', 503);
    const lost = page.waitForResponse(/autocomplete/);
    await page.locator('#search input').fill('apples');
    await lost;
    await expect(panel(page)).toBeHidden();
  });

  test('lets Tab move the focus to the next link while its suggestions are loading', async ({ page, demo }) => {
    demo.delay('/autocomplete', 2000);
    await page.goto('/categories');
    const field = page.locator('#search input');
    await field.click();
    await expect(panel(page)).toHaveAttribute('aria-busy', 'true');
    await page.keyboard.press('Tab');
    await expect(page.locator('#my-cart')).toBeFocused();
  });

  test('closes its suggestions on Escape', async ({ page }) => {
    await page.goto('/categories');
    const field = page.locator('#search input');
    await field.fill('milk');
    await expect(panel(page)).toHaveAttribute('aria-busy', 'false');
    await page.keyboard.press('Tab');
    await expect(panel(page).locator(':focus')).toHaveCount(1);
    await page.keyboard.press('Escape');
    await expect(panel(page)).toBeHidden();
    await expect(field).toBeFocused();
    await expect(field).toHaveValue('milk');
    await field.click();
    await expect(panel(page)).toBeVisible();
    await page.keyboard.press('Escape');
    await expect(panel(page)).toBeHidden();
    await page.keyboard.press('Tab');
    await expect(field).not.toBeFocused();
    await expect(panel(page)).toBeHidden();
  });
});
