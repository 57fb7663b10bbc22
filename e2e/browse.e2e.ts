import { Page } from '@playwright/test';
import { expect, clickLink, collectQueries, liveAlert, test } from './shop.ts';

const tiles = (page: Page) => page.locator('product-list qv-product-tile');
const names = (page: Page) => page.locator('product-list .name').allTextContents();

const categoryList = /branches.*categories.\d+.products$/;

async function openFilters(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Filters' }).click();
}

test('scrolling down a product list loads 20 more products at a time', async ({ page }) => {
  const asked = collectQueries(page, categoryList);
  await page.goto('/categories/100/products');
  const seen = new Set<string>();
  await expect(async () => {
    const shown = await page.locator('[id^=product_line_]').evaluateAll(links => links.map(({ id }) => id));
    for (const id of shown) seen.add(id);
    // At the end, starts again from the top, because a busy machine may scroll past products before it draws them.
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

test('after a second search, “back” returns to the same place in the first results', async ({ page }) => {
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

test('a reload keeps the scroll position of a product list', async ({ page }) => {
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

for (const image of ['//pictures.example/fruit_normal.png', 'pictures.example/fruit_normal.png'])
  test(`the department’s picture “${image}” is loaded with HTTPS, in the app’s version`, async ({ page, demo }) => {
    demo.state.tree[0].mobileImage = image;
    const asked = new Promise(resolve => void page.route(/pictures\.example/, route => resolve(route.request().url())));
    await page.goto('/categories/100/products');
    expect(await asked).toBe('https://pictures.example/fruit_app.png');
  });

test('a long name among the filters takes several lines', async ({ page, demo }) => {
  const name = 'Stone-ground flour, baking mixes and everything else for cakes';
  for (const { brand } of demo.state.products) if (brand?.names) brand.names[2] = name;
  await page.goto('/search/bread');
  await openFilters(page);
  await expect(page.getByRole('button', { name }).first()).toBeInViewport({ ratio: 1 });
});

test('a product list stays filtered and sorted after a reload', async ({ page, demo }) => {
  const fromRetailer = { sortType: 2, topPriority: '[{"id":1,"name":"Green Basket"}]' };
  demo.state.tree[0].categorySort = [fromRetailer];
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  const asked = collectQueries(page, categoryList);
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
  await expect(page.getByRole('button', { name: 'Berries & cherries', exact: true })).toBeFocused();
  await page.getByRole('button', { name: 'Remove Berries & cherries' }).click();
  await expect(page).not.toHaveURL(/filters=/);
  await expect(tiles(page).nth(4)).toBeVisible();
});

test('a product list can be filtered even if the first request for its filters fails', async ({ page }) => {
  await page.route(/\/products\/filters/, route => route.abort(), { times: 1 });
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await openFilters(page);
  await expect(page.getByRole('dialog').getByRole('button', { name: 'Gluten-free' })).toBeVisible();
});

test('filtering a product list scrolls back to its top', async ({ page }) => {
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await page.locator('#main').evaluate(main => (main.scrollTop = 1500));
  await openFilters(page);
  const panel = page.getByRole('dialog');
  await panel.getByRole('button', { name: /^Gluten-free \(\d+\)/ }).click();
  const button = panel.getByRole('button', { name: 'Gluten-free' });
  const [count] = /\(\d+\)/.exec(await button.innerText())!;
  await expect(liveAlert(page)).toHaveText(`Found ${count.slice(1, -1)} results for your search`);
  await panel.getByRole('button', { name: `Show results ${count}` }).click();
  await expect(page.locator('product-list')).toBeInViewport();
  const gap = () =>
    page.evaluate(() => {
      const [tools, list] = ['.tools', 'product-list'].map(each => document.querySelector(each)!);
      return Math.round(list.getBoundingClientRect().top - tools.getBoundingClientRect().bottom);
    });
  await expect.poll(gap).toBe(0);
});

test('while the filters of a product list are open, “back” only closes the filters', async ({ page }) => {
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

test('a menu of freshly made dishes has headings such as “Sandwiches”', async ({ page }) => {
  const asked = collectQueries(page, categoryList);
  await page.goto('/categories/1300/products');
  await expect(page.getByRole('heading', { name: 'Sandwiches' })).toBeVisible();
  expect(asked[0]['sort']).toEqual([{ 'family.id': 'asc' }, { 'localBarcode.raw': 'asc' }]);
  expect(asked[0]).not.toHaveProperty('categorySort');
  await openFilters(page);
  await expect(page.getByText('Sort by')).toHaveCount(0);
});

test('if the shopper changes the filters, late results for the earlier filters aren’t shown', async ({
  page,
  demo,
}) => {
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

test('closing the filters of search results with “back” keeps the text in the search field', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/search/milk');
  await openFilters(page);
  await page.getByRole('dialog').waitFor();
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // Waits longer than the 100 ms after which the field is emptied when the shopper leaves the search.
  await page.waitForTimeout(200);
  await expect(page.locator('app-header input')).toHaveValue('milk');
});

test('if no product matches the filters of a list, a button clears them', async ({ page, demo }) => {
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

test('closing the dialog with the filters for the whole shop leaves the dialog with the list’s filters open', async ({
  page,
}) => {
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

test('a filter for the whole shop can be removed from a single product list', async ({ page }) => {
  await page.goto('/categories/200/products');
  await expect(tiles(page).first()).toBeVisible();
  const asked = collectQueries(page, /\/products$/);
  await openFilters(page);
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  const dialog = page.getByRole('dialog').last();
  await dialog.getByRole('checkbox', { name: 'Organic' }).first().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await expect(dialog.getByRole('heading', { name: 'The entire store is now filtered by' })).toBeFocused();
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
  await page.getByRole('link', { name: 'Cart' }).first().click();
  await expect(tiles(page)).toHaveCount(0);
  await page.goBack();
  await expect(tiles(page).nth(1)).toBeVisible();
  await expect(page.locator('.tools')).not.toContainText('Organic');
});
