import type { Page } from '@playwright/test';
import {
  cartContents,
  expect,
  clickLink,
  nextButton,
  tapCheckout,
  shopWithRice,
  chooseMorningSlot,
  test,
  type,
} from './shop.ts';

type Entry = Record<string, unknown> & {
  event?: string;
  ecommerce?: { item_list_name: string; items: { index: number }[] };
};

/** Returns all entries that the app has pushed into the data layer for the tag manager. */
const dataLayerEntries = (page: Page) =>
  page.evaluate(() => JSON.parse(JSON.stringify((window as unknown as { dataLayer: unknown[] }).dataLayer)) as Entry[]);

/** Searches for milk and adds two bottles to the cart. */
async function addMilk(page: Page): Promise<void> {
  const search = page.locator('#search input');
  await search.click();
  await search.fill('milk');
  await search.press('Enter');
  await expect(page).toHaveURL(/search\/milk/);
  await page.getByRole('main').getByRole('link', { name: 'Fresh milk 3%' }).click();
  const bar = page.locator('product-page > .actions');
  await bar.getByRole('button', { name: 'Add to cart' }).click();
  await bar.getByRole('button', { name: 'Increase the amount' }).click();
  await expect(bar.getByRole('spinbutton').or(bar.getByRole('textbox'))).toHaveValue('2');
}

test.use({
  settings: { isDataLayerEventActive: true, dataLayerEventMode: 'ga4' },
  retailer: { googleTagManagerId: 'GTM-1', googleAnalyticsId: 'G-1' },
});

test('each step from the home screen to a placed order sends its analytics event', async ({ page, demo, inApp }) => {
  demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [
    { id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 },
  ];
  await shopWithRice(page, demo);
  await page.goto('/');
  await expect
    .poll(async () => (await dataLayerEntries(page)).some(({ event }) => event === 'view_item_list'))
    .toBe(true);
  await clickLink(page, '/categories/200/products');
  await expect(page.getByRole('link', { name: 'Fresh milk 3%' })).toBeVisible();
  await addMilk(page);
  await expect.poll(() => cartContents(demo)).toContain('Fresh milk 3% 2 units');
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await page.getByRole('link', { name: /^Cart/ }).first().click();
  const on = page.getByRole('link', { name: 'Next' });
  await tapCheckout(page, on);
  await on.click();
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await type(page.getByLabel('CVV', { exact: true }), '987');
  await nextButton(page).click();
  const ordered = page.waitForRequest(/_checkout$|_checkout\?/);
  await page.getByRole('button', { name: 'Place order' }).click();
  const { metaData } = (await ordered).postDataJSON();
  expect(JSON.parse(metaData)).toMatchObject({
    gaParams: { ga_gp: inApp ? 'android' : 'mobile', ga_gm: 1, ga_gc: true },
  });
  await expect(page.getByText('thank you for shopping at')).toBeVisible();

  const finish = { event: 'virtual_page_view', page_location: '/cart/checkout/finish' };
  await expect.poll(async () => (await dataLayerEntries(page)).at(-1)).toMatchObject(finish);
  const entries = await dataLayerEntries(page);
  const events = entries.filter(({ event }) => event && event !== 'qv_debug');
  // Promotions between products are placed at random, so their events are ignored. The checkout's steps repeat their
  // events whenever the cart is saved, so the list below contains each name only once.
  const others = ['virtual_page_view', 'view_promotion'];
  const names = events.map(({ event }) => event!).filter(name => !others.includes(name));
  expect([...new Set(names)]).toEqual([
    'view_item_list',
    'search',
    'select_item',
    'view_item',
    'add_to_cart',
    'view_cart',
    'begin_checkout',
    'add_shipping_info',
    'add_payment_info',
    'purchase',
  ]);
  expect(events[0]).toMatchObject({ event: 'virtual_page_view', page_location: '/' });
  const count = (wanted: string) => names.filter(name => name === wanted).length;
  expect(['search', 'select_item', 'view_item', 'add_to_cart', 'view_cart', 'purchase'].map(count)).toEqual([
    1, 1, 1, 2, 1, 1,
  ]);
  for (const name of ['/', '/categories/200/products']) {
    const list = events.find(
      ({ event, ecommerce }) => event === 'view_item_list' && ecommerce!.item_list_name === name,
    );
    expect(list!.ecommerce!.items.map(({ index }) => index).slice(0, 3)).toEqual([1, 2, 3]);
  }
  expect(events.find(({ event }) => event === 'purchase')).toMatchObject({
    ecommerce: {
      transaction_id: String(demo.state.orders.at(-1)!.id),
      value: 182.7,
      currency: 'ILS',
      items: [
        { item_name: 'Fresh milk 3%', price: 6.9, quantity: 2 },
        { item_name: 'Basmati rice', price: 14.9, quantity: 10 },
        { item_name: 'Delivery' },
      ],
    },
    user_id: '501',
  });
  for (const [index, { event }] of entries.entries()) {
    if (event) expect(entries[index - 1]).toMatchObject({ ecommerce: null, search_term: null });
  }
  expect(JSON.stringify(entries)).not.toMatch(/token|987|4242/);
});

test('the analytics event “view_cart” is sent when the cart opens, not in the checkout', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  const names = async () => (await dataLayerEntries(page)).flatMap(({ event }) => event ?? []);
  await expect.poll(names).toContain('add_shipping_info');
  await clickLink(page, '/cart');
  await expect.poll(names).toContain('view_cart');
  const entries = await dataLayerEntries(page);
  const seen = entries.findIndex(entry => entry['page_location'] === '/cart');
  expect(entries.findIndex(({ event }) => event === 'view_cart')).toBeGreaterThan(seen);
});

test('filtering search results sends the analytics event “search” again', async ({ page }) => {
  const searches = async () => (await dataLayerEntries(page)).filter(({ event }) => event === 'search').length;
  await page.goto('/search/milk');
  await expect.poll(searches).toBe(1);
  await page.getByRole('button', { name: 'Filters' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Gluten-free' }).click();
  await expect.poll(searches).toBe(2);
});

test.describe('if the shopper refuses cookies', () => {
  test.use({ retailer: { googleTagManagerId: 'GTM-1', isCookieWallEnabled: true } });

  test('no analytics data is sent while they shop', async ({ page, demo }) => {
    const asked: string[] = [];
    page.on('request', request => asked.push(request.url()));
    await page.goto('/');
    await expect(page.getByRole('dialog')).toContainText('We use cookies');
    await page.keyboard.press('Escape');
    await expect(page.getByRole('dialog')).toHaveCount(0);
    await addMilk(page);
    await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 2 units']);
    await expect.poll(async () => (await dataLayerEntries(page)).length).toBeGreaterThan(0);
    const denied = { 0: 'consent', 1: 'update', 2: { ad_storage: 'denied', analytics_storage: 'denied' } };
    for (const entry of await dataLayerEntries(page)) expect(entry).toEqual(denied);
    expect(asked.filter(url => /analytic-services|mixpanel/.test(url))).toEqual([]);
  });
});
