import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { cartContents, expect, clickLink, holdRequests, nextButton, shopWithRice, test } from './shop.ts';

test.use({ retailer: { pickAndGo: true } });

/** Logs the shopper in on a phone whose scanner always reads the barcode 1007. */
async function logInWithScanner(page: Page, demo: Demo): Promise<void> {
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

/** Logs the shopper in, and opens the first screen of Pick & Go. */
async function openPickAndGo(page: Page, demo: Demo): Promise<void> {
  await logInWithScanner(page, demo);
  await page.goto('/');
  await page.getByRole('link', { name: 'Pick & Go' }).click();
}

async function scan(page: Page, demo: Demo): Promise<void> {
  await openPickAndGo(page, demo);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
}

test('a shopper can scan the barcode of a full cart in a branch, and have the products delivered', async ({
  page,
  demo,
}) => {
  await scan(page, demo);
  await expect(page).toHaveURL(/address$/);
  // Phones may unload a page in the background, and reload it when the shopper returns.
  await page.reload();
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
  await nextButton(page).click();
  await expect(page.getByRole('heading', { name: 'Choose Delivery Time' })).toBeVisible();
  await nextButton(page).click();
  await page.getByText('Call me').click();
  await nextButton(page).click();
  await page.getByRole('button', { name: 'Place order' }).click();
  await expect(page.getByText('for using Pick & Go')).toBeVisible();
  expect(demo.state.orders.at(-1)).toMatchObject({
    userId: 501,
    branchDeliveryTypeId: 3,
    branchAreaId: 108,
  });
  // The cart is ordered, so "back" skips the steps of its checkout.
  await page.getByRole('button', { name: 'OK' }).click();
  await page.goBack();
  await expect(page).not.toHaveURL(/checkout/);
});

test('a shopper who is editing an order of another branch has to scan a cart only once', async ({ page, demo }) => {
  const order = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  Object.assign(order, { branchId: 2, branchAreaId: 201 });
  await logInWithScanner(page, demo);
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  await expect(page.locator('cart-line')).toHaveCount(order.itemsCount!);
  await clickLink(page, '/pick-and-go');
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await expect(page).toHaveURL(/pickAndGo\/address$/);
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
});

test('a cart that was scanned in a branch can’t be ordered 14 hours later', async ({ page, demo }) => {
  await page.clock.install();
  await scan(page, demo);
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  // Hours later, another shopper may be using the cart. The checkout has to end even if the app stayed open.
  await page.clock.fastForward('14:00:00');
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
});

test('if the payment for a cart scanned in a branch fails, the shopper can pay for that cart again', async ({
  page,
  demo,
}) => {
  await scan(page, demo);
  await expect(page).toHaveURL(/address$/);
  const cartId = Math.max(...demo.state.carts.keys());
  const request = { options: { branchId: 1, cartId, areaId: 108, deliveryMethod: 3 } };
  const answer = { request, response: { error: { error: 'No' } } };
  await page.route(/external-payment-data-cache/, route => route.fulfill({ json: answer }));
  await clickLink(page, '/external-checkout-finish?externalPaymentKey=key');
  await page.getByRole('button', { name: 'Back to payment' }).click();
  await expect(page.getByRole('main')).toContainText('Cart no. 1007');
});

test('after paying for a cart scanned in a branch, “back” doesn’t return to the checkout', async ({ page, demo }) => {
  await scan(page, demo);
  const orderId = demo.state.orders.find(({ userId }) => userId === 501)!.id;
  const answer = { response: { orderId, userId: 501 } };
  await page.route(/external-payment-data-cache/, route => route.fulfill({ json: answer }));
  await clickLink(page, '/external-checkout-finish?externalPaymentKey=key');
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
  await page.goBack();
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
});

test('after leaving Pick & Go (shopping in a branch), the checkout uses the online cart', async ({ page, demo }) => {
  await scan(page, demo);
  await page.getByRole('button', { name: 'Exit' }).click();
  await expect(page.getByRole('button', { name: 'Start Pick & Go' })).toBeVisible();
  await clickLink(page, '/cart/checkout');
  // The shopper's own cart is still empty, so the checkout redirects to it.
  await expect(page).toHaveURL('/cart');
});

test('scanning a cart in a branch (Pick & Go) doesn’t change the shopper’s online cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const [own] = demo.state.carts.keys();
  await scan(page, demo);
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  expect(cartContents(demo, own)).toEqual(['Basmati rice 10 units']);
  await page.getByRole('button', { name: 'Exit' }).click();
  await clickLink(page, '/specials');
  await expect(page.locator('.btn-cart')).toContainText('1');
  expect(cartContents(demo)).toEqual(['Basmati rice 10 units']);
});

test('the button “Start Pick & Go” looks busy until the checkout opens', async ({ page, demo }) => {
  await openPickAndGo(page, demo);
  const answer = await holdRequests(page, /\/areas|users\/501/);
  const start = page.getByRole('button', { name: 'Start Pick & Go' });
  await start.click();
  await expect.poll(() => demo.state.carts.size).toBe(1);
  await page.waitForTimeout(500);
  await expect(start).toHaveAttribute('aria-busy', 'true');
  await answer();
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
});

test('leaving Pick & Go while the scanned barcode is being checked keeps the shopper’s online cart', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await openPickAndGo(page, demo);
  const answer = await holdRequests(page, /cartbarcodes/);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await clickLink(page, '/specials');
  await expect(page).toHaveURL('/specials');
  await answer();
  await expect(page).toHaveURL('/specials');
  expect(cartContents(demo)).toEqual(['Basmati rice 10 units']);
});

test('scanning a cart in a branch (Pick & Go) stops the editing of an earlier order', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const [held] = demo.state.carts.values();
  held.editOrderId = demo.state.orders.findLast(({ userId }) => userId === 501)!.id;
  await logInWithScanner(page, demo);
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: /^Update order/ })).toBeVisible();
  await clickLink(page, '/pick-and-go');
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await expect(page.getByRole('heading', { name: 'Address' })).toBeVisible();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect([...demo.state.carts.values()].filter(({ editOrderId }) => editOrderId)).toEqual([]);
});

test('scanning a cart in a branch while editing an order keeps the shopper’s online cart', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const { carts, orders } = demo.state;
  const [own] = carts.values();
  const order = orders.findLast(({ userId }) => userId === 501)!;
  carts.set(own.id + 1, { ...own, id: own.id + 1, lines: new Map(own.lines), editOrderId: order.id });
  await page.addInitScript(kept => (localStorage['zentaroOrderEdit'] ??= kept), JSON.stringify({ ownCartId: own.id }));
  await logInWithScanner(page, demo);
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('button', { name: /^Update order/ })).toBeVisible();
  await clickLink(page, '/pick-and-go');
  const ended = await holdRequests(page, /cancelEdit/);
  const asked = page.waitForRequest(/cancelEdit/);
  await page.getByRole('button', { name: 'Start Pick & Go' }).click();
  await asked;
  await clickLink(page, '/specials');
  await expect(page).toHaveURL('/specials');
  await ended();
  expect(cartContents(demo, own.id)).toEqual(['Basmati rice 10 units']);
});
