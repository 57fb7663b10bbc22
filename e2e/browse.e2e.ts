import { Page } from '@playwright/test';
import { expect, follow, requests, said, test } from './shop.ts';

const tiles = (page: Page) => page.locator('product-list qv-product-tile');
const names = (page: Page) => page.locator('product-list .name').allTextContents();

const categoryList = /branches.*categories.\d+.products$/;

async function openFilters(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Filters' }).click();
}

test('a list comes page by page, each product once, and is there again after "back"', async ({ page }) => {
  const asked = requests(page, categoryList);
  await page.goto('/categories/100/products');
  const seen = new Set<string>();
  await expect(async () => {
    const shown = await page.locator('[id^=product_line_]').evaluateAll(links => links.map(({ id }) => id));
    for (const id of shown) seen.add(id);
    // Anew from the top at the end: on a busy machine some may have been passed before they were drawn.
    await page.locator('#main').evaluate(main => {
      const { scrollTop } = main;
      main.scrollBy(0, 700);
      if (main.scrollTop === scrollTop) main.scrollTop = 0;
    });
    // The last page is the one that is empty.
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

test('"back" from another search leads to the same place among the results', async ({ page }) => {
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

test('a reload leaves the shopper where they were in the list, and a link leads to its top', async ({ page }) => {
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

test('filters and the order go into the request and the address, and survive a reload', async ({ page, demo }) => {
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

test('a list can be narrowed although the first answer about that was lost', async ({ page }) => {
  await page.route(/\/products\/filters/, route => route.abort(), { times: 1 });
  await page.goto('/categories/100/products');
  await expect(tiles(page).first()).toBeVisible();
  await openFilters(page);
  await expect(page.getByRole('dialog').getByRole('button', { name: 'Gluten-free' })).toBeVisible();
});

test('a list narrowed from far down begins at its beginning, and says how much it holds', async ({ page }) => {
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

test('"back" closes the filters, then leaves the list', async ({ page }) => {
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

test('a menu keeps its families together, under their headings', async ({ page }) => {
  const asked = requests(page, categoryList);
  await page.goto('/categories/1300/products');
  await expect(page.getByRole('heading', { name: 'Sandwiches' })).toBeVisible();
  expect(asked[0]['sort']).toEqual([{ 'family.id': 'asc' }, { 'localBarcode.raw': 'asc' }]);
  expect(asked[0]).not.toHaveProperty('categorySort');
  await openFilters(page);
  await expect(page.getByText('Sort by')).toHaveCount(0);
});

test('an answer to older filters never shows', async ({ page, demo }) => {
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

test('"back" out of the filters leaves the search in its field', async ({ page }) => {
  await page.goto('/');
  await follow(page, '/search/milk');
  await openFilters(page);
  await page.getByRole('dialog').waitFor();
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // So long the field keeps what the next screen doesn't need.
  await page.waitForTimeout(200);
  await expect(page.locator('app-header input')).toHaveValue('milk');
});

test('an empty list offers to clear its filters; a failed one to try again', async ({ page, demo }) => {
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

  test('suggests products that go into the cart on the spot', async ({ page }) => {
    const asked = requests(page, /autocomplete$/);
    await page.goto('/categories');
    await page.locator('#search input').click();
    await expect(panel(page)).toContainText('Popular now');
    // Too quickly to be searched for letter by letter, however busy the machine.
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

    // The suggestions lie behind the results, which the picture flies from.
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
    test(`has its suggestions in place when a product of theirs is closed by ${way}`, async ({ page }) => {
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

  test('keeps its suggestions when one of them asks for the shopper’s age', async ({ page }) => {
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

  test('gives its suggestions up for "back", which then leaves the screen', async ({ page }) => {
    await page.goto('/categories');
    await page.getByRole('button', { name: 'Bakery' }).click();
    await page.locator('#search input').click();
    await expect(panel(page)).toContainText('Popular now');
    await page.goBack();
    await expect(panel(page)).toBeHidden();
    await expect(page).toHaveURL(/level1=300/);
    // So does the field's own arrow; the next search begins afresh.
    await page.locator('#search input').pressSequentially('milk');
    await expect(panel(page)).toContainText('Fresh milk');
    await page.locator('#search').getByRole('button', { name: 'Back' }).click();
    await expect(page.locator('#my-cart')).toBeVisible();
    await expect(page.locator('#search input')).toHaveValue('');
    await page.goBack();
    await expect(page).toHaveURL(/categories$/);
  });

  test('searches within a brand, and keeps the typed text', async ({ page }) => {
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

  test('shows only the answer to what was typed last', async ({ page, demo }) => {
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
    // Nor is that one for a text whose own answer gets lost.
    demo.fail('/autocomplete', 503);
    const lost = page.waitForResponse(/autocomplete/);
    await page.locator('#search input').fill('apples');
    await lost;
    await expect(panel(page)).toBeHidden();
  });

  test('keep nobody who goes on before they come', async ({ page, demo }) => {
    demo.delay('/autocomplete', 2000);
    await page.goto('/categories');
    const field = page.locator('#search input');
    await field.click();
    await expect(panel(page)).toHaveAttribute('aria-busy', 'true');
    await page.keyboard.press('Tab');
    await expect(page.locator('#my-cart')).toBeFocused();
  });

  test('give way on Escape, so that the keyboard gets past them', async ({ page }) => {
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

test('clearing the shop’s filters closes no dialog that was opened meanwhile', async ({ page }) => {
  await page.goto('/categories/200/products');
  await tiles(page).first().waitFor();
  await openFilters(page);
  await page.getByRole('button', { name: 'Edit global filters' }).click();
  await page.getByRole('button', { name: 'Clear all' }).last().click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toHaveCount(1);
  // Longer than saving takes.
  await page.waitForTimeout(1500);
  await expect(page.getByRole('dialog')).toHaveCount(1);
});

test('the whole shop is filtered by what the shopper eats, and open lists follow', async ({ page }) => {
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
  // For this list alone, also to who comes back to it.
  await page.getByRole('button', { name: 'Remove Organic' }).click();
  await expect(tiles(page).nth(1)).toBeVisible();
  await page.locator('#footer').getByText('Cart').click();
  await expect(tiles(page)).toHaveCount(0);
  await page.goBack();
  await expect(tiles(page).nth(1)).toBeVisible();
  await expect(page.locator('.tools')).not.toContainText('Organic');
});
