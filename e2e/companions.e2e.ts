import type { Page } from '@playwright/test';
import { createRetailer } from '../demo/data/retailer.ts';
import { fakeShell } from './phone.ts';
import { clickLink, expect, logIn, test } from './shop.ts';

/** Adds settings to `window.qv`, as the start page of a shop does. */
const setPageSettings = (page: Page, settings: object) =>
  page.addInitScript(value => {
    const shop = window as unknown as { qv?: object };
    shop.qv = Object.assign(shop.qv ?? {}, value);
  }, settings);

test.describe('in a shop with an accessibility bar', () => {
  test.use({ retailer: { isAccessibilityOn: true } });

  test('the bar moves from the left to the right if the shopper changes the language to Hebrew', async ({ page }) => {
    await page.goto('/');
    const strip = page.locator('#NagishLiBarStrip');
    await expect(strip).toHaveAccessibleName('Accessibility component');
    const left = async () => (await page.locator('#NagishLiBar').boundingBox())!.x;
    await expect(strip).toHaveAttribute('aria-expanded', 'false');
    expect(await left()).toBe(0);
    const [bar, footer] = [await strip.boundingBox(), await page.locator('#footer').boundingBox()];
    expect(bar!.y + bar!.height).toBeLessThanOrEqual(footer!.y);

    await page.getByRole('button', { name: 'Side menu' }).tap();
    await page.getByText('Change language').tap();
    await page.getByLabel('עברית').tap();
    await expect.poll(left).toBeGreaterThan(100);
    await expect(strip).toHaveAccessibleName(/[א-ת]/);

    await strip.click();
    await expect(strip).toHaveAttribute('aria-expanded', 'true');
    const entries = page.getByRole('menuitem');
    await entries.first().click();
    await expect(entries.first()).toHaveAttribute('aria-expanded', 'true');
    await entries.last().click();
    await expect(entries.first()).toHaveAttribute('aria-expanded', 'false');
    await page.locator('.close_nagish').click();
    await expect(strip).toBeHidden();
  });
});

test('in the browser, a push message about a special opens the screen of that special', async ({ page, inApp }) => {
  test.skip(inApp, 'The phone app gets its push messages from the phone');
  const push = { scripts: ['/push.js'], apiKey: 'key', senderId: '123', serviceWorker: '/push-worker.js' };
  await setPageSettings(page, { push });
  const token = page.waitForRequest(/apptokens/);
  await page.goto('/');
  expect((await token).postDataJSON()).toEqual({ serviceId: 3, service: 'FCM', appToken: 'key 123 /' });
  await page.evaluate(() => {
    (globalThis as unknown as { sendPush(data: object): void }).sendPush({ additionalData: { specialId: 5 } });
  });
  await expect(page).toHaveURL(/\/specials\/5$/);
});

test.describe('in the phone app', () => {
  const debuggingProviders = { 1: { 3: { isActive: true, extraData: '123' } } };
  const settings = { appleAppId: '77', androidBundleId: 'x.shop.app' };
  test.use({ mobileData: { appId: 'x.Shop.App', appsFlyerId: 'key' }, retailer: { debuggingProviders }, settings });

  test('the services for install tracking, app rating and screen recording start with the shop', async ({ page }) => {
    await setPageSettings(page, { screenRecorder: '/recorder/' });
    await page.route('**/recorder/123.js?sv=6', route =>
      route.fulfill({ contentType: 'text/javascript', body: 'calls.push("recorder")' }),
    );
    const calls = await fakeShell(page, 'ios');
    await page.goto('/');
    await expect.poll(calls).toContain('recorder');
    await expect.poll(calls).toContain('splash');
    expect(await calls()).toContain('attribution {"devKey":"key","appId":"77","waitForATTUserAuthorization":10}');
    expect(await calls()).toContain('rating {"ios":"77","android":"market://details?id=x.shop.app"}');
  });
});

test.describe('if the retailer had another online shop before', () => {
  test.use({ mobileData: { retailer: createRetailer({ isUserMigrationEnabled: 'true' }) } });

  test('a dialog invites guests to log in with their account from the old shop', async ({ page }) => {
    await page.goto('/');
    await expect(page.getByRole('dialog')).toContainText('log in with your former account');
  });
});

test.describe('in a shop that belongs to a hub (a portal for several shops)', () => {
  test.skip(({ inApp }) => inApp, 'A hub shows the web version of a shop, not its phone app');
  const hubRetailer = { id: 7, domainName: 'hub.example', siteColor: '1A3D7C', webSiteTitle: 'The hub' };
  test.use({ mobileData: { hubRetailer } });

  test.beforeEach(async ({ page }) => {
    await page.route(/\/\/hub\.example/, route => route.fulfill({ contentType: 'text/html', body: 'The hub' }));
    await page.route('**/hub', route =>
      route.fulfill({
        contentType: 'text/html',
        // As for a shop on another site, the frame may not use the clipboard.
        headers: { 'Permissions-Policy': 'clipboard-write=()' },
        body: '<iframe src="/?hubId=7" style="width:390px;height:700px"></iframe><script>said=[];onmessage=({data})=>said.push(data)</script>',
      }),
    );
  });

  for (const [title, address, path] of [
    [
      'a link that opens the shop inside the hub doesn’t pass the shopper’s login on to the hub',
      '/specials?hubId=7&userId=501&token=secret',
      '%2Fspecials%3FhubId%3D7%26userId%3D501',
    ],
    [
      'a link to an order opens the order inside the hub, even if the shopper is logged in only there',
      '/orders-history/48422?hubId=7',
      '%2Forders-history%2F48422%3FhubId%3D7',
    ],
  ]) {
    test(title, async ({ page, demo }) => {
      demo.state.sessions.set('secret', 501);
      await page.goto(address);
      await expect(page).toHaveURL(`https://hub.example/1/Green%20Basket;path=${path}`);
    });
  }

  test('a link above the header leads back to the hub', async ({ page }) => {
    await page.goto('/hub');
    const band = page.frameLocator('iframe').locator('hub-band');
    await expect(band.getByRole('img', { name: 'The hub' })).toBeAttached();
    await expect(band.locator('.band')).toHaveCSS('background-color', 'rgb(26, 61, 124)');
    await band.getByRole('link', { name: 'Back' }).tap();
    await expect(page).toHaveURL('http://hub.example/?clear=1');
  });

  test('in the hub’s phone app, this link loads the hub from the shop’s own server', async ({ page }) => {
    await page.addInitScript(() => Object.assign(window, { qvHostMobileAppId: '99' }));
    await page.goto('/');
    const hub = page.waitForRequest(/\/\?mobileAppId=99&clear=1$/);
    await page.locator('hub-band').getByRole('link', { name: 'Back' }).tap();
    await hub;
  });

  test('the shop notifies the hub when the shopper opens another screen', async ({ page, demo }) => {
    // Delays the hub's data, so that the shopper is on the second screen before the first message is sent.
    demo.delay('/retailers/7', 2000);
    await page.goto('/hub');
    const bar = page.frameLocator('iframe').locator('#footer');
    const said = () => page.evaluate(() => (globalThis as unknown as { said: { name: string }[] }).said);
    await bar.getByText('Specials').tap();
    await expect.poll(said).toContainEqual({ name: 'retailerStateChange', isHome: false });
    expect(await said()).toContainEqual({
      name: 'retailerPathChange',
      fromUrl: `${demo.url}/?hubId=7`,
      toUrl: `${demo.url}/specials?hubId=7`,
    });
    const title = { name: 'retailerTitleChange', newValue: 'Specials | Green Basket' };
    await expect.poll(said).toContainEqual(expect.objectContaining(title));
    await bar.getByText('Home').tap();
    await expect.poll(said).toContainEqual({ name: 'retailerStateChange', isHome: true });
    await expect.poll(said).toContainEqual({
      name: 'retailerTitleChange',
      newValue: 'Green Basket',
      oldValue: 'Specials | Green Basket',
    });

    // A reload of the shop needs `hubId`, too.
    await page.frameLocator('iframe').locator('main a[href^="/categories/"]').first().tap();
    const toUrl = expect.stringMatching(/categories\/.*hubId=7/);
    await expect.poll(said).toContainEqual(expect.objectContaining({ toUrl }));

    // A link to another branch reloads the shop.
    await clickLink(page.frames()[1], '/?branchId=2');
    await expect.poll(said).toContainEqual({ name: 'retailerTitleChange', newValue: 'Green Basket', oldValue: '' });
  });

  test.describe('with a promotion for invited friends', () => {
    const promotion = { id: 5, description: 'Bring a friend', isReference: true };
    test.use({ retailer: { promotion } });

    test('a button in the hub copies the shopper’s promo code', async ({ page, demo }) => {
      Object.assign(
        demo.state.shoppers.find(({ id }) => id === 501)!,
        { eligiblePromotions: [promotion.id] },
      );
      await logIn(page, demo);
      await page.goto('/hub');
      const shop = page.frameLocator('iframe');
      await shop.getByRole('button', { name: promotion.description }).tap();
      await shop.getByRole('button', { name: 'Copy' }).tap();
      const email = shop.getByLabel("Friend's email");
      await email.press('Control+V');
      await expect(email).toHaveValue('5-501');
    });
  });
});
