import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { cart, expect, follow, hold, next, shopWithRice, test } from './shop.ts';

test.use({ retailer: { pickAndGo: true } });

/** The shopper's phone can scan the card of a cart. */
async function takePhone(page: Page, demo: Demo): Promise<void> {
  demo.state.sessions.set('token', 501);
  await page.addInitScript(() => {
    if (parent !== window) return;
    localStorage['userLoginData'] ??= '{"uid":501,"token":"token","email":""}';
    const nativeShell = {
      platform: 'android',
      osVersion: '14',
      barcodeScanner: { scan: async () => '1007' },
    };
    Object.assign(window, { nativeShell });
    addEventListener('load', () => document.dispatchEvent(new Event('deviceready')));
  });
}

/** A shopper in the store is about to do so. */
async function begin(page: Page, demo: Demo): Promise<void> {
  await takePhone(page, demo);
  await page.goto('/');
  await page.getByRole('link', { name: 'Pick & Go' }).click();
}

async function scan(page: Page, demo: Demo): Promise<void> {
  await begin(page, demo);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
}

test('a cart that was filled in the store is scanned there and brought home', async ({ page, demo }) => {
  await scan(page, demo);
  await expect(page).toHaveURL(/address$/);
  // The phone has thrown the page away meanwhile.
  await page.reload();
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
  await next(page).click();
  await expect(page.getByRole('heading', { name: 'Choose Delivery Time' })).toBeVisible();
  await next(page).click();
  await page.getByText('Call me').click();
  await next(page).click();
  await page.getByRole('button', { name: 'Place order' }).click();
  await expect(page.getByText('for using Pick & Go')).toBeVisible();
  expect(demo.state.orders.at(-1)).toMatchObject({
    userId: 501,
    branchDeliveryTypeId: 3,
    branchAreaId: 108,
  });
  // That cart is on its way: "back" leads past the steps of its order.
  await page.getByRole('button', { name: 'OK' }).click();
  await page.goBack();
  await expect(page).not.toHaveURL(/checkout/);
});

test('a cart that was scanned yesterday is somebody else’s in the store today, and can’t be ordered', async ({
  page,
  demo,
}) => {
  await page.clock.install();
  await scan(page, demo);
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  // The phone lies there with its screen lit.
  await page.clock.fastForward('14:00:00');
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
});

test('a cart that was paid in a wallet isn’t ordered a second time by "back"', async ({ page, demo }) => {
  await scan(page, demo);
  const orderId = demo.state.orders.find(({ userId }) => userId === 501)!.id;
  const answer = { response: { orderId, userId: 501 } };
  await page.route(/external-payment-data-cache/, route => route.fulfill({ json: answer }));
  await follow(page, '/external-checkout-finish?externalPaymentKey=key');
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
});

test('whoever thinks better of it orders a cart of their own the usual way', async ({ page, demo }) => {
  await scan(page, demo);
  await page.getByRole('button', { name: 'Exit' }).click();
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
  await follow(page, '/cart/checkout');
  // It has yet to be filled.
  await expect(page).toHaveURL('/cart');
});

test('the cart for the week waits meanwhile, and is there again wherever the shopper goes then', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  const [own] = demo.state.carts.keys();
  await scan(page, demo);
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  expect(cart(demo, own)).toEqual(['Basmati rice 10 units']);
  await page.getByRole('button', { name: 'Exit' }).click();
  await follow(page, '/specials');
  await expect(page.locator('.btn-cart')).toContainText('1');
  expect(cart(demo)).toEqual(['Basmati rice 10 units']);
});

test('the button works until the checkout is there, so that nobody scans a second time', async ({ page, demo }) => {
  await begin(page, demo);
  const answer = await hold(page, /\/areas|users\/501/);
  const start = page.getByRole('button', { name: 'Start Pick & Go' });
  await start.click();
  await expect.poll(() => demo.state.carts.size).toBe(1);
  await page.waitForTimeout(500);
  await expect(start).toHaveAttribute('aria-busy', 'true');
  await answer();
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
});

test('whoever leaves while the card is being read keeps their own cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await begin(page, demo);
  const answer = await hold(page, /cartbarcodes/);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await follow(page, '/specials');
  await expect(page).toHaveURL('/specials');
  await answer();
  await expect(page).toHaveURL('/specials');
  expect(cart(demo)).toEqual(['Basmati rice 10 units']);
});

test('an order in edit stays as it was when a cart is scanned in the store', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const [held] = demo.state.carts.values();
  held.editOrderId = demo.state.orders.findLast(({ userId }) => userId === 501)!.id;
  await takePhone(page, demo);
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: /^Update order/ })).toBeVisible();
  await follow(page, '/pick-and-go');
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect([...demo.state.carts.values()].filter(({ editOrderId }) => editOrderId)).toEqual([]);
});

test('whoever leaves while the edit of an order ends keeps the cart from before it', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const { carts, orders } = demo.state;
  const [own] = carts.values();
  const order = orders.findLast(({ userId }) => userId === 501)!;
  carts.set(own.id + 1, { ...own, id: own.id + 1, lines: new Map(own.lines), editOrderId: order.id });
  await page.addInitScript(kept => (localStorage['zentaroOrderEdit'] ??= kept), JSON.stringify({ ownCartId: own.id }));
  await takePhone(page, demo);
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: /^Update order/ })).toBeVisible();
  await follow(page, '/pick-and-go');
  const ended = await hold(page, /cancelEdit/);
  const asked = page.waitForRequest(/cancelEdit/);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await asked;
  await follow(page, '/specials');
  await expect(page).toHaveURL('/specials');
  await ended();
  expect(cart(demo, own.id)).toEqual(['Basmati rice 10 units']);
});
