import type { Page } from '@playwright/test';
import { createRetailer } from '../demo/data/retailer.ts';
import { expect, clickLink, holdRequests, logIn, test } from './shop.ts';

const address = (url: string) => url.replace(/^https?:\/\/[^/]+/, '');

for (const [old, current] of [
  ['/sales?branchId=2', '/specials?branchId=2'],
  ['/about/branches/3', '/retailer/information/3'],
  ['/about/sitemap', '/retailer/sitemap'],
  ['/tags/1/products?inviteId=a%20b', '/product-tags/1/products?inviteId=a%20b'],
  ['/user-edit/premium-loyalty-club?loyaltyClubDriverId=4', '/premium-loyalty-club?loyaltyClubDriverId=4'],
  ['/nowhere/at/all?branchId=2', '/?branchId=2'],
  ['/product-tags/0/products?branchId=2', '/?branchId=2'],
]) {
  test(`the outdated or invalid URL ${old} redirects to ${current}`, async ({ page }) => {
    await page.goto(old);
    await expect(page.locator('#placeholder')).toHaveCount(0);
    await expect.poll(() => address(page.url())).toBe(current);
  });
}

test('a URL with invalid percent-encoding still opens its screen', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/search/50%?filter=%zz');
  await expect(page).toHaveTitle(/^Search/);
});

test('“back” still works after a reload has updated the app', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/specials');
  await expect(page).toHaveURL('/specials');
  // The earlier release stored only the previous URL instead of a list.
  await page.evaluate(() => {
    const { before, ...rest } = history.state;
    history.replaceState({ ...rest, before: before.at(-1) }, '');
  });
  await page.reload();
  await clickLink(page, '/categories');
  await expect(page).toHaveURL('/categories');
  await page.goBack();
  await expect(page).toHaveURL('/specials');
});

test('a guest who opens a link to a shopping list is asked to log in', async ({ page }) => {
  await page.goto('/shop-lists/7?branchId=1');
  await expect(page.getByRole('dialog')).toBeVisible();
  const { pathname, searchParams } = new URL(page.url());
  expect(pathname).toBe('/');
  expect(searchParams.get('loginDialogRetState')).toBe('app.myShoppingLists.shoppingList');
  expect(JSON.parse(searchParams.get('loginDialogRetStateParams')!)).toEqual({ branchId: '1', listId: 7 });
});

test('a tapped link still opens if the page reloads before the link’s screen has loaded', async ({ page, demo }) => {
  await logIn(page, demo);
  const readShopper = await holdRequests(page, /\/users\/501\?/);
  await page.goto('/');
  await page.locator('home-block').first().waitFor();
  // When the app finds out about the new loyalty card, it reloads the page.
  demo.state.shoppers.find(({ id }) => id === 501)!.loyaltyClubCardId = '70110000501';
  await page.route(/\/specials-.*\.js$/, () => undefined, { times: 1 });
  await clickLink(page, '/specials');
  await readShopper();
  await expect(page).toHaveTitle(/^Specials/);
  await page.goBack();
  await expect(page.locator('home-block').first()).toBeVisible();
});

test('leaving the specials while the shop’s configuration is loading causes no error', async ({ page }) => {
  const answer = await holdRequests(page, /\/configuration/);
  await page.goto('/specials');
  await page.locator('qv-specials').waitFor();
  await clickLink(page, '/about');
  await expect(page.locator('qv-specials')).toHaveCount(0);
  await answer();
});

test('the title of the page names the current screen or product, and the shop', async ({ page, demo }) => {
  await page.goto('/specials');
  await expect(page).toHaveTitle('Specials | Green Basket');
  await expect(page.locator('meta[name=description]')).toHaveAttribute('content', /^Fresh groceries/);
  await expect(page.locator('body')).toHaveClass(/\bsales\b/);
  Object.assign(demo.state.retailer, { metaTitle: null, title: null });
  await page.goto('/?product=1001');
  await expect(page).toHaveTitle(/^\w.+ \| Green Basket$/);
});

test('if a screen can’t be loaded, an alert appears and the current screen stays open', async ({ page, demo }) => {
  demo.delay('/configuration', 2000);
  await page.goto('/');
  await page.waitForLoadState('load');
  await page.context().setOffline(true);
  // The browser's own dialog blocks the page until it is closed.
  const said = page.waitForEvent('dialog').then(dialog => dialog.accept().then(() => dialog.message()));
  await clickLink(page, '/specials');
  expect(await said).toBe('No Internet connection');
  expect(address(page.url())).toBe('/');
});

test('a screen opens even if its code fails to load twice', async ({ page }) => {
  await page.route('**/later.js', route => route.abort());
  await page.goto('/');
  let failures = 0;
  await page.route(/\/specials-[^/]+\.js/, route => (failures++ < 2 ? route.abort() : route.continue()));
  await clickLink(page, '/specials');
  await expect(page).toHaveURL(/\/specials$/);
  await expect(page.getByRole('main')).toContainText('For the barbecue');
  expect(failures).toBe(3);
});

test('the cart opens even while offline, because its code was loaded in advance', async ({ page, inApp }) => {
  test.skip(inApp, 'The phone has all files of the app');
  await page.goto('/');
  const areKept = async () => {
    const { likely } = (await (await fetch('/later.json')).json()) as { likely: string[] };
    const look = (file: string) => fetch(file, { cache: 'only-if-cached', mode: 'same-origin' });
    return Promise.all(likely.map(look)).then(
      () => true,
      () => false,
    );
  };
  await expect.poll(() => page.evaluate(areKept)).toBe(true);
  await page.context().setOffline(true);
  await clickLink(page, '/cart');
  await expect(page).toHaveURL(/\/cart$/);
});

test.describe('while the screen of a tapped link is loading', () => {
  test.beforeEach(async ({ page }) => {
    await page.goto('/');
    await clickLink(page, '/terms-and-conditions');
    await expect(page).toHaveTitle(/^Terms/);
    // The earlier a request, the later its response.
    let ms = 3000;
    await page.route('**/*.js', async route => {
      await new Promise(resolve => setTimeout(resolve, (ms = Math.max(ms - 500, 0))));
      await route.continue().catch(() => undefined);
    });
    await clickLink(page, '/specials');
  });

  const stays = async (page: Page, path: string, text: string) => {
    const isThere = async () => {
      await expect(page.getByRole('main')).toContainText(text);
      expect(address(page.url())).toBe(path);
    };
    await isThere();
    await page.waitForTimeout(3500);
    await isThere();
  };

  test('a tap on another link opens the other link’s screen instead', async ({ page }) => {
    await clickLink(page, '/about');
    await stays(page, '/about', 'forty growers');
    await clickLink(page, '/specials');
    await stays(page, '/specials', 'For the barbecue');
  });

  test('the link still works if the shopper taps it again', async ({ page }) => {
    await clickLink(page, '/terms-and-conditions');
    await clickLink(page, '/specials');
    await stays(page, '/specials', 'For the barbecue');
  });

  test('“back” opens the previous screen instead', async ({ page }) => {
    await page.goBack();
    await stays(page, '/', 'Strawberries');
    await page.goForward();
    await stays(page, '/terms-and-conditions', 'Prices hold');
  });
});

test.describe('while the previous screen is loading after “back”', () => {
  // The phone app contains all scripts, so no screen is slow to load there.
  test.use({ inApp: false });
  let code: Promise<unknown>;

  test.beforeEach(async ({ page }) => {
    // Prevents preloading.
    await page.route(/later\.js/, route => route.abort());
    await page.goto('/');
    await page.evaluate(() =>
      ['/specials', '/'].forEach((path, i) => history.pushState({ position: i + 1 }, '', path)),
    );
    await page.reload();
    await expect(page.getByRole('main')).toContainText('Strawberries');
    await page.route(/specials.*\.js/, async route => {
      await new Promise(resolve => setTimeout(resolve, 2000));
      await route.continue();
    });
    code = page.waitForResponse(/specials.*\.js/);
    await page.evaluate(() => history.back());
    await expect.poll(() => address(page.url())).toBe('/specials');
  });

  test.afterEach(async ({ page }) => {
    await code;
    await page.waitForTimeout(1000);
    expect(address(page.url())).toBe('/');
    await expect(page.locator('qv-home')).toBeVisible();
    await expect(page.locator('qv-specials')).toHaveCount(0);
  });

  test('a second “back” goes back one more screen', async ({ page }) => {
    await page.evaluate(() => history.back());
    await expect.poll(() => address(page.url())).toBe('/');
  });

  test('a link to the current screen cancels “back”', async ({ page }) => {
    await clickLink(page, '/');
    await expect.poll(() => page.evaluate(() => history.state.position)).toBe(2);
  });
});

test('submitting an empty search returns to the screen where the shopper began to search', async ({ page }) => {
  await page.goto('/');
  await clickLink(page, '/specials');
  await expect(page).toHaveTitle(/^Specials/);
  const field = page.locator('app-header input');
  for (const [text, path] of [
    ['milk', '/search/milk'],
    ['rice', '/search/rice'],
    ['', '/specials'],
  ]) {
    await field.fill(text);
    await field.press('Enter');
    await expect.poll(() => address(page.url())).toBe(path);
    // Without the focus, the phone's keyboard closes.
    await expect(field).not.toBeFocused();
  }
});

test('after a logout, “back” skips the screens that require a login', async ({ page, demo, inApp }) => {
  test.skip(inApp, 'The phone’s back button closes the app on the home screen');
  demo.state.sessions.set('token', 501);
  await page.addInitScript(() => {
    sessionStorage['login'] ??= localStorage['userLoginData'] = '{"uid":501,"token":"token","email":""}';
  });
  await page.goto('/');
  for (const path of ['/specials', '/shop-lists', '/orders-history']) {
    await clickLink(page, path);
    await expect.poll(() => address(page.url())).toBe(path);
  }
  await page.locator('app-header button:has([href="#ms-menu"])').tap();
  await page.getByText('Log out').tap();
  await expect(page.getByRole('dialog').getByLabel('Email')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await page.goBack();
  await expect(page).toHaveURL(/\/specials$/);
  await page.goBack();
  await expect.poll(() => address(page.url())).toBe('/');
  await expect(page.getByRole('dialog')).toHaveCount(0);
});

for (const [kind, start, path, end] of [
  ['the specials stay open', '/about', '/specials', '/specials'],
  ['a category stays open', '/categories/100/products', '/categories/200/products', '/categories/200/products'],
  ['the order history closes', '/about', '/orders-history', '/'],
]) {
  test(`a logout closes only screens that require a login (${kind})`, async ({ page, demo }) => {
    await logIn(page, demo, 503);
    await page.goto(start);
    const answer = await holdRequests(page, /sessions\/session/);
    await page.getByRole('button', { name: 'Side menu' }).tap();
    await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
    await clickLink(page, path);
    await expect(page).toHaveURL(path);
    await answer();
    await expect.poll(() => page.evaluate(() => localStorage['userLoginData'])).toBeUndefined();
    await page.waitForTimeout(500);
    expect(new URL(page.url()).pathname).toBe(end);
  });
}

test('an alert appears if the logout fails', async ({ page, demo }) => {
  await logIn(page, demo, 503);
  await page.goto('/specials');
  demo.fail('/sessions/session', 500);
  await page.getByRole('button', { name: 'Side menu' }).tap();
  await page.getByRole('dialog', { name: 'Menu' }).getByText('Log out').tap();
  await expect(page.getByRole('alertdialog')).toContainText('An error occurred');
  await page.waitForTimeout(500);
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL('/specials');
});

test.describe('in a shop whose URLs contain the language', () => {
  test.skip(({ inApp }) => inApp, 'Only web shops have it there');
  test.use({ mobileData: { retailer: createRetailer({ shouldUseMultiLanguageURLPath: true }, { culture: 'en' }) } });

  test('the shop appears in the language of the URL', async ({ page }) => {
    await page.goto('/he/sales?branchId=1');
    await expect(page).toHaveURL(/\/he\/specials\?branchId=1$/);
    await expect(page).toHaveTitle(/^מבצעים \| /);
    await expect(page.locator('html')).toHaveAttribute('dir', 'rtl');
    await clickLink(page, '/cart');
    await expect(page).toHaveURL(/\/he\/cart\?branchId=1$/);
    await expect(page.locator('link[hreflang=fr]')).toHaveAttribute('href', /\/fr\/cart$/);
    await clickLink(page, '/en/about');
    await expect(page).toHaveTitle(/^About us/);
    await expect(page).toHaveURL('/en/about');
    await clickLink(page, '/en/');
    await expect(page).toHaveURL('/en/');
    await clickLink(page, '/he/specials');
    await expect(page).toHaveTitle(/^מבצעים \| /);
  });

  test.describe('to a visitor without an area', () => {
    const settings = { shouldUseMultiLanguageURLPath: true, chooseAreaOnEnterSite: true };
    test.use({ area: null, mobileData: { retailer: createRetailer(settings, { culture: 'en' }) } });

    test('the area dialog appears in the language of the URL', async ({ page }) => {
      await page.goto('/he/categories/200/products');
      await expect(page.getByRole('dialog')).toContainText('לאן להביא');
    });
  });

  for (const [start, menu, choice, end, title] of [
    ['/he/specials', 'שינוי שפה', 'English', '/en/specials', /^Specials \| /],
    ['/specials', 'Change language', 'עברית', '/he/specials', /^מבצעים \| /],
    ['/', 'Change language', 'עברית', '/he/', /^Green Basket/],
  ] as const) {
    test(`choosing another language changes the URL (from ${start} to ${end})`, async ({ page }) => {
      await page.goto(start);
      await page.locator('app-header button:has([href="#ms-menu"])').tap();
      await page.getByText(menu).tap();
      await page.getByLabel(choice).tap();
      await expect.poll(() => address(page.url())).toBe(end);
      await expect(page).toHaveTitle(title);
      await page.reload();
      await expect(page).toHaveTitle(title);
    });
  }

  test('if the language changes while a screen is loading, the screen’s URL has the new language', async ({ page }) => {
    await page.goto('/he/specials');
    await page.locator('app-header button:has([href="#ms-menu"])').tap();
    await page.getByText('שינוי שפה').tap();
    const english = page.getByLabel('English');
    await english.waitFor();
    let ms = 0;
    await page.route('**/*.js', async route => {
      await new Promise(resolve => setTimeout(resolve, (ms = Math.min(ms + 1000, 3000))));
      await route.continue();
    });
    await english.tap();
    await clickLink(page, '/about');
    await expect(page).toHaveTitle(/^About us/);
    await expect.poll(() => address(page.url())).toBe('/en/about');
  });

  test('changing the language translates an open dialog, and keeps the typed text', async ({ page }) => {
    await page.goto('/en/specials');
    const menu = page.locator('app-header button:has([href="#ms-menu"])');
    const answer = await holdRequests(page, /\/he-[^/]*\.js$/);
    await menu.tap();
    await page.getByText('Change language').tap();
    await page.getByLabel('עברית').tap();
    await clickLink(page, '/about');
    await menu.tap();
    await page.getByRole('button', { name: 'Change Area' }).tap();
    const area = page.locator('#area');
    await area.fill('Haifa');
    await answer();
    const dialog = page.getByRole('dialog');
    await expect(dialog.getByRole('heading')).toHaveText('שינוי אזור');
    await expect(area).toHaveValue('Haifa');
    await dialog.getByRole('button', { name: 'סגירה' }).tap();
    await expect.poll(() => address(page.url())).toBe('/he/about');
  });

  test('a URL without a language opens the shop in the retailer’s language', async ({ page }) => {
    await page.addInitScript(() => (localStorage['zentaroLanguageId'] = '1'));
    await page.goto('/specials');
    await expect(page).toHaveTitle(/^Specials \| /);
    await expect(page.locator('html')).toHaveAttribute('dir', 'ltr');
  });
});

test('in the phone app, URLs with a “#” open screens and dialogs', async ({ page }) => {
  const shown = () => page.evaluate(() => location.href.slice(location.origin.length));
  await page.addInitScript(() =>
    Object.assign(window, { qv: { shellHost: '127.0.0.1' }, nativeShell: { platform: 'android', osVersion: '14' } }),
  );
  await page.goto('/#/specials?externalCart=1001,12');
  await expect(page.getByRole('dialog')).toContainText('12');
  await page.getByRole('dialog').getByLabel('Close').click();
  await expect.poll(shown).toBe('/#/specials');
  await clickLink(page, '/cart?externalCart=1001,13');
  await expect(page.getByRole('dialog')).toContainText('13');
  expect(await shown()).toBe('/#/cart?externalCart=1001%2C13');
  await page.goBack();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(page).toHaveTitle(/^Specials/);
  await clickLink(page, '#/about');
  await expect(page).toHaveTitle(/^About us/);
});
