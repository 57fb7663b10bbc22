import type { Locator, Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { cartContents, expect, test, type } from './shop.ts';

const address = ({ state }: Demo, name: string) =>
  `/?catalogProduct=${state.products.find(({ names }) => names[2].short === name)!.productId}`;
const bar = (page: Page) => page.locator('product-page > .actions');

test('“back” from the enlarged pictures of a product returns to the product', async ({ page, demo }) => {
  await page.goto('/search/milk');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  const [list, title] = [page.url(), await page.title()];
  await page.getByRole('link', { name: 'Fresh milk 3%' }).click();
  const dialog = page.getByRole('dialog', { name: 'Fresh milk 3%' });
  await expect(page).toHaveTitle(/^Fresh milk 3%/);

  await dialog.locator('.methods').getByRole('button', { name: 'Case' }).click();
  await expect(bar(page)).toContainText('79.00');
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await expect(bar(page).getByRole('button', { name: 'Increase the amount' })).toBeFocused();
  await dialog.locator('.methods').getByRole('button', { name: 'Single' }).click();
  await expect(bar(page)).toContainText('6.90');
  await expect(bar(page).getByRole('button', { name: 'Add to cart' })).toBeVisible();
  await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 1 cases']);

  const similar = page.locator('.similar a').first();
  await similar.scrollIntoViewIfNeeded();
  const next = await similar.locator('.name').innerText();
  await similar.click();
  await expect(page.locator('product-page').getByRole('heading', { level: 1 })).toContainText(next);
  await expect(page).toHaveTitle(new RegExp(`^${next}`));
  expect(await page.locator('product-page').evaluate(element => element.scrollTop)).toBe(0);

  // The first "back" closes the pictures, and only the second one returns to the previous product.
  await page.getByRole('button', { name: /Enlarge image|Show all images/ }).click();
  await expect(page.locator('qv-product-images')).toBeVisible();
  await page.goBack();
  await expect(page.locator('qv-product-images')).toHaveCount(0);
  await expect(page.locator('product-page h1')).toContainText(next);

  await page.goBack();
  await expect(dialog).toBeVisible();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page).toHaveURL(list);
  await expect(page).toHaveTitle(title);
});

test('“Add to cart” adds a whole pack of a product that is sold by the pack', async ({ page, demo }) => {
  await page.goto(address(demo, 'Butter croissant'));
  await expect(bar(page)).toContainText('31.60');
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await bar(page).getByRole('button', { name: 'Increase the amount' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Butter croissant 8 units']);
});

test('“Add to cart” adds a whole case of a product that is sold only by the case', async ({ page, demo }) => {
  const { branch } = demo.state.products.find(({ names }) => names[2].short === 'Chocolate milk')!;
  branch.case = { price: branch.regularPrice!, items: 6 };
  await page.goto(address(demo, 'Chocolate milk'));
  await expect(page.locator('product-details')).toContainText('Tell us within two days');
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Chocolate milk 1 cases']);
});

test('a piece is added as one piece even after a case of the same product', async ({ page, demo }) => {
  const { branch } = demo.state.products.find(({ names }) => names[2].short === 'Tomatoes')!;
  branch.case = { price: 45, items: 5 };
  await page.goto(address(demo, 'Tomatoes'));
  for (const [method, added] of [
    ['Case', 'Tomatoes 1 cases'],
    ['Single', 'Tomatoes 1 Unit'],
  ]) {
    await page.locator('.methods').getByRole('button', { name: method }).click();
    await bar(page).getByRole('button', { name: 'Add to cart' }).click();
    await expect.poll(() => cartContents(demo)).toContain(added);
  }
});

test('a product can be added by weight, with a comment for the packer', async ({ page, demo }) => {
  await page.goto(address(demo, 'Tomatoes'));
  await expect(bar(page)).toContainText('Est. weight');
  await page.locator('product-page .about').getByRole('button', { name: 'kg' }).click();
  await expect(bar(page)).not.toContainText('Est. weight');
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await bar(page).getByRole('button', { name: 'Add comment' }).click();
  await page.locator('#comment-area').fill('Firm ones');
  await page.getByRole('button', { name: 'Save' }).click();
  await expect(bar(page)).toContainText('"Firm ones"');
  await expect.poll(() => cartContents(demo)).toEqual(['Tomatoes 0.25 Weight']);
});

test('bread can be added to the cart only after the shopper has chosen how to cut it', async ({ page, demo }) => {
  const bread = demo.state.products.find(each => each.productProperties?.[0].names[2].name === 'Cut')!;
  await page.goto(`/?product=${bread.id}`);
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await expect(page.getByRole('alert')).toHaveText('Please select');
  expect(cartContents(demo)).toEqual([]);
  await page.getByLabel('Cut').selectOption({ label: 'Sliced' });
  await bar(page).getByRole('button', { name: 'Add to cart' }).click();
  await expect.poll(() => cartContents(demo)).toHaveLength(1);
  await page.reload();
  await expect(page.getByLabel('Cut').locator('option:checked')).toHaveText('Sliced');
});

test('a link to a product that doesn’t exist opens the home screen', async ({ page }) => {
  await page.goto('/?catalogProduct=999');
  await expect(page).toHaveURL(/\/$/);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('an alert says “Product not found” if the response for a linked product is empty', async ({ page }) => {
  await page.route(/products\/1001\?/, route => route.fulfill({ json: null }));
  await page.goto('/specials?product=1001');
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Product not found');
  await told.getByRole('button').click();
  await expect(page).toHaveURL(/\/$/);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('a product’s picture can be enlarged and dragged', async ({ page, demo }) => {
  await page.goto(address(demo, 'Chocolate milk'));
  await page.getByRole('button', { name: 'Show all images' }).click();
  const picture = page.locator('qv-image-zoom .image');
  const [zoomIn, zoomOut] = ['Zoom in', 'Zoom out'].map(name => page.getByRole('button', { name }));
  await expect(zoomOut).toHaveAttribute('aria-disabled', 'true');
  await zoomIn.click();
  const { width } = (await picture.boundingBox())!;
  expect(width).toBeGreaterThan(1000);
  await dragBy(page, 60, 0);
  await expect(picture).toHaveAttribute('style', /^transform: scale\(3\) translate\(20px, 0px\)/);
  // In landscape, the screen has room for the picture's whole width.
  await page.setViewportSize({ width: 844, height: 390 });
  await expect(picture).toHaveAttribute('style', /^transform: scale\(3\) translate\(0px, 0px\)/);
  await zoomOut.click();
  await expect(picture).toHaveAttribute('style', /^transform: scale\(1\) translate\(0px, 0px\)/);
});

async function dragBy(page: Page, x: number, y: number): Promise<void> {
  await page.mouse.move(190, 400);
  await page.mouse.down();
  await page.mouse.move(190 + x, 400 + y, { steps: 4 });
  // Without this pause before the release, the 360° view would spin on.
  await page.waitForTimeout(100);
  await page.mouse.up();
}

test('a product’s 360° view turns with a drag, and frees its memory when it closes', async ({ page, demo }) => {
  const counters = await page.context().newCDPSession(page);
  const left = async () => {
    await counters.send('HeapProfiler.collectGarbage');
    const { nodes, jsEventListeners } = await counters.send('Memory.getDOMCounters');
    return nodes + jsEventListeners;
  };
  await page.emulateMedia({ reducedMotion: 'reduce' });
  await page.goto(address(demo, 'Peeled tomatoes'));
  const around = page.getByRole('button', { name: 'Show 360 image' });
  const canvas = page.locator('view-360 canvas');
  const seen = () => canvas.evaluate((element: HTMLCanvasElement) => element.toDataURL());
  const button = (name: string) => page.locator('view-360').getByRole('button', { name });
  const visit = async () => {
    await around.click();
    await expect(button('zoom in')).toBeVisible();
    const front = await seen();
    await dragBy(page, 45, 0);
    await expect.poll(seen).not.toBe(front);
    await dragBy(page, -45, 0);
    await expect.poll(seen).toBe(front);

    await button('turn right').press('Enter');
    await expect.poll(seen).not.toBe(front);
    await dragBy(page, -10, 0);

    await button('zoom in').click();
    const large = await seen();
    await dragBy(page, 45, 30);
    await expect.poll(seen).not.toBe(large);
    await button('zoom out').click();
    await expect.poll(seen).toBe(front);
    await page.getByRole('dialog').last().getByRole('button', { name: 'Close' }).click();
    await expect(canvas).toHaveCount(0);
    await expect(around).toBeFocused();
  };
  await visit();
  const before = await left();
  await visit();
  await expect.poll(left).toBeLessThanOrEqual(before);
});

test('a product that the search doesn’t find can be ordered by typing its name', async ({ page, demo }) => {
  const wish = async (quantity: string) => {
    await page.getByRole('button', { name: "Can't find a product?" }).click();
    const dialog = page.getByRole('dialog', { name: "Can't find a product?" });
    await expect(dialog.getByLabel('Product name')).toHaveValue('unicorn = food');
    await dialog.getByRole('button', { name: 'Add' }).click();
    await expect(dialog.getByText('Please enter quantity')).toBeVisible();
    await type(dialog.getByLabel('Quantity'), quantity);
    await dialog.getByLabel('Category').selectOption({ index: 2 });
    await dialog.getByRole('button', { name: 'Add' }).click();
    await expect(dialog).toHaveCount(0);
  };
  const wishes = () =>
    [...demo.state.carts.values()]
      .flatMap(({ lines }) => [...lines.values()])
      .filter(({ isPseudo }) => isPseudo)
      .map(({ text, quantity, categoryId }) => [text, quantity, categoryId]);
  await page.goto('/search/unicorn%20%3D%20food');
  await expect(page.getByText("We couldn't find any products")).toBeVisible();
  const category = demo.state.tree[1].id;
  await wish('2');
  await expect.poll(wishes).toEqual([['unicorn  food', 2, category]]);
  await wish('1,5');
  await expect.poll(wishes).toEqual([['unicorn  food', 1.5, category]]);
});

test('“Next product” opens the next product of the search results', async ({ page }) => {
  const grown = page.waitForResponse(/\/products\?.*\bfrom=20\b/);
  await page.goto('/search/a');
  await expect(page.locator('qv-product-tile').first()).toBeVisible();
  await page.locator('#main').evaluate(main => main.scrollTo(0, main.scrollHeight));
  const { products } = (await (await grown).json()) as { products: { id: number; names: { 2: { long: string } } }[] };
  const tile = page.locator(`#product_line_${products[0].id}`);
  await expect(async () => {
    await page.locator('#main').evaluate(main => main.scrollBy(0, 400));
    await tile.click({ timeout: 5000 });
  }).toPass({ intervals: [100] });
  const heading = page.locator('product-page h1');
  await expect(heading).toHaveText(products[0].names[2].long);
  await expect(page.getByRole('button', { name: 'Previous product' })).toBeEnabled();
  await page.getByRole('button', { name: 'Next product' }).click();
  await expect(heading).toHaveText(products[1].names[2].long);
  await page.locator('.similar qv-product-tile a').first().click();
  await expect(heading).not.toHaveText(products[1].names[2].long);
  await page.goBack();
  await expect(heading).toHaveText(products[1].names[2].long);
  await expect(page.getByRole('button', { name: 'Next product' })).toBeEnabled();
});

test('a tap on the badge of a special explains the special, and Escape closes only the explanation', async ({
  page,
}) => {
  await page.goto('/categories/110/products');
  await page.locator('qv-product-tile a').first().click();
  const badge = page.locator('.similar qv-promotion').first();
  await expect(page.locator(`#${await badge.getAttribute('id')}`)).toHaveCount(2);
  await badge.getByRole('button').click();
  await expect(page.locator('qv-promotion-tooltip')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page.locator('qv-promotion-tooltip')).toHaveCount(0);
  await expect(badge.getByRole('button')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.locator('qv-promotion-tooltip .close')).toBeFocused();
  await page.keyboard.press('Tab');
  await expect(page.locator('qv-promotion-tooltip :focus')).toHaveCount(0);
  await page.waitForTimeout(500);
  await page.keyboard.press('Escape');
  await expect(page.locator('qv-promotion-tooltip')).toBeHidden();
  await expect(badge).toBeVisible();
});

test('a product’s nutrition table has a column for each size, with space between the columns', async ({
  page,
  demo,
}) => {
  const rice = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
  const sizeValues = [{ value: 350.25 }, { value: 1054.5 }];
  const sizes = [{ names: { 2: 'Per 100 g' } }, { names: { 2: 'Per serving (300 g)' } }];
  rice.nutritionValues = { sizes, values: [{ name: 'Energy', sizeValues }] };
  await page.goto(`/?catalogProduct=${rice.productId}`);
  const cells = page.getByRole('dialog').getByRole('cell');
  await expect(cells).toHaveText(['350.25', '1054.5']);
  await expect(cells.last()).toHaveCSS('padding-inline-start', '12px');
});

test('“Add to cart” is at the bottom of the dialog even if a product has little text', async ({ page, demo }) => {
  await page.setViewportSize({ width: 820, height: 1180 });
  await page.goto(address(demo, 'Chew bones'));
  await expect(page.locator('product-details')).toContainText('Product information');
  const bottom = async (place: Locator) => {
    const { y, height } = (await place.boundingBox())!;
    return y + height;
  };
  // The dialog slides in from below, so it takes a moment until its position is right.
  const gap = async () => (await bottom(page.locator('product-page'))) - (await bottom(bar(page)));
  await expect.poll(gap).toBeLessThan(4);
});

test('a link that gets the keyboard focus isn’t covered by the bar with “Add to cart”', async ({ page, demo }) => {
  // Waits until everything is loaded, because late content would move the dialog's text.
  await page.goto(address(demo, 'Chew bones'), { waitUntil: 'networkidle' });
  const tile = page.locator('.similar a').first();
  await expect(tile).toBeVisible();
  await page.getByRole('dialog').getByRole('button', { name: 'Add to list' }).focus();
  await page.keyboard.press('Tab');
  await expect(tile).toBeFocused();
  const [{ y, height }, below] = await Promise.all([tile, bar(page)].map(async each => (await each.boundingBox())!));
  expect(y + height).toBeLessThan(below.y);

  // A tap on the bar mustn't scroll the dialog.
  const top = () => page.locator('product-page').evaluate(({ scrollTop }) => scrollTop);
  const before = await top();
  await bar(page).getByRole('button', { name: 'Add to cart' }).tap();
  await expect(bar(page).getByRole('button', { name: 'Increase the amount' })).toBeFocused();
  expect(await top()).toBe(before);
});
