import { Page } from '@playwright/test';
import { expect, holdRequests, collectQueries, test } from './shop.ts';

const list = /branches\/\d+\/specials$/;
const tiles = (page: Page) => page.locator('special-list :is(qv-special-tile, qv-product-tile)');

test('a filter that is chosen while more specials are loading applies to the whole list', async ({ page, demo }) => {
  await page.goto('/specials');
  await expect(tiles(page).first()).toBeVisible();
  const asked = collectQueries(page, list);
  demo.delay('/specials', 800);
  await page.locator('#main').evaluate(element => element.scrollTo(0, 3000));
  await page.getByRole('button', { name: 'Filters' }).click();
  const panel = page.getByRole('dialog');
  await panel.getByRole('button', { name: 'Green Basket Club Specials' }).click();
  await expect
    .poll(() => asked.at(-1))
    .toMatchObject({
      from: '0',
      filters: { must: { exists: ['loyaltyClubsIds'], term: { loyaltyClubsIds: [1] } } },
    });
  await panel.getByRole('button', { name: 'Show results' }).click();
  await expect(tiles(page)).toHaveCount(2);
  demo.delay('/specials', 0);

  // In URLs, the filter "General specials" is called "regular".
  await page.goto(`/specials?filters=${encodeURIComponent('{"type":["regular"]}')}`);
  await expect(page.locator('.tools')).toContainText('General specials');
  expect(asked.at(-1)).toMatchObject({ filters: { must: { missing: ['loyaltyClubsIds'] } } });
  await expect(page.getByRole('link', { name: 'Citrus week' })).toBeVisible();
});

test('a special for only one product can be added to the cart directly from the list', async ({ page }) => {
  await page.goto('/specials/categories/2');
  await expect(page.getByRole('heading', { name: 'Price cuts' })).toBeVisible();
  const apples = tiles(page).filter({ hasText: 'Granny Smith apples' });
  await apples.getByRole('button', { name: 'Add' }).click();
  await expect(apples.getByRole('button', { name: 'Increase the amount' })).toBeVisible();
  await page.getByRole('link', { name: 'Specials' }).click();
  await expect(page.getByRole('heading', { name: 'Specials', exact: true })).toBeVisible();
  await page.getByRole('link', { name: 'Citrus week' }).click();
  await expect(page.getByRole('dialog')).toContainText('Citrus week');
  await expect(page).toHaveURL(/\/specials\?.*special=\d+/);
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL('/specials');
  await expect(page.getByRole('link', { name: 'Citrus week' })).toBeFocused();
});

test('a special with several groups of products opens the next group when one is complete', async ({ page, demo }) => {
  const { special, products } = demo.state.specials.find(({ special }) => /Italian/.test(special.description!))!;
  const bucket = (total: number, names: RegExp, type = 1) => ({
    type,
    total,
    esProducts: products.filter(product => names.test(product.names[2].short)),
  });
  special.hasMultipleBuckets = true;
  special.levels![0].purchases = [bucket(2, /Penne|Fusilli/), bucket(1, /Pesto/), bucket(50, /Penne/, 2)];
  await page.goto(`/specials?special=${special.id}`);
  const dialog = page.getByRole('dialog');
  const open = dialog.locator('button[aria-expanded=true]');
  const tile = (name: string) => dialog.locator('qv-product-tile').filter({ hasText: name });
  await expect(open).toHaveText('Buy 2 products');
  await expect(dialog.getByRole('button', { name: 'Done' })).toBeDisabled();
  await tile('Penne').getByRole('button', { name: 'Add' }).click();
  await expect(dialog).toContainText('1 more to get the offer');
  await tile('Penne').getByRole('button', { name: 'Increase the amount' }).click();
  await expect(open).toHaveText('Buy 1 product');
  await tile('Pesto').getByRole('button', { name: 'Add' }).click();
  await expect(open).toContainText('Buy for ₪50');
  // This group also contains the penne, which are already in the cart.
  await expect(tile('Penne').getByRole('button', { name: '2 Edit' })).toBeVisible();
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect(page).toHaveURL(/\/specials$/);
});

test('the shopper can add a special’s gift after adding the products that it requires', async ({ page, demo }) => {
  const { special } = demo.state.specials.find(({ special }) => /Nappies/.test(special.description!))!;
  await page.goto(`/specials?special=${special.id}`);
  const dialog = page.getByRole('dialog');
  const nappies = dialog.locator('qv-product-tile').filter({ hasText: 'Nappies, size 5' });
  await nappies.getByRole('button', { name: 'Add' }).click();
  await nappies.getByRole('button', { name: 'Increase the amount' }).click();
  await dialog.getByRole('button', { name: 'Buy' }).click();
  await dialog.locator('qv-product-tile').filter({ hasText: 'Teddy' }).getByRole('button', { name: 'Add' }).click();
  await dialog.getByRole('button', { name: 'Get' }).click();
  await expect(dialog).toHaveCount(0);
});

test.describe('in the older design of specials', () => {
  test.use({ settings: { isNewPromotionDesignEnabled: 'false' } });

  test('the specials loaded by scrolling are still there after “back” from a special', async ({ page }) => {
    await page.goto('/specials');
    const asked = collectQueries(page, list);
    const main = page.locator('#main');
    await expect(tiles(page).first()).toBeVisible();
    await expect(async () => {
      await main.evaluate(element => element.scrollBy(0, 900));
      expect(asked.at(-1)?.['from']).toBe('40');
    }).toPass({ intervals: [100] });
    // Waits for the last request, because it would be repeated if the shopper left before its response.
    await expect(page.locator('pages-end .spinner')).toHaveCount(0);
    await main.evaluate(element => element.scrollTo(0, 900));
    const beers = page.getByRole('link', { name: 'Galilee beers' });
    await beers.click();
    await expect(page).toHaveURL(/\/specials\/\d+/);
    await expect(page.getByRole('heading', { name: 'Galilee beers' })).toBeVisible();
    await expect(page.locator('product-list qv-product-tile').first()).toBeVisible();

    const count = asked.length;
    await page.goBack();
    await expect(beers).toBeInViewport();
    // All specials had been loaded before, so that scrolling to the end sends no more requests.
    await main.evaluate(element => element.scrollTo(0, element.scrollHeight));
    await page.waitForTimeout(500);
    expect(asked).toHaveLength(count);
  });

  test('if a product is in two specials, its badge in the dialog of one special opens the other', async ({
    page,
    demo,
  }) => {
    const { special } = demo.state.specials.find(({ special }) => /barbecue/.test(special.description!))!;
    await page.goto('/specials');
    await page.goto(`/specials?special=${special.id}`);
    const dialog = page.getByRole('dialog');
    const heading = dialog.getByRole('heading', { level: 2 });
    await expect(heading).toContainText(special.names![2].name!);
    const burgers = dialog.locator('qv-product-tile').filter({ hasText: 'Beef burgers, pure' });
    await burgers.locator('qv-sale-icon').getByRole('button', { name: 'Beef burgers' }).click();
    await expect(heading).toContainText('Beef burgers, pure');
    await page.goBack();
    await expect(heading).toContainText(special.names![2].name!);
  });
});

test('closing a product returns to the same place in the list of a special’s products', async ({ page, demo }) => {
  const offer = demo.state.specials.find(({ special }) => /Italian/.test(special.description!))!;
  offer.products = demo.state.products.slice(0, 45);
  const asked = collectQueries(page, /specials\/\d+$/);
  await page.goto('/specials');
  await page.getByRole('link', { name: offer.special.names![2].name! }).click();
  const dialog = page.getByRole('dialog');
  const content = dialog.locator('.content');
  await expect(async () => {
    await content.evaluate(element => element.scrollTo(0, 4000));
    expect(await content.evaluate(element => element.scrollTop)).toBe(4000);
  }).toPass();
  const product = dialog.getByText(offer.products[30].names[2].short, { exact: true });
  await product.click();
  await expect(page).toHaveURL(/catalogProduct=/);
  const count = asked.length;
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(page).toHaveURL(/special=/);
  await expect(product).toBeInViewport();
  expect(asked).toHaveLength(count);
});

test('the dialog of a special loads more products until a large screen is full', async ({ page, demo }) => {
  await page.setViewportSize({ width: 1200, height: 2600 });
  const offer = demo.state.specials.find(({ special }) => /Italian/.test(special.description!))!;
  offer.products = demo.state.products.slice(0, 45);
  const asked = collectQueries(page, /specials\/\d+$/);
  await page.goto(`/?special=${offer.special.id}`);
  await expect.poll(() => asked.map(({ from }) => from)).toEqual(['0', '20', '40']);
});

test('“Done” in a special’s dialog appears only when the products are loaded', async ({ page, demo }) => {
  await page.setViewportSize({ width: 1280, height: 800 });
  const { id } = demo.state.specials.find(({ products }) => products.length === 1)!.special;
  const release = await holdRequests(page, new RegExp(`specials/${id}\\?`));
  await page.goto(`/?special=${id}`);
  const dialog = page.getByRole('dialog');
  const done = dialog.getByText('Done');
  await expect(dialog.getByRole('progressbar')).toBeVisible();
  await expect(done).toBeHidden();
  await release();
  await expect(done).toBeVisible();
  expect((await done.boundingBox())!.y).toBeLessThan(600);
});

/** Opens the home screen. From then on, each script takes a second longer to load. */
async function openWithSlowCode(page: Page) {
  await page.setViewportSize({ width: 1280, height: 1600 });
  let isSlow = false;
  await page.route(/\.js$/, async route => {
    if (isSlow) await new Promise(resolve => setTimeout(resolve, 1000));
    await route.fallback();
  });
  await page.goto('/');
  const special = page.locator('qv-special-tile .open').first();
  const product = page.locator('qv-product-tile .open');
  await special.waitFor();
  await product.nth(1).waitFor();
  isSlow = true;
  return { special, product };
}

test('after quick taps on a special and two products, only the last product opens', async ({ page }) => {
  const { special, product } = await openWithSlowCode(page);
  const name = await product.nth(1).locator('.name').textContent();
  for (const tile of [special, product.first(), product.nth(1)]) {
    await tile.click({ position: { x: 40, y: 40 } });
    await expect(page).toHaveURL(/\?/);
  }
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText(name!.trim());
  await expect(dialog).toHaveCount(1);
  await page.goBack();
  await expect(dialog).toHaveCount(0);
  await expect(page).toHaveURL('/');
});

test('after quick taps on a product, a link and another product, the last product opens', async ({ page }) => {
  const { product } = await openWithSlowCode(page);
  const name = await product.nth(1).locator('.name').textContent();
  await product.first().click({ position: { x: 40, y: 40 } });
  await expect(page).toHaveURL(/\?/);
  await page.locator('a[href$="/specials"]').first().click();
  await page.waitForTimeout(100);
  await product.nth(1).click({ position: { x: 40, y: 40 } });
  await expect(page.getByRole('dialog')).toContainText(name!.trim());
});

test('the screen of a tag, such as “Barbecue season”, lists its specials and products', async ({ page, demo }) => {
  for (const { special } of demo.state.specials) special.productTags = [20];
  const asked = collectQueries(page, list);
  await page.goto('/product-tags/20/products');
  // The banner is twice as wide as high, and isn't cropped.
  await expect(page.locator('.banner img').last()).toHaveJSProperty('clientHeight', 195);
  await expect(page.locator('special-list + paged-products')).toBeAttached();
  expect(asked).toHaveLength(1);
  const last = page.locator('paged-products + special-list').locator('qv-special-tile, qv-product-tile').last();
  await expect(async () => {
    await page.locator('#main').evaluate(main => main.scrollTo(0, main.scrollHeight));
    await expect(last).toBeInViewport({ timeout: 500 });
    expect(asked).toHaveLength(3);
  }).toPass();
});
