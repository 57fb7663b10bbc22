import type { Page, Route } from '@playwright/test';
import { cartContents, expect, clickLink, logIn, test } from './shop.ts';

test('if the shop’s configuration can’t be loaded, the page keeps trying to load it', async ({ page, demo }) => {
  await page.clock.install();
  demo.fail('/configuration', 0);
  await page.goto('/');
  await expect(page.getByText('No Internet connection')).toBeVisible();
  // Stops the timers, so that only “Retry” sends a request.
  await page.clock.pauseAt(await page.evaluate(() => Date.now() + 1000));
  demo.fail('/configuration', 503);
  const asked = page.waitForResponse(/\/configuration/);
  await page.getByRole('button', { name: 'Retry' }).click();
  await asked;
  await page.clock.resume();
  await expect(page.getByText('An error occurred')).toBeVisible();
  demo.fail('/configuration', 200);
  await expect(page.getByRole('img', { name: 'Green Basket' })).toBeVisible();
});

test('if the app’s JavaScript can’t be loaded, “Retry” loads it', async ({ page }) => {
  await page.route('**/main-*.js', route => route.abort(), { times: 1 });
  await page.goto('/');
  await expect(page.getByRole('alert')).toContainText('No Internet connection');
  await page.getByRole('button', { name: 'Retry' }).click();
  await expect(page.getByRole('img', { name: 'Green Basket' })).toBeVisible();
  await expect(page.getByText('No Internet connection')).toHaveCount(0);
});

test.describe('if the back end refuses a request with status 401', () => {
  const device = (page: Page) => page.evaluate(() => ({ ...localStorage }));

  test('a guest still has their cart', async ({ page, demo }) => {
    demo.state.carts.set(7, { id: 7, owner: undefined as never, lines: new Map() });
    demo.fail('/limitations', 401);
    let starts = 0;
    page.on('domcontentloaded', () => starts++);
    const refused = page.waitForResponse(/limitations/);
    await page.goto('/');
    await page.evaluate(() => localStorage.setItem('serverCartId', '7'));
    await refused;
    await page.waitForTimeout(1500);
    expect((await device(page))['serverCartId']).toBe('7');
    expect(starts).toBe(1);
  });

  for (const path of ['/', '/specials?token=old&userId=1']) {
    test(`a logged-in shopper is logged out, but keeps the language and area (at ${path})`, async ({ page, demo }) => {
      demo.fail('/limitations', 401);
      let starts = 0;
      page.on('domcontentloaded', () => starts++);
      await page.addInitScript(() => {
        if (!sessionStorage['loggedIn']) {
          Object.assign(localStorage, { userLoginData: '{"uid":1,"email":"","token":"old"}', zentaroLanguageId: '3' });
        }
        sessionStorage['loggedIn'] = 'once';
      });
      await page.goto(path);
      await expect.poll(() => starts).toBe(2);
      await page.getByRole('alertdialog').getByText('Tu sesión ha caducado. Inicia sesión de nuevo.').waitFor();
      expect(starts).toBe(2);
      const { userLoginData, zentaroBranchAreaId } = await device(page);
      expect([userLoginData, zentaroBranchAreaId]).toEqual([undefined, '101']);
      expect(new URL(page.url()).search).toBe('');
    });
  }
});

test.describe('after a link that contains an expired login', () => {
  const product = (page: Page) => page.getByRole('button', { name: /^Add/ }).first();

  for (const path of ['/?token=old&userId=501', '/specials?token=old&userId=501']) {
    test(`a guest still has their cart (at ${path})`, async ({ page, demo }) => {
      await page.goto('/categories/100/products');
      const saved = page.waitForResponse(/\/carts/);
      await product(page).click();
      await saved;
      const before = cartContents(demo);
      const own = await (await page.waitForFunction(() => localStorage['serverCartId'])).jsonValue();
      await page.goto(path);
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      await expect(page).toHaveURL(path.split('?')[0]);
      await page.waitForLoadState('networkidle');
      expect(before).toHaveLength(1);
      expect(cartContents(demo, Number(own))).toEqual(before);
      expect(await page.evaluate(() => localStorage['serverCartId'])).toBe(own);
    });
  }

  test('another shopper who is logged in on the device stays logged in', async ({ page, demo }) => {
    await logIn(page, demo, 502);
    await page.goto('/');
    await page.waitForLoadState('networkidle');
    const ended = page.waitForResponse(response => response.status() === 401);
    await page.goto('/specials?token=old&userId=501');
    await ended;
    await expect(page).toHaveURL('/specials');
    await page.waitForLoadState('networkidle');
    await expect(page.getByRole('alertdialog')).toBeHidden();
    expect(await page.evaluate(() => JSON.parse(localStorage['userLoginData']).uid)).toBe(502);
  });
});

test('after a new release of the app, opening another screen loads the new version', async ({ page, inApp }) => {
  test.skip(inApp, 'The phone app contains all of its files');
  // Once the home screen is loaded, a worker preloads the files of the other screens.
  const isIdle = page.waitForEvent('worker');
  await page.goto('/');
  await isIdle;
  await page.waitForLoadState('networkidle');
  const released = page.url() + 'about';
  let isNew = false;
  // The old release's files are gone.
  await page.route('**/*.js', route => (isNew ? route.fallback() : route.fulfill({ status: 404, body: '' })));
  const replace = async (route: Route) => {
    isNew = true;
    const response = await route.fetch();
    await route.fulfill({ response, body: (await response.text()).replace(/main-[\w-]+/g, 'main-NEWER') });
  };
  await page.route(released, replace, { times: 1 });
  const opened = page.waitForRequest(request => request.isNavigationRequest() && request.url() === released);
  await clickLink(page, '/about');
  await opened;
  await expect(page).toHaveTitle(/About/i);
  await expect(page.getByText('No Internet connection')).toHaveCount(0);
});
