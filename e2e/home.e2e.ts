import { Page, Route } from '@playwright/test';
import { homeComponents, homeVideo } from '../demo/data/home.ts';
import { expect, logIn, requests, test } from './shop.ts';

const block = (page: Page, title: string) =>
  page.locator('home-block').filter({ has: page.getByRole('heading', { name: title, exact: true }) });
const COMPONENTS = /home-page-components\?/;

/** Answers these components in place of the sample retailer's. */
async function withComponents(page: Page, components: object[]): Promise<string[]> {
  const asked: string[] = [];
  await page.route(COMPONENTS, route => {
    const from = Number(new URL(route.request().url()).searchParams.get('from'));
    asked.push(String(from));
    return route.fulfill({ json: { total: components.length, components: components.slice(from, from + 4) } });
  });
  return asked;
}

test('a product goes into the cart from its strip, and the rest comes on scrolling', async ({ page }) => {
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

test('a strip that was far out of sight comes back at its beginning', async ({ page }) => {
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

test('back leads to where the shopper was, far down', async ({ page }) => {
  await page.goto('/');
  const main = page.locator('#main');
  // These come late, and move what is below them.
  await expect(page.getByRole('button', { name: 'Next delivery' })).toBeVisible();
  await expect(page.getByRole('heading', { name: 'The Green Basket Club' })).toBeVisible();
  await expect(async () => {
    await main.evaluate(element => element.scrollBy(0, 700));
    await expect(page.locator('home-block')).toHaveCount(homeComponents.length, { timeout: 100 });
  }).toPass();
  await expect(page.locator('home-block').last().locator('qv-product-tile').first()).toBeAttached();
  // Short of the end, what still comes in above moves the place by a few pixels.
  await main.evaluate(element => element.scrollTo(0, element.scrollHeight));
  await page.waitForLoadState('networkidle');
  const top = await main.evaluate(element => element.scrollTop);
  await page.getByRole('link', { name: 'All products' }).click();
  await expect(page).toHaveURL('/categories');
  await page.goBack();
  await expect(main).toHaveJSProperty('scrollTop', top);
});

test('a phone that loads the page anew shows it where the shopper was', async ({ page }) => {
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

test('a strip goes on to its end, each product once', async ({ page }) => {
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

test('the keyboard passes a strip in two steps, and the arrow keys lead through it', async ({ page }) => {
  // What still came in above would push the strip down.
  await page.goto('/', { waitUntil: 'networkidle' });
  const [strip, after] = [block(page, 'This week’s specials'), block(page, 'Fresh from the field')];
  const tile = strip.locator('qv-special-tile .open');
  const press = page.keyboard.press.bind(page.keyboard);
  await expect(tile.nth(2)).toBeAttached();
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

test('components without products are left out, and the next ones come by themselves', async ({ page }) => {
  const nothing = (id: number) => ({ id, typeId: 2, names: { 2: { title: `None ${id}` } }, productIds: [] });
  const asked = await withComponents(page, [1, 2, 3, 4].map(nothing).concat({ ...homeComponents[1], id: 9 } as never));
  await page.goto('/');
  await expect(block(page, 'Fresh from the field').locator('qv-product-tile').first()).toBeVisible();
  await expect(page.getByText('None 1')).toBeHidden();
  expect(asked).toEqual(['0', '4']);
});

test('a picture that leads nowhere is no link', async ({ page }) => {
  const picture = (name: string) => ({ names: { 2: { name, imageResourceUrl: '/pictures/scenes/fresh.jpg' } } });
  await withComponents(page, [
    { id: 1, typeId: 7, items: [picture('Shortcut')], isPlaceOnTop: null },
    { id: 3, typeId: 7, items: [picture('Upper shortcut')], isPlaceOnTop: 1 },
    { id: 2, typeId: 4, items: [picture('Poster')] },
  ]);
  await page.goto('/');
  await expect(page.locator('qv-mobile-carousel li')).toHaveText(['Upper shortcut', 'Shortcut']);
  await expect(page.getByAltText('Poster')).toBeAttached();
  // An empty address is a link, too: to the start page, which would load again.
  await expect(page.locator('qv-mobile-carousel a[href], home-block a[href]')).toHaveCount(0);
});

test('what could not be had is there after another try', async ({ page, demo }) => {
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

test('the strips follow the filters of the whole shop', async ({ page }) => {
  await page.goto('/');
  const strip = block(page, 'Breakfast');
  await page.locator('home-block').nth(3).scrollIntoViewIfNeeded();
  await page.locator('#main').evaluate(main => main.scrollBy(0, 900));
  await expect(strip.locator('qv-product-tile').nth(2)).toBeAttached();
  const before = await strip.locator('qv-product-tile .name').allTextContents();
  await page.getByRole('button', { name: 'How do you eat?' }).dblclick();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('heading', { name: 'All filters' }).scrollIntoViewIfNeeded();
  await dialog.getByRole('checkbox', { name: 'Organic' }).last().click();
  await dialog.getByRole('button', { name: 'Filter entire store' }).click();
  await dialog.getByRole('button', { name: 'Continue shopping' }).click();
  await expect(page.getByRole('button', { name: 'Store is filtered' })).toBeVisible();
  await expect.poll(() => strip.locator('qv-product-tile .name').allTextContents()).not.toEqual(before);
});

test('the open order shows first, in turn with the message', async ({ page, demo }) => {
  await logIn(page, demo);
  await page.goto('/');
  const bubble = page.locator('home-page-bubble');
  await expect(bubble.getByText('Thank you for your order!')).toBeVisible({ timeout: 40_000 });
  await expect(bubble.getByRole('button', { name: 'Close' })).toHaveCount(0);
  await bubble.getByRole('button', { name: 'Next' }).click();
  await expect(bubble.getByText('Strawberries are here')).toBeVisible();
  await expect(bubble.getByText('Thank you for your order!')).toBeHidden();
});

test('with an open order a phone shows the rest of the home screen in the order that it has for everybody', async ({
  page,
  demo,
}) => {
  const places = ['home-page-bubble', '#main nav', 'next-delivery', '.banners', 'qv-point-redemption', 'home-block'];
  await page.setViewportSize({ width: 320, height: 568 });
  await logIn(page, demo);
  await page.goto('/');
  await expect(page.locator('open-order').getByRole('button', { name: 'Edit order' })).toBeVisible();
  const tops = await Promise.all(places.map(async place => (await page.locator(place).first().boundingBox())!.y));
  expect(tops).toEqual(tops.toSorted((a, b) => a - b));
});

test('nothing moves for who comes back to the tab and has no open order', async ({ page, demo }) => {
  for (const order of demo.state.orders) order.statusId = 4;
  await logIn(page, demo);
  await page.goto('/');
  const bubble = page.locator('home-page-bubble');
  await bubble.getByRole('button', { name: 'Close' }).click();
  demo.delay('/lastOrder', 1000);
  const asked = page.waitForRequest(/lastOrder/);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await asked;
  // What would keep a place for the order is drawn by now.
  await page.evaluate(() => new Promise(requestAnimationFrame));
  await expect(bubble).toBeEmpty();
});

for (const width of [390, 1280])
  test(`the search's suggestions lie above all bars on a scrolled home screen, ${width} pixels wide`, async ({
    page,
  }) => {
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

test('the open order and the message take turns, but not while somebody is at them', async ({ page, demo }) => {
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

test('the open order shows although its first answer was lost', async ({ page, demo }) => {
  await logIn(page, demo);
  demo.fail('/lastOrder', 0);
  const lost = page.waitForEvent('requestfailed', request => request.url().includes('/lastOrder'));
  await page.goto('/');
  await lost;
  demo.fail('/lastOrder', 200);
  await expect(page.locator('home-page-bubble').getByText('Thank you for your order!')).toBeVisible();
});

test('the open order follows what another device does with it, once the shopper is back', async ({ page, demo }) => {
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

test.describe('A message with markup', () => {
  const text = '<p>Picked <b>this morning</b>,<br>at your door</p>\n<p onclick="alert()">tonight &amp; tomorrow.</p>';
  test.use({ retailer: { homePageMessages: [{ languageId: 2, title: 'Strawberries', text }] } });

  test('says its words until the code for markup is there, and then moves nothing', async ({ page }) => {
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

test('a message that was closed stays closed', async ({ page }) => {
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

test.describe('where the retailer has a video', () => {
  test.use({ retailer: { homePageVideos: [homeVideo] } });

  for (const helped of [false, true]) {
    test(`it plays without sound once it is seen${helped ? ', also where the browser needs a player' : ''}`, async ({
      page,
    }) => {
      if (helped) await page.addInitScript(() => (HTMLMediaElement.prototype.canPlayType = () => ''));
      const fetched = requests(page, /\/video\/.*(m3u8|mp4)$/);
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

  test('nothing of it is fetched for who left before its player came', async ({ page }) => {
    await page.addInitScript(() => (HTMLMediaElement.prototype.canPlayType = () => ''));
    const fetched = requests(page, /\/video\/.*mp4$/);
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

  test('nobody misses one that can’t be had', async ({ page }) => {
    await page.route(/m3u8/, route => route.abort());
    await page.goto('/');
    await expect(page.locator('home-video img')).toBeVisible();
    await expect(page.locator('home-video video')).not.toHaveClass(/playing/);
  });
});

test.describe('where addresses tell the area', () => {
  test.use({ area: null, retailer: { deliveryAreaMethod: 4 } });

  test('a new visitor is asked for one', async ({ page }) => {
    await page.goto('/');
    await page.getByRole('button', { name: 'Choose your delivery area' }).click();
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    const dialog = page.locator('qv-dialog-container');
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(dialog).toContainText('We serve your area');
  });
});
