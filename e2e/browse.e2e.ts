import { Page } from '@playwright/test';
import { expect, follow, requests, said, test } from './shop.ts';

const tiles = (page: Page) => page.locator('product-list qv-product-tile');
const names = (page: Page) => page.locator('product-list .name').allTextContents();

const categoryList = /branches.*categories.\d+.products$/;

async function openFilters(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Filters' }).click();
}

test('a product list loads page by page, and “back” restores it without new requests', async ({ page }) => {
  const asked = requests(page, categoryList);
  await page.goto('/categories/100/products');
  const seen = new Set<string>();
  await expect(async () => {
    const shown = await page.locator('[id^=product_line_]').evaluateAll(links => links.map(({ id }) => id));
    for (const id of shown) seen.add(id);
    // At the end, starts again from the top, as a busy machine may have scrolled past products before it drew them.
    await page.locator('#main').evaluate(main => {
      const { scrollTop } = main;
      main.scrollBy(0, 700);
      if (main.scrollTop === scrollTop) main.scrollTop = 0;
    });
    // The last request begins after the last product, and gets an empty page.
    expect(Number(asked.at(-1)?.['from'])).toBe(seen.size);
    expect(seen.size % 20).toBeGreaterThan(0);
  }).toPass({ intervals: [100] });
  const from = asked.map(({ from }) => Number(from));
  expect(from).toEqual([...from.slice(0, -1).map((_, at) => at * 20), seen.size]);

  const top = await page.locator('#main').evaluate(main => (main.scrollTop = 2500));
  await page.getByRole('link', { name: 'Cart' }).first().click();
  await expect(page).toHaveURL('/cart');
  await page.goBack();
  await expect(page.locator('#main')).toHaveJSProperty('scrollTop', top);
  await expect(tiles(page).first()).toBeVisible();
  expect(asked).toHaveLength(from.length);
});

test('“back” from a second search restores the first search and its scroll position', async ({ page }) => {
  const main = page.locator('#main');
  const search = page.locator('#search input');
  await page.goto('/search/milk');
  await expect(search).toHaveValue('milk');
  await expect(tiles(page).first()).toBeVisible();
  const top = await main.evaluate(main => (main.scrollTop = 900));
  await search.fill('bread');
  await search.press('Enter');
  await expect(page.getByRole('heading', { name: 'Results for “bread”' })).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Filters' })).toBeVisible();
  await expect(main).toHaveJSProperty('scrollTop', top);
});

test('a reload keeps the scroll position of a list, and another screen opens at its top', async ({ page }) => {
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  const main = page.locator('#main');
  const top = await main.evaluate(main => (main.scrollTop = 900));
  await page.reload();
  await expect(tiles(page).first()).toBeVisible();
  await expect(main).toHaveJSProperty('scrollTop', top);
  await page.goto('/specials');
  await expect(page.locator('qv-special-tile').first()).toBeVisible();
  await expect(main).toHaveJSProperty('scrollTop', 0);
});

test('filters and sorting are part of the request and of the URL, and survive a reload', async ({ page, demo }) => {
  const fromRetailer = { sortType: 2, topPriority: '[{"id":1,"name":"Green Basket"}]' };
  demo.state.tree[0].categorySort = [fromRetailer];
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  const asked = requests(page, categoryList);
  await openFilters(page);
  const panel = page.getByRole('dialog');
  await panel.getByRole('button', { name: 'Gluten-free' }).click();
  await panel.getByRole('button', { name: 'Berries & cherries' }).click();
  const clause = {
    should: {
      term: { productTags: 3, globalProductTags: 3 },
      filters: [{ mustNot: { term: { viewFilterProductTags: 3 } } }],
    },
  };
  const narrowed = { must: { filters: [clause], term: { 'family.id': [113] } } };
  const boosts = [
    { sortType: 2, topPriority: '[{"id":1}]' },
    { sortType: 9, topPriority: '[{"id":3}]' },
  ];
  await expect.poll(() => asked.at(-1)).toMatchObject({ filters: narrowed, categorySort: boosts });
  expect(asked.at(-1)).not.toHaveProperty('sort');
  await panel.getByRole('button', { name: /Price.*descending/ }).click();
  await expect.poll(() => asked.at(-1)!['sort']).toEqual([{ 'branch.regularPrice': 'desc' }]);
  expect(asked.at(-1)).not.toHaveProperty('categorySort');
  await panel.getByRole('button', { name: 'Show results' }).click();

  await expect(tiles(page)).toHaveCount(4);
  const sorted = await names(page);
  await page.reload();
  await expect(tiles(page)).toHaveCount(4);
  expect(await names(page)).toEqual(sorted);
  await page.getByRole('button', { name: 'Remove Gluten-free' }).click();
  await page.getByRole('button', { name: 'Remove Berries & cherries' }).click();
  await expect(page).not.toHaveURL(/filters=/);
  await expect(tiles(page).nth(4)).toBeVisible();
});

test('a list can be filtered even if the first request for its filters fails', async ({ page }) => {
  await page.route(/\/products\/filters/, route => route.abort(), { times: 1 });
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await openFilters(page);
  await expect(page.getByRole('dialog').getByRole('button', { name: 'Gluten-free' })).toBeVisible();
});

test('filtering a scrolled list returns to its top, and a screen reader announces the number of results', async ({
  page,
}) => {
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await page.locator('#main').evaluate(main => (main.scrollTop = 1500));
  await openFilters(page);
  const panel = page.getByRole('dialog');
  await panel.getByRole('button', { name: /^Gluten-free \(\d+\)/ }).click();
  const button = panel.getByRole('button', { name: 'Gluten-free' });
  const [count] = /\(\d+\)/.exec(await button.innerText())!;
  await expect(said(page)).toHaveText(`Found ${count.slice(1, -1)} results for your search`);
  await panel.getByRole('button', { name: `Show results ${count}` }).click();
  await expect(page.locator('product-list')).toBeInViewport();
  const gap = () =>
    page.evaluate(() => {
      const [tools, list] = ['.tools', 'product-list'].map(each => document.querySelector(each)!);
      return Math.round(list.getBoundingClientRect().top - tools.getBoundingClientRect().bottom);
    });
  await expect.poll(gap).toBe(0);
});

test('the first “back” closes the filters, the second leaves the list', async ({ page }) => {
  await page.goto('/categories?level1=100&level2=110');
  await page.getByRole('button', { name: 'Citrus' }).click();
  await openFilters(page);
  await page.getByRole('dialog').getByRole('button', { name: 'Grown nearby' }).click();
  await expect(page).toHaveURL(/products\?filters=/);
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page).toHaveURL(/products\?filters=/);
  await page.goBack();
  await expect(page).toHaveURL(/\/categories\?level1/);
});

test('a menu category has a heading for each group of products, and can’t be sorted', async ({ page }) => {
  const asked = requests(page, categoryList);
  await page.goto('/categories/1300/products');
  await expect(page.getByRole('heading', { name: 'Sandwiches' })).toBeVisible();
  expect(asked[0]['sort']).toEqual([{ 'family.id': 'asc' }, { 'localBarcode.raw': 'asc' }]);
  expect(asked[0]).not.toHaveProperty('categorySort');
  await openFilters(page);
  await expect(page.getByText('Sort by')).toHaveCount(0);
});

test('a late response for filters that have changed since is never shown', async ({ page, demo }) => {
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await openFilters(page);
  demo.delay('/products', 700);
  const panel = page.getByRole('dialog');
  await panel.getByRole('button', { name: 'Citrus' }).or(panel.getByText('Show more').nth(1)).first().click();
  await panel.getByRole('button', { name: 'Berries & cherries' }).click();
  await page.waitForTimeout(300);
  await panel.getByRole('button', { name: 'Berries & cherries' }).click();
  await panel.getByRole('button', { name: 'Citrus' }).click();
  const shown = new Set<string>();
  for (let at = 0; at < 25; at++) {
    for (const name of await names(page)) shown.add(name);
    await page.waitForTimeout(100);
  }
  expect([...shown]).toContain('Lemons');
  expect([...shown]).not.toContain('Strawberries');
});

test('closing the filters with “back” keeps the text in the search field', async ({ page }) => {
  await page.goto('/');
  await follow(page, '/search/milk');
  await openFilters(page);
  await page.getByRole('dialog').waitFor();
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Waits longer than the 100 ms after which the field is emptied when the shopper leaves the search.
  await page.waitForTimeout(200);
  await expect(page.locator('app-header input')).toHaveValue('milk');
});

test('an empty list has a button that clears its filters, and a list that failed to load has “Retry”', async ({
  page,
  demo,
}) => {
  const filters = JSON.stringify({ family: [112], brand: [1] });
  await page.goto(`/categories/100/products?filters=${encodeURIComponent(filters)}`);
  await expect(page.getByText("We couldn't find any products")).toBeVisible();
  await page.getByRole('button', { name: 'Clear filters' }).click();
  await expect(tiles(page).first()).toBeVisible();
  demo.fail('/products', 500);
  await page.goto('/search/milk');
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  demo.fail('/products', 200);
  await retry.click();
  await expect(tiles(page).first()).toBeVisible();
});

test.describe('the search field', () => {
  const panel = (page: Page) => page.locator('#qv_search_autocomplete');

  test('suggests products that can be added to the cart right there', async ({ page }) => {
    const asked = requests(page, /autocomplete$/);
    await page.goto('/categories');
    await page.locator('#search input').click();
    await expect(panel(page)).toContainText('Popular now');
    // Types faster than the delay before a request, even on a busy machine, so that only “mil” is requested.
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
    test(`shows its suggestions unchanged after a suggested product is closed with ${way}`, async ({ page }) => {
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

  test('keeps its suggestions when adding one of them opens the dialog about the shopper’s age', async ({ page }) => {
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

  test('closes its suggestions on the first “back”, and leaves the screen on the next one', async ({ page }) => {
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

  test('searches for the typed text among the products of a suggested brand', async ({ page }) => {
    const asked = requests(page, /branches.\d+.products$/);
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

  test('lets Tab move the focus on while its suggestions are loading', async ({ page, demo }) => {
    demo.delay('/autocomplete', 2000);
    await page.goto('/categories');
    const field = page.locator('#search input');
    await field.click();
    await expect(panel(page)).toHaveAttribute('aria-busy', 'true');
    await page.keyboard.press('Tab');
    await expect(page.locator('#my-cart')).toBeFocused();
  });

  test('closes its suggestions on Escape, so that Tab moves past them', async ({ page }) => {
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

test('the filters of a list stay open after the global filters have been cleared', async ({ page }) => {
  await page.goto('/categories/200/products');
  await tiles(page).first().waitFor();
  await openFilters(page);
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  await page.getByRole('button', { name: 'Clear all' }).last().click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(1);
  // Waits until the cleared filters are saved.
  await page.waitForTimeout(1500);
  await expect(page.getByRole('dialog')).toHaveCount(1);
});

test('global filters apply to the open list and the whole shop, and can be removed from a single list', async ({
  page,
}) => {
  await page.goto('/categories/200/products');
  await expect(tiles(page).first()).toBeVisible();
  const asked = requests(page, /\/products$/);
  await openFilters(page);
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  const dialog = page.getByRole('dialog').last();
  await dialog.getByRole('checkbox', { name: 'Organic' }).first().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await expect(dialog).toContainText('The entire store is now filtered by');
  await dialog.getByRole('button', { name: 'Continue shopping' }).click();
  await page.getByRole('button', { name: 'Show results' }).click();
  await expect(page.locator('.tools')).toContainText('Organic');
  const clause = { should: { term: { productTags: 1, globalProductTags: 1 } } };
  expect(asked.at(-1)).toMatchObject({ filters: { must: { filters: [clause] } } });
  await page.goto('/search/milk');
  await expect(page.locator('.tools')).toContainText('Organic');
  await expect(tiles(page)).toHaveCount(1);
  // This removes the filter from this list only. “Back” to the list doesn't restore it.
  await page.getByRole('button', { name: 'Remove Organic' }).click();
  await expect(tiles(page).nth(1)).toBeVisible();
  await page.locator('#footer').getByText('Cart').click();
  await expect(tiles(page)).toHaveCount(0);
  await page.goBack();
  await expect(tiles(page).nth(1)).toBeVisible();
  await expect(page.locator('.tools')).not.toContainText('Organic');
});
