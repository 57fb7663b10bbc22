import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { cartContents, chooseArea, expect, holdRequests, logIn, shopWithRice, test } from './shop.ts';

/** Stores products on the device as an older version of the app did. The shop adds them to the cart when it opens. */
async function storeOldCart(page: Page, { state }: Demo, products: Record<number, number>): Promise<void> {
  const lines = Object.entries(products).map(([id, quantity]) => {
    return { ...state.products.find(product => product.id === Number(id)), quantity };
  });
  await page.addInitScript(text => {
    if (sessionStorage['left']) return;
    sessionStorage['left'] = 'yes';
    localStorage['myCart'] = text;
  }, JSON.stringify(lines));
}

const quantities = ({ state }: Demo) =>
  [...state.carts.values()].flatMap(cart =>
    [...cart.lines.values()].map(line => [line.retailerProductId, line.quantity]),
  );

const tile = (page: Page, name: string) => page.locator('qv-product-tile', { hasText: name });
const add = (page: Page, name: string) => tile(page, name).locator('.actions button').click();

test('products added offline are saved once the device is online again', async ({ page, demo }) => {
  demo.fail('/carts', 0);
  await storeOldCart(page, demo, { 1002: 2, 1025: 1 });
  await page.goto('/');
  await page.waitForRequest(/carts/);
  demo.fail('/carts', 200);
  await expect
    .poll(() => quantities(demo), { timeout: 15_000 })
    .toEqual([
      [1002, 2],
      [1025, 1],
    ]);
  await expect.poll(() => page.evaluate(() => localStorage['serverCartId'])).toBe('9001');
  const answer = page.waitForResponse(/carts\/9001/);
  await page.reload();
  expect((await (await answer).json()).cart.lines).toHaveLength(2);
  expect(quantities(demo)).toHaveLength(2);
});

test('if the back end refuses one product, the other products stay in the cart', async ({ page, demo }) => {
  await storeOldCart(page, demo, { 1002: 501, 1025: 1 });
  await page.goto('/');
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('We have no more than 500 of it');
  await dialog.getByRole('button', { name: 'OK' }).click();
  await expect(dialog).toBeHidden();
  expect(quantities(demo)).toEqual([[1025, 1]]);
});

test('if a product in the cart is no longer sold, a dialog names it', async ({ page, demo }) => {
  demo.state.products.find(({ id }) => id === 1002)!.branch.isActive = false;
  await storeOldCart(page, demo, { 1002: 1, 1025: 1 });
  await page.goto('/');
  await expect(page.getByRole('dialog')).toContainText('Granny Smith');
});

test('closing the dialog about a product that is no longer sold doesn’t leave the checkout', async ({
  page,
  demo,
  beside,
}) => {
  test.skip(beside === 'device', 'The dialog only appears on the device that loads the cart first');
  demo.state.products.find(({ id }) => id === 1002)!.branch.isActive = false;
  demo.state.sessions.set('token', 501);
  const lines = new Map([1002, 1025].map(id => [String(id), { retailerProductId: id, quantity: 1 }]));
  demo.state.carts.set(1, { id: 1, owner: 501, lines });
  await page.addInitScript(() => {
    Object.assign(localStorage, { serverCartId: 1, userLoginData: '{"uid":501,"token":"token","email":""}' });
  });
  await page.goto('/cart/checkout/before');
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('Granny Smith');
  await page.waitForTimeout(1000);
  await dialog.getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL(/\/cart\/checkout\/before/);
  await expect(dialog).toBeHidden();
});

/** Logs a shopper in on a device with a guest's cart. The shopper has another cart at the back end. */
async function logInWithTwoCarts(page: Page, demo: Demo): Promise<void> {
  const line = (retailerProductId: number) =>
    new Map([[String(retailerProductId), { retailerProductId, quantity: 1 }]]);
  demo.state.sessions.set('token', 501);
  demo.state.carts.set(1, { id: 1, owner: 501, lines: line(1050) });
  demo.state.carts.set(2, { id: 2, lines: line(1025) });
  await page.addInitScript(() => {
    localStorage['serverCartId'] = '2';
    localStorage['userLoginData'] = '{"uid":501,"token":"token","email":""}';
  });
}

test('after the login, a shopper can merge their earlier cart with the one filled as a guest', async ({
  page,
  demo,
}) => {
  await logInWithTwoCarts(page, demo);
  await page.goto('/');
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('1 product ');
  await dialog.getByRole('button', { name: 'Merge carts' }).click();
  await expect.poll(() => [...demo.state.carts.keys()]).toEqual([2]);
  expect(quantities(demo)).toEqual([
    [1025, 1],
    [1050, 1],
  ]);
});

test('a shopper who opens the checkout with a link isn’t asked to merge an earlier cart', async ({ page, demo }) => {
  await logInWithTwoCarts(page, demo);
  await page.goto('/cart/checkout/before');
  await expect(page.getByRole('link', { name: 'Next' })).toBeVisible();
  // Gives a dialog time to open once the cart is loaded.
  await page.waitForTimeout(1000);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

test('if the cart can’t be loaded, the checkout shows “Retry”', async ({ page, demo }) => {
  await logInWithTwoCarts(page, demo);
  demo.fail('/carts/2', 500);
  await page.goto('/cart/checkout/before');
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible({ timeout: 20_000 });
  demo.fail('/carts/2', 200);
  await retry.click();
  await expect(retry).toHaveCount(0);
  await expect(page).toHaveURL(/\/cart\/checkout\/before/);
});

for (const [when, isUnderWay] of [
  ['before the product is saved', false],
  ['while the product is being saved', true],
] as const) {
  test(`a reload doesn’t remove a product that was just added to the cart (${when})`, async ({ page, demo }) => {
    await page.goto('/categories/110/products');
    if (isUnderWay) demo.delay('/carts', 1500);
    const sent = isUnderWay && page.waitForRequest(/carts/);
    await add(page, 'Blueberries');
    await sent;
    await tile(page, 'Blueberries').getByRole('button', { name: 'Increase the amount' }).click();
    await page.reload();
    await expect(tile(page, 'Blueberries').locator('.actions')).toContainText('2');
    await page.waitForFunction(() => localStorage['serverCartId']);
    // The interrupted first request may have created another cart, whose id no device knows.
    const own = await page.evaluate(() => Number(localStorage['serverCartId']));
    await expect.poll(() => cartContents(demo, own)).toEqual(['Blueberries 2 units']);
  });
}

test('if saving one product in the cart fails, the shopper can still order the other products', async ({
  page,
  demo,
}) => {
  await page.goto('/categories/110/products');
  await add(page, 'Blueberries');
  await expect.poll(() => cartContents(demo)).toEqual(['Blueberries 1 units']);
  const bad = demo.state.products.find(({ names }) => names[2].short === 'Granny Smith apples')!;
  await page.route(/\/carts/, route =>
    route.request().postData()?.includes(`"retailerProductId":${bad.id}`)
      ? route.fulfill({ status: 500, json: {} })
      : route.continue(),
  );
  await add(page, 'Granny Smith');
  await page.waitForResponse(answer => answer.status() === 500);
  await page.goto('/cart');
  await expect(page.locator('cart-line')).toContainText(['Blueberries']);
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText(String(bad.id), { timeout: 20_000 });
  await dialog.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: /^Checkout/ })).toBeEnabled();
});

test('if the cart can’t be loaded, the cart screen shows “Retry”', async ({ page, demo }) => {
  await page.goto('/categories/110/products');
  await add(page, 'Blueberries');
  await expect.poll(() => cartContents(demo)).toEqual(['Blueberries 1 units']);
  // Waits until the product is saved, because the device shows unsaved products even without the back end.
  await page.waitForFunction(() => localStorage['serverCartId']);
  demo.fail('/carts/9001', 500);
  await page.goto('/cart');
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible({ timeout: 10_000 });
  demo.fail('/carts/9001', 200);
  await retry.click();
  await expect(page.locator('cart-line')).toContainText('Blueberries');
});

test('products that a guest adds in two browser tabs go into the same cart', async ({ page, context, demo }) => {
  const other = await context.newPage();
  for (const tab of [page, other]) await tab.goto('/search/milk');
  await add(page, 'Fresh milk 3%');
  const joined = other.waitForResponse(/carts\/9001/);
  await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 1 units']);
  await joined;
  await add(other, 'Goat’s milk');
  await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 1 units', 'Goat’s milk 1 units']);
  expect(demo.state.carts.size).toBe(1);
});

test('a guest who adds products in two tabs at the same moment gets only one cart', async ({ page, context, demo }) => {
  const other = await context.newPage();
  for (const tab of [page, other]) await tab.goto('/search/milk');
  demo.delay('/carts', 1000);
  await Promise.all([add(page, 'Fresh milk 3%'), add(other, 'Goat’s milk')]);
  await expect.poll(() => cartContents(demo).sort()).toEqual(['Fresh milk 3% 1 units', 'Goat’s milk 1 units']);
  expect(demo.state.carts.size).toBe(1);
});

test('a product added during an outage is saved only once, even if two browser tabs are open', async ({
  page,
  context,
  demo,
}) => {
  await page.goto('/search/milk');
  await add(page, 'Fresh milk 3%');
  // Waits until the product is saved. Otherwise the tile would still show its quantity after the reload, and a tap
  // would only open the buttons that change it.
  await page.waitForFunction(() => localStorage['serverCartId']);
  demo.fail('/carts/9001', 503);
  await page.reload();
  await add(page, 'Fresh milk 3%');
  const other = await context.newPage();
  demo.fail('/carts/9001', 200);
  demo.delay('/carts/9001', 300);
  await Promise.all([page.reload(), other.goto('/search/milk')]);
  await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 2 units']);
  // One tab may have read the cart before the product was added, so its quantity may be outdated.
  for (const tab of [page, other]) {
    await expect(tile(tab, 'Fresh milk 3%').locator('.actions')).toContainText(/\d/);
  }
  await other.reload();
  await expect(tile(other, 'Fresh milk 3%').locator('.actions')).toContainText('2');
  expect(cartContents(demo)).toEqual(['Fresh milk 3% 2 units']);
});

test('products added in two browser tabs during an outage are all in the cart afterwards', async ({
  page,
  context,
  demo,
}) => {
  const other = await context.newPage();
  await page.goto('/search/milk');
  await add(page, 'Fresh milk 3%');
  await page.waitForFunction(() => localStorage['serverCartId']);
  for (const tab of [page, other]) {
    const isRead = tab.waitForResponse(/carts\/9001/);
    await tab.goto('/categories/240/products');
    await isRead;
  }
  demo.fail('/carts/9001', 503);
  await add(page, 'Free-range eggs');
  await add(other, 'Organic eggs');
  // Closes the shop in both tabs by opening another file of the same site.
  for (const tab of [page, other]) await tab.goto('/push-worker.js');
  demo.fail('/carts/9001', 200);
  await page.goto('/cart');
  const eggs = ['Free-range eggs, large, dozen 1 units', 'Organic eggs, six 1 units'];
  await expect.poll(() => cartContents(demo).sort()).toEqual(['Fresh milk 3% 1 units', ...eggs].sort());
});

test('if a link takes a guest to another branch, products not sold there stay in the cart', async ({ page, demo }) => {
  await page.goto('/search/milk');
  await add(page, 'Fresh milk 3%');
  await page.waitForFunction(() => localStorage['serverCartId']);
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!.id;
  demo.state.notSoldAt.set(2, new Set([milk]));
  const answer = page.waitForResponse(/branches\/2\/carts\/9001/);
  await page.goto('/specials?branchId=2');
  await answer;
  expect(cartContents(demo)).toEqual(['Fresh milk 3% 1 units']);
});

test('if the shopper changes the branch in one browser tab, the other tab changes to that branch', async ({
  page,
  context,
  demo,
}) => {
  const goats = demo.state.products.find(({ names }) => names[2].short === 'Goat’s milk')!.id;
  demo.state.notSoldAt.set(1, new Set([goats]));
  await page.goto('/search/milk');
  await add(page, 'Fresh milk 3%');
  await page.waitForFunction(() => localStorage['serverCartId']);
  const other = await context.newPage();
  await other.goto('/');
  await other.evaluate(() => Object.assign(localStorage, { zentaroBranchId: 2, zentaroBranchAreaId: 201 }));
  await other.goto('/search/milk');
  await add(other, 'Goat’s milk');
  const both = ['Fresh milk 3% 1 units', 'Goat’s milk 1 units'];
  await expect.poll(() => cartContents(demo)).toEqual(both);
  const answer = page.waitForResponse(/branches\/2\/carts\/9001/);
  await page.evaluate(() => {
    document.dispatchEvent(new Event('visibilitychange'));
    dispatchEvent(new Event('focus'));
  });
  await answer;
  await expect(tile(page, 'Goat’s milk').locator('.actions')).toContainText('1');
  expect(cartContents(demo)).toEqual(both);
});

test.describe('on a new device', () => {
  test.use({ area: null });

  test('if a link takes a shopper to another branch, products not sold there stay in the cart', async ({
    page,
    demo,
  }) => {
    await shopWithRice(page, demo);
    const rice = cartContents(demo);
    const [line] = [...demo.state.carts.values()][0].lines.values();
    demo.state.notSoldAt.set(2, new Set([line.retailerProductId!]));
    const answer = page.waitForResponse(/branches\/2\/carts\/9001/);
    await page.goto('/specials?branchId=2');
    await answer;
    expect(cartContents(demo)).toEqual(rice);
  });
});

test('after a login on a second device, the shopper can merge the carts of both devices', async ({
  page: phone,
  browser,
  demo,
}) => {
  const data = { username: 'maya@greenbasket.example', password: 'basket123' };
  const session = await phone.request.post(`${demo.url}/retailers/1/sessions?appId=3`, { data });
  const { userId: uid, ...rest } = await session.json();
  const login = JSON.stringify({ uid, ...rest });
  await phone.addInitScript(text => (localStorage['userLoginData'] = text), login);
  await phone.goto('/categories/240/products');
  await add(phone, 'Free-range eggs');
  await expect.poll(() => cartContents(demo)).toEqual(['Free-range eggs, large, dozen 1 units']);

  const tablet = await browser.newPage({ baseURL: demo.url });
  await chooseArea(tablet, 101);
  await tablet.goto('/categories/240/products');
  await add(tablet, 'Organic eggs');
  await tablet.waitForFunction(() => localStorage['serverCartId']);
  await tablet.evaluate(text => (localStorage['userLoginData'] = text), login);
  await tablet.reload();
  await tablet.getByRole('button', { name: 'Merge carts' }).click();
  await expect(tile(tablet, 'Free-range eggs').locator('.actions')).toContainText('1');
  await expect
    .poll(() => cartContents(demo))
    .toEqual(['Organic eggs, six 1 units', 'Free-range eggs, large, dozen 1 units']);

  await phone.reload();
  await expect(tile(phone, 'Organic eggs').locator('.actions')).toContainText('1');
  await tablet.close();
});

test('“Add” puts a product into the cart even while the shopper’s account is still loading', async ({ page, demo }) => {
  await logIn(page, demo);
  demo.delay('/users/501', 5000);
  await page.goto('/search/tomatoes');
  const tile = page.locator('qv-product-tile', { hasText: 'Tomatoes' }).first();
  await tile.getByRole('button', { name: /^Add/ }).click();
  // This button has to replace “Add” before the shopper taps there again.
  await expect(tile.getByRole('button', { name: 'Increase the amount' })).toBeVisible({ timeout: 1000 });
  await tile.getByRole('button', { name: 'kg' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Tomatoes 1 Weight']);
});

test('a product added just before a logout is saved in the shopper’s cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/categories/100/products');
  const add = page.getByRole('button', { name: /^Add [A-Z]/ }).first();
  await add.waitFor();
  await page.waitForLoadState('networkidle');
  const answer = await holdRequests(page, /\/carts\//);
  await add.click();
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect(page.locator('loader')).toBeVisible();
  await answer();
  await expect.poll(() => page.evaluate(() => localStorage['userLoginData'])).toBeUndefined();
  expect(cartContents(demo)).toHaveLength(2);
});

test.describe('in a shop whose carts include the delivery fee for the shopper’s area', () => {
  test.use({ area: null, settings: { includeDeliveryFeeInCart: true } });

  test('a guest who hasn’t chosen an area is asked for it whenever they add a product', async ({ page, demo }) => {
    await page.goto('/categories/100/products');
    const question = page.getByRole('dialog', { name: 'Where shall we bring it?' });
    const add = page.getByRole('button', { name: /^Add/ }).first();
    await add.click();
    await expect.poll(() => cartContents(demo)).toHaveLength(1);
    await question.getByRole('button', { name: 'Close' }).click();
    await expect.poll(() => cartContents(demo)).toEqual([]);
    await page.reload();
    await expect(add).toBeVisible();
    await page.waitForLoadState('networkidle');
    await expect(question).toHaveCount(0);
    await add.click();
    await expect(question).toBeVisible();
  });
});
