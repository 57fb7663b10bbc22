import { Page, Route } from '@playwright/test';
import { homeComponents, homeVideo } from '../demo/data/home.ts';
import { expect, logIn, collectQueries, test } from './shop.ts';

const block = (page: Page, title: string) =>
  page.locator('home-block').filter({ has: page.getByRole('heading', { name: title, exact: true }) });
const COMPONENTS = /home-page-components\?/;

/**
 * Serves these components instead of the sample retailer's. Returns a list that collects the `from` parameter of each
 * request.
 */
async function serveComponents(page: Page, components: object[]): Promise<string[]> {
  const asked: string[] = [];
  await page.route(COMPONENTS, route => {
    const from = Number(new URL(route.request().url()).searchParams.get('from'));
    asked.push(String(from));
    return route.fulfill({ json: { total: components.length, components: components.slice(from, from + 4) } });
  });
  return asked;
}

test('scrolling down the home screen loads more product carousels', async ({ page }) => {
  await page.goto('/');
  await expect(page.locator('home-block')).toHaveCount(4);
  const strip = block(page, 'Fresh from the field');
  await strip.scrollIntoViewIfNeeded();
  await strip
    .getByRole('button', { name: /^Add [A-Z]/ })
    .first()
    .click();
  await expect(strip.getByRole('button', { name: 'Increase the amount' })).toBeVisible();
  const last = block(page, 'For the house');
  await expect(async () => {
    await page.locator('#main').evaluate(main => main.scrollBy(0, 700));
    await expect(last.locator('qv-product-tile').first()).toBeVisible({ timeout: 100 });
  }).toPass();
  await expect(page.locator('home-block')).toHaveCount(homeComponents.length);
  await page.getByRole('button', { name: 'Back to top' }).click();
  await expect(page.locator('#main')).toHaveJSProperty('scrollTop', 0);
});

test('a carousel still shows its first product after the shopper scrolls down and up again', async ({ page }) => {
  await page.goto('/');
  const strip = block(page, 'Fresh from the field').locator('.strip');
  const tiles = strip.locator('qv-product-tile');
  await strip.scrollIntoViewIfNeeded();
  await expect(tiles.first()).toBeInViewport();
  await expect(async () => {
    await page.locator('#main').evaluate(main => main.scrollBy(0, 700));
    await expect(tiles).toHaveCount(0, { timeout: 100 });
  }).toPass();
  await strip.scrollIntoViewIfNeeded();
  await expect(tiles.first()).toBeInViewport();
  await expect(strip).toHaveJSProperty('scrollLeft', 0);
});

test('returning to the home screen with “back” restores its scroll position', async ({ page }) => {
  await page.goto('/');
  const main = page.locator('#main');
  // These two appear late, and push the content below them down.
  await expect(page.getByRole('button', { name: 'Next delivery' })).toBeVisible();
  await expect(page.getByRole('heading', { name: 'The Green Basket Club' })).toBeVisible();
  await expect(async () => {
    await main.evaluate(element => element.scrollBy(0, 700));
    await expect(page.locator('home-block')).toHaveCount(homeComponents.length, { timeout: 100 });
  }).toPass();
  await expect(page.locator('home-block').last().locator('qv-product-tile').first()).toBeAttached();
  // Scrolls to the very end. Anywhere else, content that appears late would shift the position by a few pixels.
  await main.evaluate(element => element.scrollTo(0, element.scrollHeight));
  await page.waitForLoadState('networkidle');
  const top = await main.evaluate(element => element.scrollTop);
  await page.getByRole('link', { name: 'All products' }).click();
  await expect(page).toHaveURL('/categories');
  await page.goBack();
  await expect(main).toHaveJSProperty('scrollTop', top);
});

test('a reload keeps the scroll position of the home screen', async ({ page }) => {
  await page.goto('/');
  const main = page.locator('#main');
  await expect(async () => {
    await main.evaluate(element => element.scrollBy(0, 700));
    await expect(page.locator('home-block')).toHaveCount(homeComponents.length, { timeout: 100 });
  }).toPass();
  const top = await main.evaluate(element => element.scrollTop);
  expect(top).toBeGreaterThan(1000);
  await page.reload();
  await expect.poll(() => main.evaluate(element => element.scrollTop)).toBeGreaterThan(top - 100);
});

test('scrolling a carousel to its end loads more products, without duplicates', async ({ page }) => {
  await page.goto('/');
  const strip = block(page, 'Fresh from the field').locator('.strip');
  await strip.scrollIntoViewIfNeeded();
  await expect(async () => {
    await strip.evaluate(element => element.scrollBy(element.scrollWidth, 0));
    await expect(strip.locator('.skeleton')).toHaveCount(0, { timeout: 100 });
  }).toPass({ intervals: [200] });
  const ids = await strip.locator('[id^=product_line_]').evaluateAll(links => links.map(({ id }) => id));
  expect(ids.length).toBeGreaterThan(10);
  expect(new Set(ids).size).toBe(ids.length);
});

test('the arrow keys move the focus between the tiles of a carousel', async ({ page }) => {
  // Waits until everything is loaded, because late content above the carousel would push it out of view.
  await page.goto('/', { waitUntil: 'networkidle' });
  const [strip, after] = [block(page, 'This week’s specials'), block(page, 'Fresh from the field')];
  const tile = strip.locator('qv-special-tile .open');
  const press = page.keyboard.press.bind(page.keyboard);
  // The tiles that are out of sight are drawn a second later.
  await expect(tile.nth(3)).toBeAttached();
  await tile.first().focus();
  await press('ArrowRight');
  await press('ArrowRight');
  await expect(tile.nth(2)).toBeFocused();
  await expect(tile.nth(2)).toBeInViewport({ ratio: 1 });
  await press('Tab');
  await press('Tab');
  await expect(after.locator('.open').first()).toBeFocused();
  await strip.getByRole('button', { name: 'Next item' }).last().press('Enter');
  await expect(tile.nth(3)).toBeFocused();
});

test('if the first carousels contain no products, the next ones load without scrolling', async ({ page }) => {
  const nothing = (id: number) => ({ id, typeId: 2, names: { 2: { title: `None ${id}` } }, productIds: [] });
  const asked = await serveComponents(page, [1, 2, 3, 4].map(nothing).concat({ ...homeComponents[1], id: 9 } as never));
  await page.goto('/');
  await expect(block(page, 'Fresh from the field').locator('qv-product-tile').first()).toBeVisible();
  await expect(page.getByText('None 1')).toBeHidden();
  expect(asked).toEqual(['0', '4']);
});

test('a picture on the home screen isn’t a link if it has no target', async ({ page }) => {
  const picture = (name: string) => ({ names: { 2: { name, imageResourceUrl: '/pictures/scenes/fresh.jpg' } } });
  await serveComponents(page, [
    { id: 1, typeId: 7, items: [picture('Shortcut')], isPlaceOnTop: null },
    { id: 3, typeId: 7, items: [picture('Upper shortcut')], isPlaceOnTop: 1 },
    { id: 2, typeId: 4, items: [picture('Poster')] },
  ]);
  await page.goto('/');
  await expect(page.locator('qv-mobile-carousel li')).toHaveText(['Upper shortcut', 'Shortcut']);
  await expect(page.getByAltText('Poster')).toBeAttached();
  // Even an empty `href` makes a link, which would reload the start page.
  await expect(page.locator('qv-mobile-carousel a[href], home-block a[href]')).toHaveCount(0);
});

for (const height of [80, 250]) {
  test.describe(`with a banner of 400 × ${height} pixels`, () => {
    const url = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="400" height="${height}"/>`;
    test.use({ retailer: { banners: [{ url, alt: 'Summer', isActive: true }] } });

    test('the home screen shows the whole banner', async ({ page }) => {
      await page.goto('/');
      await expect(page.getByAltText('Summer')).toHaveCSS('object-fit', 'contain');
    });
  });
}

test('the home screen shows posters, and links without a text, as whole pictures', async ({ page }) => {
  const square = 'data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" width="300" height="300"/>';
  await serveComponents(page, [
    { id: 1, typeId: 4, items: [{ names: { 2: { name: 'Square', mobileImageResourceUrl: square } } }] },
    { id: 2, typeId: 5, items: [{ names: { 2: { mobileImageResourceUrl: square } } }] },
  ]);
  await page.goto('/');
  const poster = page.getByRole('img', { name: 'Square' });
  await expect.poll(() => poster.evaluate(({ clientWidth, clientHeight }) => clientHeight / clientWidth)).toBe(1);
  await expect(page.locator('.tile-link img')).toHaveCSS('height', '112px');
});

test('texts in the retailer’s colours lie on the background for which the retailer has chosen them', async ({
  page,
}) => {
  const [specials, links] = ['This week’s specials', 'Cook tonight'].map(title =>
    homeComponents.find(({ names }) => names[2].title === title)!,
  );
  const colours = { backgroundColor: '#0a7a4b', mainColor: '#fff' };
  const redLinks = { ...links, items: [{ ...links.items[0], mainColor: '#f00' }] };
  await serveComponents(page, [{ ...specials, ...colours, isTitleAsItem: true }, redLinks]);
  await page.goto('/');
  const title = page.getByRole('listitem').filter({ has: page.getByRole('heading', { name: 'This week’s specials' }) });
  await expect(title).toHaveCSS('background-color', 'rgba(0, 0, 0, 0)');
  const link = block(page, 'Cook tonight').getByRole('link').first();
  const bottom = async (part: string) => {
    const { y, height } = (await link.locator(part).boundingBox())!;
    return y + height;
  };
  expect(await bottom('b')).toBeLessThan(await bottom('img'));
  // A long text begins above the shade on the picture, where only the edge of its letters makes it legible. Behind a red
  // text, the shade is white, so the edge has to be white, too.
  await expect(link.locator('b')).toHaveCSS('text-shadow', /^color\(srgb 1 1 1\)/);
});

test('if the content of the home screen fails to load, “Retry” loads it', async ({ page, demo }) => {
  demo.fail('/home-page-components', 500);
  await page.goto('/');
  await expect(page.getByRole('link', { name: 'Departments' })).toBeVisible();
  demo.fail('/home-page-components', 200);
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(async () => {
    if (await retry.isVisible()) await retry.click({ timeout: 2000 });
    await expect(block(page, 'This week’s specials')).toBeVisible({ timeout: 3000 });
  }).toPass({ timeout: 30_000 });
});

test('the home screen shows its own buttons if the back end leaves out whether the retailer has shortcuts', async ({
  page,
}) => {
  await page.route(/has-mobile-carousel/, route => route.fulfill({ json: {} }));
  await page.goto('/');
  await expect(page.getByRole('link', { name: 'Departments' })).toBeVisible();
});

test('a filter for the whole shop also applies to the products on the home screen', async ({ page }) => {
  await page.goto('/');
  const strip = block(page, 'Breakfast');
  await page.locator('home-block').nth(3).scrollIntoViewIfNeeded();
  await page.locator('#main').evaluate(main => main.scrollBy(0, 900));
  await expect(strip.locator('qv-product-tile').nth(2)).toBeAttached();
  const before = await strip.locator('qv-product-tile .name').allTextContents();
  await page.getByRole('button', { name: 'How do you eat?' }).dblclick();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('heading', { name: 'All filters' }).scrollIntoViewIfNeeded();
  await expect(dialog.getByRole('checkbox', { name: /^$/ })).toHaveCount(0);
  await dialog.getByRole('checkbox', { name: 'Organic' }).last().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await dialog.getByRole('button', { name: 'Continue shopping' }).click();
  await expect(page.getByRole('button', { name: 'Store is filtered' })).toBeVisible();
  await expect.poll(() => strip.locator('qv-product-tile .name').allTextContents()).not.toEqual(before);
});

test('on the home screen, “Next” switches from the latest order to the retailer’s message', async ({ page, demo }) => {
  const title = 'Strawberries are here, and they are as sweet as in June. ';
  demo.state.retailer['homePageMessages'] = [{ languageId: 2, title: title.repeat(5), text: '' }];
  await logIn(page, demo);
  await page.goto('/');
  const bubble = page.locator('home-page-bubble');
  await expect(bubble.getByText('Thank you for your order!')).toBeVisible({ timeout: 40_000 });
  await expect(bubble.getByRole('button', { name: 'Close' })).toHaveCount(0);
  await bubble.getByRole('button', { name: 'Next' }).click();
  await expect(bubble.getByText('Strawberries are here')).toBeVisible();
  await expect(bubble.getByText('Thank you for your order!')).toBeHidden();
  // The title begins below the arrows.
  const [words, arrow] = await Promise.all(
    [bubble.getByRole('heading'), bubble.locator('.pager qv-icon').last()].map(each => each.boundingBox()),
  );
  expect(words!.y).toBeGreaterThanOrEqual(arrow!.y + arrow!.height);
});

test('an undelivered order appears above the other sections of the home screen', async ({ page, demo }) => {
  const places = ['home-page-bubble', '#main nav', 'next-delivery', '.banners', 'qv-point-redemption', 'home-block'];
  await page.setViewportSize({ width: 320, height: 568 });
  await logIn(page, demo);
  await page.goto('/');
  await expect(page.locator('open-order').getByRole('button', { name: 'Edit order' })).toBeVisible();
  const tops = await Promise.all(places.map(async place => (await page.locator(place).first().boundingBox())!.y));
  expect(tops).toEqual(tops.toSorted((a, b) => a - b));
});

test('if all orders are delivered, the home screen shows no placeholder while it checks for new orders', async ({
  page,
  demo,
}) => {
  for (const order of demo.state.orders) order.statusId = 4;
  await logIn(page, demo);
  await page.goto('/');
  const bubble = page.locator('home-page-bubble');
  await bubble.getByRole('button', { name: 'Close' }).click();
  demo.delay('/lastOrder', 1000);
  const asked = page.waitForRequest(/lastOrder/);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await asked;
  // By now, a placeholder for the order would be visible.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await expect(bubble).toBeEmpty();
});

for (const width of [390, 1280])
  test(`no part of the home screen covers the search suggestions (window ${width} pixels wide)`, async ({ page }) => {
    await page.setViewportSize({ width, height: 844 });
    await page.goto('/');
    await expect(page.locator('home-block')).toHaveCount(4);
    await page.locator('#main').evaluate(main => main.scrollBy(0, 300));
    await page.getByRole('searchbox').pressSequentially('milk', { delay: 120 });
    const panel = page.getByRole('banner').locator('.panel, qv-autocomplete').first();
    await expect(panel.locator('qv-product-tile').nth(3)).toBeVisible();
    const isOnTop = await panel.evaluate(element => {
      const { left, top, right, bottom } = element.getBoundingClientRect();
      const x = (left + right) / 2;
      return [top + 5, bottom - 5].map(y => element.contains(document.elementFromPoint(x, y)));
    });
    expect(isOnTop).toEqual([true, true]);
  });

test('the home screen doesn’t switch from an order to the retailer’s message while the mouse is over the order', async ({
  page,
  demo,
}) => {
  await page.clock.install();
  await logIn(page, demo);
  await page.goto('/');
  const edit = page.getByRole('button', { name: 'Edit order' });
  const message = page.getByText('Strawberries are here');
  await edit.hover();
  await page.clock.fastForward(7000);
  await expect(message).toBeHidden();
  await page.mouse.move(0, 0);
  await page.clock.fastForward(7000);
  await expect(message).toBeVisible();
  await expect(edit).toBeHidden();
});

test('the home screen shows an undelivered order even if the first request for it fails', async ({ page, demo }) => {
  await logIn(page, demo);
  demo.fail('/lastOrder', 0);
  const lost = page.waitForEvent('requestfailed', request => request.url().includes('/lastOrder'));
  await page.goto('/');
  await lost;
  demo.fail('/lastOrder', 200);
  await expect(page.locator('home-page-bubble').getByText('Thank you for your order!')).toBeVisible();
});

test('an order cancelled on another device disappears when the shopper returns to the browser tab', async ({
  page,
  demo,
}) => {
  await logIn(page, demo);
  await page.goto('/');
  const order = page.getByText('Thank you for your order!');
  await expect(order).toBeVisible();
  const open = demo.state.orders.filter(({ statusId }) => statusId !== 4);
  const comeBack = () => page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  for (const each of open) each.statusId = 4;
  await comeBack();
  await expect(order).toBeHidden();
  for (const each of open) each.statusId = 1;
  await comeBack();
  await expect(order).toBeVisible();
});

test.describe('in a retailer’s message with bold text', () => {
  const text = '<p>Picked <b>this morning</b>,<br>at your door</p>\n<p onclick="alert()">tonight &amp; tomorrow.</p>';
  test.use({ retailer: { homePageMessages: [{ languageId: 2, title: 'Strawberries', text }] } });

  test('the text doesn’t move on the screen when its formatting appears', async ({ page }) => {
    let come!: () => void;
    const mayCome = new Promise<void>(resolve => (come = resolve));
    await page.route(/message-text-/, route => mayCome.then(() => route.continue()));
    await page.goto('/');
    const message = page.locator('home-page-bubble .message');
    await expect(message).toHaveText(/Picked this morning,\s+at your door\s+tonight & tomorrow\./);
    await expect(message.locator('b')).toHaveCount(0);
    const before = await message.boundingBox();
    come();
    await expect(message.locator('b')).toHaveText('this morning');
    await expect(message.locator('[onclick]')).toHaveCount(0);
    expect(await message.boundingBox()).toEqual(before);
  });
});

test.describe('if the retailer has removed the texts of its message', () => {
  test.use({ retailer: { homePageMessages: [{ languageId: 2, title: '', text: '' }] } });

  test('the home screen shows no empty box', async ({ page }) => {
    await page.goto('/');
    await expect(page.locator('home-block').first()).toBeVisible();
    await expect(page.locator('home-page-bubble').getByRole('button')).toHaveCount(0);
  });
});

test('a retailer’s message that the shopper has closed doesn’t reappear on the home screen', async ({ page }) => {
  await page.goto('/');
  const message = page.getByText('Strawberries are here');
  await page.locator('home-page-bubble').getByRole('button', { name: 'Close' }).click();
  await expect(message).toBeHidden();
  await page.getByRole('link', { name: 'Departments' }).click();
  await expect(page).toHaveURL('/categories');
  await page.goBack();
  await expect(page.locator('home-block').first()).toBeVisible();
  await expect(message).toBeHidden();
});

test.describe('on a home screen with a video', () => {
  test.use({ retailer: { homePageVideos: [homeVideo] } });

  for (const [player, helped] of [
    ['the browser', false],
    ['a player script', true],
  ] as const) {
    test(`the video only plays while it is visible (played by ${player})`, async ({ page }) => {
      if (helped) await page.addInitScript(() => (HTMLMediaElement.prototype.canPlayType = () => ''));
      const fetched = collectQueries(page, /\/video\/.*(m3u8|mp4)$/);
      await page.setViewportSize({ width: 390, height: 200 });
      await page.goto('/');
      const video = page.locator('home-video video');
      await expect(video).toBeAttached();
      expect(fetched).toEqual([]);
      await page.setViewportSize({ width: 390, height: 844 });
      await expect(video).toHaveClass(/playing/);
      await expect.poll(() => video.evaluate((each: HTMLVideoElement) => each.currentTime)).toBeGreaterThan(0.2);
      await expect(video).toHaveJSProperty('muted', true);
      await page.locator('#main').evaluate(main => main.scrollBy(0, 900));
      await expect(video).toHaveJSProperty('paused', true);
    });
  }

  test('the video isn’t loaded if the shopper opens another screen before the player is ready', async ({ page }) => {
    await page.addInitScript(() => (HTMLMediaElement.prototype.canPlayType = () => ''));
    const fetched = collectQueries(page, /\/video\/.*mp4$/);
    await page.setViewportSize({ width: 390, height: 200 });
    await page.goto('/');
    await expect(page.locator('home-video video')).toBeAttached();
    await page.waitForLoadState('networkidle');
    const player = new Promise<Route>(resolve => void page.route(/hls[^/]*\.js$/, resolve, { times: 1 }));
    await page.setViewportSize({ width: 390, height: 844 });
    const held = await player;
    await page.getByRole('link', { name: 'Departments' }).click();
    await expect(page).toHaveURL('/categories');
    await expect(page.locator('home-video')).toHaveCount(0);
    const came = page.waitForResponse(held.request().url());
    await held.continue();
    await (await came).finished();
    await page.waitForTimeout(500);
    expect(fetched).toEqual([]);
  });

  test('if the video can’t be loaded, a picture appears instead', async ({ page }) => {
    await page.route(/m3u8/, route => route.abort());
    await page.goto('/');
    await expect(page.locator('home-video img')).toBeVisible();
    await expect(page.locator('home-video video')).not.toHaveClass(/playing/);
  });
});

test.describe('in a shop that finds the delivery area by the address', () => {
  test.use({ area: null, retailer: { deliveryAreaMethod: 4 } });

  test('a new visitor who enters their address is told that the shop delivers there', async ({ page }) => {
    await page.goto('/');
    await page.getByRole('button', { name: 'Choose your delivery area' }).click();
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    const dialog = page.locator('qv-dialog-container');
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(dialog).toContainText('We serve your area');
  });
});
