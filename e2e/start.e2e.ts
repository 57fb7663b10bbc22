import type { Page } from '@playwright/test';
import { fakeShell, pressBack } from './phone.ts';
import { cartContents, expect, clickLink, holdRequests, collectQueries, test } from './shop.ts';

const notice = (page: Page) => page.getByRole('alertdialog');
const stored = (page: Page, key: string) => page.evaluate(name => localStorage.getItem(name), key);

/** Passes a link such as "xshopapp://cart" to the app, as the phone does when the shopper taps it anywhere. */
const openLink = (page: Page, link: string) =>
  page.evaluate(url => (globalThis as unknown as { handleOpenURL(url: string): void }).handleOpenURL(url), link);

test('a new visitor sees the shop without any dialog', async ({ page }) => {
  await page.goto('/');
  await expect(page).toHaveTitle(/Green Basket/);
  await expect.poll(() => stored(page, 'approvedCookies')).toContain('"_usedStrategy":"allowAll"');
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

const LOGIN = '{"uid":501,"token":"token","email":""}';
const PRODUCTS = /\/branches\/1\/products$/;
const SPECIALS = /\/1\/specials$/;
for (const { address, login, asks } of [
  { address: '/', asks: [/\/home-page-components$/, SPECIALS, PRODUCTS] },
  { address: '/', login: LOGIN, asks: [/\/home-page-components$/, SPECIALS, PRODUCTS] },
  { address: '/search/sweet%20potatoes?utm_source=mail', asks: [PRODUCTS] },
  { address: '/categories/110/products', login: LOGIN, asks: [/\/tree$/, /\/1\/categories\/110\/products$/] },
  { address: '/specials', asks: [SPECIALS] },
  { address: '/specials/5001', asks: [/\/1\/specials\/5001$/] },
  { address: '/?special=5001', asks: [/\/1\/specials\/5001$/, PRODUCTS] },
  { address: '/?product=1001', asks: [/\/products\/1001$/, SPECIALS] },
]) {
  const visitor = login ? 'a shopper' : 'a guest';
  test(`the app doesn’t repeat requests that index.html has sent (${visitor} at ${address})`, async ({
    page,
    demo,
    inApp,
  }) => {
    test.skip(inApp, 'The phone app contains its script');
    demo.state.sessions.set('token', 501);
    // Delays the app's script until index.html has sent all requests for the first screen.
    const list = page.waitForRequest(request => asks.at(-1)!.test(new URL(request.url()).pathname));
    await page.route(/\/main-.*\.js$/, route => list.then(() => route.continue()));
    if (login) await page.addInitScript(text => (localStorage['userLoginData'] = text), login);
    const asked = [/\/configuration$/, ...asks].map(path => collectQueries(page, path));
    await page.goto(address);
    await expect(page.locator('#main').locator('[id^="product_line_"], qv-special-tile').first()).toBeVisible();
    expect(asked.map(queries => queries.filter(({ from = '0' }) => from === '0').length)).toEqual(asked.map(() => 1));
  });
}

test('if a link to a product fails to load, “Retry” opens the product', async ({ page, demo }) => {
  demo.fail('/products/1001', 503);
  await page.goto('/?product=1001');
  await expect(notice(page)).toContainText('Something went wrong');
  demo.fail('/products/1001', 200);
  await notice(page).getByRole('button', { name: 'Retry' }).click();
  await expect(page.locator('product-page')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(page).toHaveURL('/');
  await expect(page.locator('#main [id^="product_line_"]').first()).toBeVisible();
  await expect(page.locator('#placeholder')).toHaveCount(0);
});

test('a link to a special opens it once the shop’s configuration can be loaded', async ({ page, demo }) => {
  demo.fail('/configuration', 503);
  await page.goto('/?special=5001');
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  // The app repeats the request for the configuration by itself.
  demo.fail('/configuration', 200);
  await expect(page.getByRole('dialog').locator('[id^="product_line_"]').first()).toBeVisible({ timeout: 30_000 });
});

test('the home screen’s products are requested only once, even if responses are slow', async ({ page, demo }) => {
  demo.delay('/home-page-components', 2000);
  const asked = [/\/branches\/1\/products$/, /\/1\/specials$/].map(path => collectQueries(page, path));
  await page.goto('/');
  await expect(page.locator('[id^="product_line_"]').first()).toBeVisible();
  expect(asked.map(queries => queries.filter(({ from = '0' }) => from === '0').length)).toEqual([1, 1]);
});

test('for Hebrew, the page runs from right to left even before the app starts', async ({ page }) => {
  await page.addInitScript(() => (localStorage['zentaroLanguageId'] ??= '1'));
  await page.route(/\/main-.*\.js$/, () => undefined);
  await page.goto('/', { waitUntil: 'commit' });
  await expect(page.locator('#placeholder')).toHaveCSS('direction', 'rtl');
});

test('the URL parameter “lang” sets the language', async ({ page }) => {
  await page.goto('/?lang=he');
  await expect(page.locator('html')).toHaveAttribute('dir', 'rtl');
  expect(page.url()).toContain('lang=he');
});

test.describe('if the shop asks for consent to cookies', () => {
  test.use({ retailer: { isCookieWallEnabled: true }, settings: { onOpenSiteAlertText: '<b>Open on Sunday</b>' } });
  const wall = (page: Page) => page.getByRole('dialog');

  test('the cookie dialog opens at each start until the shopper accepts cookies', async ({ page }) => {
    // As content blockers do.
    await page.route(/cookie[^/]*\.js/, route => route.abort());
    await page.goto('/');
    await expect(wall(page)).toContainText('We use cookies');
    await expect(notice(page)).toHaveCount(0);
    expect(await stored(page, 'approvedCookies')).toBeNull();
    await page.keyboard.press('Escape');
    await expect(notice(page)).toContainText('Open on Sunday');
    expect(await stored(page, 'approvedCookies')).toBe('null');

    await page.reload();
    await wall(page).getByText('Set up my cookies').click();
    await wall(page).getByLabel('Marketing').check();
    await wall(page).getByText('Accept', { exact: true }).click();
    await expect(notice(page)).toBeVisible();
    const record = JSON.parse((await stored(page, 'approvedCookies'))!);
    expect(record).toEqual({
      marketing: true,
      googleAnalytics: true,
      _usedStrategy: 'cookieWall',
      _time: expect.any(String),
    });
    await page.reload();
    await expect(notice(page)).toContainText('Open on Sunday');
    await expect(wall(page)).toHaveCount(0);
  });

  test('“Accept all cookies” takes effect even if the page reloads at once', async ({ page }) => {
    await page.goto('/');
    const accept = wall(page).getByRole('button', { name: 'Accept all cookies' });
    const kept = await accept.evaluate((button: HTMLElement) => (button.click(), localStorage['approvedCookies']));
    expect(kept).toContain('"marketing":true');
    await page.reload();
    await expect(notice(page)).toContainText('Open on Sunday');
  });
});

test.describe('if the retailer’s notice contains a link', () => {
  const onOpenSiteAlertText =
    '<a href="/specials">See our specials</a> <a href="/specials" target="_blank">In a new window</a>';
  test.use({ settings: { onOpenSiteAlertText } });

  const follow = async (page: Page, name: string) => {
    await page.goto('/');
    await notice(page).getByRole('link', { name }).click();
    await expect(page.getByRole('heading', { name: 'Specials' })).toBeVisible();
    await expect(notice(page)).toHaveCount(0);
  };

  test('the link closes the notice and opens its screen', ({ page }) => follow(page, 'See our specials'));

  for (const name of ['See our specials', 'In a new window']) {
    test(`the link “${name}” does so in the phone app, too`, async ({ page }) => {
      await fakeShell(page);
      await follow(page, name);
    });
  }
});

test.describe('if the page was left open overnight', () => {
  test.use({ settings: { onOpenSiteAlertText: 'Open on Sunday' } });
  const MILK = '/categories/211/products';
  const search = async (page: Page) => {
    await notice(page).getByRole('button', { name: 'OK' }).click();
    await page.getByRole('searchbox').fill('bread');
    await page.keyboard.press('Enter');
    await expect(page.getByRole('heading', { name: 'Results for “bread”' })).toBeVisible();
    await clickLink(page, MILK);
  };

  for (const [how, leave] of [
    ['after a search', search],
    ['with the retailer’s notice still open', (page: Page) => expect(notice(page)).toContainText('Open on Sunday')],
  ] as const) {
    test(`the page shows the new prices in the morning (${how})`, async ({ page, demo }) => {
      await page.clock.install();
      await page.goto(MILK);
      await leave(page);
      const milk = page.locator('#main qv-product-tile', { hasText: 'Fresh milk 3%' });
      await expect(milk).toContainText('6.90');
      demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!.branch!.regularPrice = 9.9;
      // The code that updates an old page may not be loaded yet, so try several times.
      await expect(async () => {
        await page.clock.fastForward('13:00:00');
        await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
        await expect(milk).toContainText('9.90', { timeout: 3000 });
      }).toPass();
    });
  }
});

for (const { status, closedSiteText, text } of [
  { status: 0, closedSiteText: '  ', text: 'The site is undergoing maintenance' },
  { status: undefined, closedSiteText: '<b>Back at {{1+1}}</b>', text: 'Back at {{1+1}}' },
  { status: 3, closedSiteText: '', text: 'this service is no longer available' },
]) {
  test.describe(`if the shop is closed with the message “${text}”`, () => {
    test.use({ retailer: { status }, settings: { closedSiteText }, area: null });

    test('the message can’t be closed', async ({ page }) => {
      await page.goto('/?product=1001&addRecipeIngredients=304');
      await expect(notice(page)).toContainText(text);
      await page.keyboard.press('Escape');
      await page.mouse.click(200, 50);
      await page.waitForTimeout(300);
      await expect(notice(page)).toBeVisible();
      await expect(page.locator('product-page')).toHaveCount(0);
      expect(await stored(page, 'serverCartId')).toBeNull();
    });
  });
}

test.describe('if the shop consists only of a landing page', () => {
  test.use({ retailer: { status: 5 } });

  test('every URL redirects to the landing page', async ({ page }) => {
    // The phone app redirects to the landing page of the web shop, which is on another host.
    const body = '<h1>The club</h1>';
    await page.route('https://*/lp/**', route => route.fulfill({ contentType: 'text/html', body }));
    await page.goto('/specials?branchId=2');
    await expect(page).toHaveURL(/\/lp\/loyalty\?branchId=2$/);
    await expect(page.getByRole('heading')).toContainText('club');
  });
});

test.describe('if the shop is for registered shoppers only', () => {
  test.use({ retailer: { status: 1 }, settings: { onOpenSiteAlertText: 'News for shoppers' } });

  test('guests see only the login dialog', async ({ page }) => {
    await page.goto('/');
    await expect(page).toHaveURL(/loginOrRegister=1/);
    await page.getByRole('dialog').getByLabel('Email').waitFor();
    await expect(page.getByRole('dialog').getByLabel('Back')).toHaveCount(0);
    await page.keyboard.press('Escape');
    await page.goto('/specials');
    await page.getByRole('dialog').getByLabel('Email').waitFor();
    await expect(page).toHaveURL(/loginOrRegister=1/);
    await expect(notice(page)).toHaveCount(0);
  });

  test('a link that resets the password works without a login', async ({ page }) => {
    await page.goto('/?resetPasswordCode=1&email=a@b.example&loginOrRegister=1');
    await expect(page).toHaveURL(/\/forgotten-password\?resetPasswordCode=1&email=/);
    await expect(page).toHaveTitle(/Password reset/);
    await expect(page.getByRole('dialog')).toHaveCount(0);
  });
});

test.describe('if the shop is for organisations only', () => {
  test.use({ retailer: { status: 4 } });

  test('a shopper who belongs to no organisation sees an alert, and has to log out', async ({ page, demo }) => {
    demo.state.sessions.set('token', 501);
    await page.addInitScript(() => {
      if (!sessionStorage['in']) localStorage['userLoginData'] = '{"uid":501,"token":"token","email":""}';
      sessionStorage['in'] = true;
    });
    await page.goto('/');
    await expect(page.getByRole('alertdialog')).toContainText('this website is for organization users only');
    await page.getByRole('button', { name: 'Log out' }).click();
    await expect.poll(() => stored(page, 'userLoginData')).toBeNull();
  });
});

test.describe('if the shop has several retailers', () => {
  const retailers = [1, 2].map(id => ({ id, branches: [], settings: {} }));
  test.use({ mobileData: { multiRetailers: { is: false, retailers } } });

  test('the current retailer’s shop still works if a link to another retailer fails', async ({ page, demo }) => {
    demo.fail('/frontend/2', 500, { error: 'Not now' });
    await page.goto('/?retailerId=2');
    await expect(notice(page)).toContainText('Not now');
    await page.getByRole('button', { name: 'OK' }).click();
    await page.getByRole('button', { name: 'Side menu' }).tap();
    await expect(page.getByRole('dialog', { name: 'Menu' })).toBeVisible();
  });

  test('a link to another retailer reloads the page only once, and keeps an invitation', async ({ page }) => {
    let loads = 0;
    page.on('request', request => void (loads += Number(request.isNavigationRequest())));
    await page.goto('/?retailerId=2&inviteId=7&promotionId=3');
    await expect.poll(() => loads).toBe(2);
    await expect(page).toHaveTitle(/Green Basket/);
    await page.waitForTimeout(500);
    expect(loads).toBe(2);
    expect(await stored(page, 'inviteId')).toBe('7');
  });
});

test('opening an invitation link stores the inviter’s id on the device', async ({ page }) => {
  await page.goto('/?inviteId=7&promotionId=3&branchId=1');
  await expect(page).toHaveURL(/\/\?branchId=1$/);
  expect([await stored(page, 'inviteId'), await stored(page, 'promotionId')]).toEqual(['7', '3']);
});

test.describe('in the phone app', () => {
  test.use({ mobileData: { appId: 'x.Shop.App' } });

  test('a tap on a notification opens the special that it announces', async ({ page }) => {
    const calls = await fakeShell(page, 'ios');
    const token = page.waitForRequest(/apptokens/);
    await page.goto('/');
    expect((await token).postDataJSON()).toEqual({ serviceId: 3, service: 'APN', appToken: 'token-1' });
    await expect.poll(calls, { timeout: 10_000 }).toContain('tracking');
    expect((await calls()).filter(each => each === 'push' || each === 'tracking')).toEqual(['push', 'tracking']);
    const receive = (data: object) =>
      page.evaluate(additionalData => {
        (globalThis as unknown as { receive(message: object): void }).receive({ additionalData });
      }, data);
    await receive({ specialId: 5001, foreground: true });
    await expect(page).toHaveURL(/\/$/);
    await receive({ specialId: 5001 });
    await expect(page).toHaveURL(/\/specials\/5001$/);
    // This special no longer exists, so an alert appears.
    await receive({ specialId: 5 });
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(/\/specials$/);
  });

  test('a link such as “xshopapp://specials” opens that screen of the app', async ({ page }) => {
    await fakeShell(page);
    await page.addInitScript(() => {
      const shell = globalThis as unknown as { handleOpenURL(url: string): void };
      addEventListener('load', () => shell.handleOpenURL('xshopapp://specials'));
    });
    await page.goto('/');
    await expect(page).toHaveURL(/\/specials$/);
    await openLink(page, 'other://cart');
    await openLink(page, 'xshopapp://categories');
    await expect(page).toHaveURL(/\/categories$/);
    await page.evaluate(() => localStorage.setItem('zentaroDeepLinkReload', '1'));
    await page.reload();
    await expect.poll(() => stored(page, 'zentaroDeepLinkReload')).toBeNull();
    await expect(page).toHaveURL(/\/categories$/);
  });

  test('opening a link such as “xshopapp://?inviteId=7” stores the inviter’s id', async ({ page }) => {
    await fakeShell(page);
    await page.goto('/');
    await openLink(page, 'xshopapp://specials?inviteId=7&promotionId=3');
    await expect(page).toHaveURL(/\/specials$/);
    expect([await stored(page, 'inviteId'), await stored(page, 'promotionId')]).toEqual(['7', '3']);
  });

  test('the back button closes an alert, then the screen, and finally the app', async ({ page }) => {
    const calls = await fakeShell(page);
    let fail!: () => void;
    const isTime = new Promise<void>(resolve => (fail = resolve));
    await page.route(/branches\/1\/specials\?/, async route => {
      await isTime;
      await route.fulfill({ status: 400, json: { error: 'Not now' } });
    });
    await page.goto('/');
    await clickLink(page, '/specials');
    await expect(page).toHaveURL(/\/specials$/);
    fail();
    await expect(notice(page)).toBeVisible();
    await pressBack(page);
    await expect(notice(page)).toHaveCount(0);
    await expect(page).toHaveURL(/\/specials$/);
    await pressBack(page);
    await expect(page).toHaveURL(/\/$/);
    expect(await calls()).not.toContain('exit');
    await pressBack(page);
    await expect.poll(calls).toContain('exit');
  });

  test('if the app is too old, the shopper has to update it', async ({ page, demo }) => {
    await fakeShell(page);
    demo.state.mustUpdate = true;
    await page.goto('/');
    await expect(notice(page)).toContainText('A new Green Basket is here');
    await pressBack(page);
    await page.waitForTimeout(300);
    await expect(notice(page)).toBeVisible();
    await expect(notice(page).getByRole('button')).toHaveText('Update');
  });

  test.describe('if the shopper has chosen no delivery area yet', () => {
    test.use({ area: null });

    test('adding a product opens a dialog that asks for the delivery area', async ({ page }) => {
      await fakeShell(page);
      const answer = await holdRequests(page, /check-force-update/);
      await page.goto('/categories/100/products');
      await page.getByRole('button', { name: /^Add/ }).first().click();
      await answer();
      await expect(page.getByRole('dialog').getByRole('heading')).toHaveText('Where shall we bring it?');
    });

    test('the dialog for the delivery area doesn’t open again after the shopper’s choice', async ({ page, demo }) => {
      await fakeShell(page);
      const answer = await holdRequests(page, /check-force-update/);
      await page.goto('/');
      await page
        .getByRole('button', { name: /^Add [A-Z]/ })
        .first()
        .click();
      await page.getByRole('button', { name: 'Choose your delivery area' }).click();
      const dialog = page.getByRole('dialog');
      await dialog.waitFor();
      await answer();
      await dialog.getByRole('combobox').fill('Tel');
      await page.getByRole('option', { name: 'Tel Aviv' }).first().click();
      await dialog.getByRole('button', { name: 'Choose' }).click();
      await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
      await expect(dialog).toHaveCount(0);
      await page.waitForTimeout(500);
      await expect(dialog).toHaveCount(0);
      await expect.poll(() => cartContents(demo)).toHaveLength(1);
    });
  });

  test('the shop still works if the check for app updates fails', async ({ page, demo }) => {
    await fakeShell(page);
    demo.fail('/check-force-update', 500, { error: 'Later' });
    const checked = page.waitForResponse(/check-force-update/);
    await page.goto('/');
    await checked;
    await page.getByRole('button', { name: 'Side menu' }).tap();
    await expect(page.getByRole('dialog', { name: 'Menu' })).toBeVisible();
  });
});

test('the app ignores messages from frames of other websites', async ({ page }) => {
  await page.goto('/');
  await expect(page.getByRole('banner')).toBeVisible();
  const say = (name: string, sandbox?: string) =>
    page.evaluate(
      async ([name, mark]) => {
        const frame = document.createElement('iframe');
        if (mark) frame.setAttribute('sandbox', mark);
        frame.srcdoc = `<script>parent.postMessage({ name: "${name}" }, "*")</script>`;
        document.body.append(frame);
        await new Promise(resolve => setTimeout(resolve, 500));
      },
      [name, sandbox],
    );
  const body = page.locator('body');
  // The app may not listen to messages yet, so send this one until it has an effect.
  await expect(async () => {
    await say('keyboard.open');
    await expect(body).toHaveClass(/keyboard-shown/, { timeout: 500 });
  }).toPass();
  await say('keyboard.close', 'allow-scripts');
  await expect(body).toHaveClass(/keyboard-shown/);
  await say('keyboard.close');
  await expect(body).not.toHaveClass(/keyboard-shown/);
});
