import type { Page, Route } from '@playwright/test';
import { orderContentOf } from '../demo/checkout.ts';
import type { Demo } from '../demo/server.ts';
import { setPageVisibility } from '../scripts/households/device.ts';
import {
  cartContents,
  expect,
  fillCard,
  blockScript,
  dropResponse,
  nextButton,
  placeOrderButton,
  shopWithRice,
  chooseMorningSlot,
  test,
  openPaymentStep,
  type,
} from './shop.ts';

const thanks = (page: Page) => page.getByText('thank you for shopping at');
const message = (page: Page) => page.getByRole('alertdialog');
const total = (page: Page) => page.locator('checkout-summary .total .price');
// The app searches for a lost order for at least 40 seconds before it reports that the order hasn't arrived.
test.describe.configure({ timeout: 150_000 });

const search = /isDuplicateOrder/;

/** Opens the summary of an order for ₪168.90. Returns how many orders there were before. */
async function openSummary(page: Page, demo: Demo): Promise<number> {
  const before = demo.state.orders.length;
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await expect(total(page)).toHaveText('₪168.90');
  return before;
}

/** Lets the order arrive at the back end. Its response is lost, and so are the responses to searches for the order. */
async function loseOrderResponse(page: Page, lose = (route: Route) => route.abort()): Promise<void> {
  await page.route(/_checkout\b/, async route => {
    await page.route(search, lose);
    await route.fetch();
    await lose(route);
  });
}

/** Returns a list that collects the app's requests to cancel an approved payment. */
function collectReleases(page: Page): string[] {
  const all: string[] = [];
  page.on('request', request => void (/_cancelTokenPayment/.test(request.url()) && all.push(request.postData()!)));
  return all;
}

test('if the response to an order is lost, products added afterwards stay in the cart', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  const hidden = await page.context().newPage();
  await hidden.goto('/');
  await expect(hidden.getByRole('heading', { name: 'Home' })).toBeAttached();
  await setPageVisibility(hidden, false);
  await loseOrderResponse(page);
  await placeOrderButton(page).click();
  await expect(message(page)).toContainText('Your last order is being looked for');
  // A tab that the shopper doesn't see leaves the confirmation to the visible one.
  await hidden.evaluate(() => dispatchEvent(new Event('online')));
  await message(page).getByRole('button', { name: 'Retry' }).click();
  await expect(message(page)).toContainText('Your last order is being looked for');
  await message(page).getByRole('button', { name: 'close' }).click();

  await page.getByRole('button', { name: 'Exit' }).click();
  await message(page).getByRole('button', { name: 'close' }).click();
  await page.locator('cart-line, qv-cart-line').getByRole('button', { name: 'Increase the amount' }).first().click();
  await page.unrouteAll();
  await page.evaluate(() => dispatchEvent(new Event('online')));
  await expect(thanks(page)).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
  await expect(page.getByText(String(demo.state.orders.at(-1)!.id))).toBeVisible();
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 1 units']);
});

test('an order is confirmed even if it gets no response for three minutes', async ({ page, demo }) => {
  await page.clock.install();
  const before = await openSummary(page, demo);
  await page.route(/_checkout\b/, dropResponse);
  await placeOrderButton(page).click();
  await expect.poll(() => demo.state.orders.length).toBe(before + 1);
  await page.clock.runFor('02:50');
  await expect(placeOrderButton(page)).toHaveAttribute('aria-busy', 'true');
  await page.clock.runFor('00:10');
  await expect(thanks(page)).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
});

test('an order is confirmed even if the response to it is an unreadable error text', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  await loseOrderResponse(page, route =>
    route.fulfill({ contentType: 'text/html', body: 'Fatal error: Out of memory' }),
  );
  await placeOrderButton(page).click();
  await expect(message(page)).toContainText('Your last order is being looked for');
  await page.unrouteAll();
  await expect(thanks(page)).toBeVisible({ timeout: 60_000 });
  expect(demo.state.orders).toHaveLength(before + 1);
  await expect(page.getByText(String(demo.state.orders.at(-1)!.id))).toBeVisible();
});

test('leaving the checkout while the order is being sent doesn’t cancel the order', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  await page.route(/_checkout\b/, async route => {
    await page.getByRole('button', { name: 'Exit' }).click();
    await route.continue();
  });
  await placeOrderButton(page).click();
  await expect(thanks(page)).toBeVisible();
  await expect(page.getByText('Your order will be delivered')).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
});

for (const [where, reload] of [
  ['at the home screen', (page: Page) => page.goto('/')],
  ['at the summary', (page: Page) => page.reload()],
] as const) {
  test(`an order is confirmed after a reload if its response was lost (${where})`, async ({ page, demo, beside }) => {
    test.skip(beside === 'tab', 'The other tab may find and confirm the order first');
    const before = await openSummary(page, demo);
    await loseOrderResponse(page);
    await placeOrderButton(page).click();
    await expect(message(page)).toContainText('Your last order is being looked for');
    await page.unrouteAll();
    await reload(page);
    // The search begins only after the shop has opened.
    await expect(thanks(page)).toBeVisible({ timeout: 60_000 });
    expect(demo.state.orders).toHaveLength(before + 1);
    await expect.poll(() => cartContents(demo)).toEqual([]);
    await page.waitForLoadState('networkidle');
    await expect(thanks(page)).toBeVisible();
  });
}

test('if the page reloads while the app checks if an order arrived, the order is confirmed', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  await loseOrderResponse(page);
  await placeOrderButton(page).click();
  await expect(message(page)).toContainText('Your last order is being looked for');
  const details = page.waitForRequest(/orders\/\d+\b/);
  await page.route(/orders\/\d+\b/, () => undefined);
  await page.unroute(search);
  await details;
  await page.unrouteAll();
  await page.goto('/');
  await expect(thanks(page)).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
  await expect.poll(() => cartContents(demo)).toEqual([]);
});

test('if the cart was already ordered on another device, the checkout confirms that order', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  const { state } = demo;
  const [own] = [...state.carts.values()].filter(({ owner }) => owner === 501);
  const [last] = state.orders.filter(({ userId }) => userId === 501).slice(-1);
  const id = Math.max(...state.orders.map(order => order.id)) + 1;
  state.orders.push({ ...last, id, cartId: own.id, ...orderContentOf(state, own, id) });
  // The shopper has placed one more order since then, from another cart.
  state.orders.push({ ...last, id: id + 37, cartId: 1 });
  state.carts.delete(own.id);
  const count = state.orders.length;
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await expect(thanks(page)).toBeVisible();
  await expect(page.getByText(String(id))).toBeVisible();
  expect(state.orders).toHaveLength(count);
  expect(cartContents(demo)).toEqual([]);
});

test('an order is confirmed even if the shopper’s account can’t be loaded', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  await page.route(/_checkout\b/, async route => {
    demo.fail('/users/501', 500);
    await route.continue();
  });
  await placeOrderButton(page).click();
  await expect(page).toHaveURL(/finish/);
  expect(demo.state.orders).toHaveLength(before + 1);
});

test('once an order is delivered, the URL of its confirmation opens the home screen', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const brought = demo.state.orders.find(({ userId, statusId }) => userId === 501 && statusId === 3)!;
  await page.goto(`/cart/checkout/finish/${brought.id}`);
  await expect(page).toHaveURL('/');
  await expect(thanks(page)).toHaveCount(0);
});

test('an alert confirms the order if the confirmation screen can’t be loaded', async ({ page, demo, inApp }) => {
  await blockScript(page, inApp, /\/(later|finish-[^/]*)\.js$/);
  await openSummary(page, demo);
  await placeOrderButton(page).click();
  const ok = message(page).getByRole('button', { name: 'OK' });
  // Another alert reports the missing code, before or after the one that confirms the order.
  await page.addLocatorHandler(message(page).filter({ hasText: 'No Internet connection' }), () => ok.click());
  await expect(message(page)).toContainText('Thank you for your order!');
  await expect(message(page)).toContainText(String(demo.state.orders.at(-1)!.id));
  await ok.click();
  await expect(page.getByRole('heading', { name: 'My Cart' })).toBeVisible();
  await expect(placeOrderButton(page)).toBeHidden();
});

test('if the request for an order doesn’t reach the back end, an alert says so, and the shopper can order again', async ({
  page,
  demo,
}) => {
  const before = await openSummary(page, demo);
  await page.route(/_checkout\b/, route => route.abort());
  await placeOrderButton(page).click();
  await expect(message(page)).toContainText('Your last order is being looked for');
  await expect(message(page)).toContainText("didn't reach us", { timeout: 90_000 });
  await message(page).getByRole('button').click();
  await page.unrouteAll();
  await placeOrderButton(page).click();
  await expect(thanks(page)).toBeVisible();
  expect(demo.state.orders).toHaveLength(before + 1);
});

test('if the total changes after a refused order, “Place order” first shows the new total', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  await page.route(/_checkout\b/, route => route.fulfill({ status: 400, json: { xErrorCode: '51' } }));
  await placeOrderButton(page).click();
  await message(page).getByRole('button').click();
  await page.unrouteAll();

  const [own] = [...demo.state.carts.values()].filter(({ owner }) => owner === 501);
  [...own.lines.values()].find(({ type }) => type === 1)!.quantity = 11;
  await placeOrderButton(page).click();
  await expect(message(page)).toContainText('Please check the new total');
  await message(page).getByRole('button').click();
  await expect(total(page)).toHaveText('₪183.80');
  expect(demo.state.orders).toHaveLength(before);
  await placeOrderButton(page).click();
  await expect(thanks(page)).toBeVisible();
  expect(demo.state.orders.slice(before)).toMatchObject([{ totalAmount: 183.8 }]);
});

test('after a refused order and a reload, the checkout keeps the chosen delivery slot', async ({ page, demo }) => {
  const pay = async () => {
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await placeOrderButton(page).click();
  };
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  const chosen = await page.locator('slot-picker .slot').nth(1).textContent();
  await type(page.getByLabel('Add your comment here'), 'Ring twice');
  demo.fail('/_checkout', 400);
  await pay();
  await expect(message(page)).toBeVisible();
  await page.reload();
  demo.fail('/_checkout', 200);
  await expect(page).toHaveURL(/\/delivery\/address$/);
  await nextButton(page).click();
  await expect(page.locator('slot-picker .slot.active')).toHaveText(chosen!);
  await expect(page.getByLabel('Add your comment here')).toHaveValue('Ring twice');
  await pay();
  await expect(page).toHaveURL(/\/finish\//);
  await expect.poll(() => page.evaluate(() => 'newAddress' in localStorage)).toBe(false);
});

test('after a reload of the order summary, a quick tap doesn’t place the order by accident', async ({ page, demo }) => {
  const before = await openSummary(page, demo);
  const { phones } = structuredClone(demo.state.shoppers.find(({ id }) => id === 501)!);
  await page.reload();
  await page.locator('checkout-process footer .button').click();
  await expect(page).toHaveURL(/payment|times|address/);
  expect(demo.state.orders).toHaveLength(before);
  expect(demo.state.shoppers.find(({ id }) => id === 501)!.phones).toEqual(phones);
});

test.describe('in a shop that doesn’t store credit cards', () => {
  test.use({ settings: { creditCardMode: 'ONE_TIME' } });

  test('the shopper pays only once if the response to the order is lost', async ({ page, demo }) => {
    const released = collectReleases(page);
    const pages: string[] = [];
    page.on('request', request => void (/initpayment/.test(request.url()) && pages.push(request.url())));
    const before = demo.state.orders.length;
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    // The first request places the order. Neither this request nor the next ones get a response.
    await page.route(/_checkout\b/, async route => {
      if (demo.state.orders.length === before) await route.fetch();
      await page.route(search, each => each.abort());
      await route.abort();
    });
    const pay = page.getByRole('button', { name: 'Pay with credit card' });
    await pay.click();
    const card = page.frameLocator('iframe');
    await fillCard(card, '5566');
    // Before the app sends the order again, it finds out that the cart has already been ordered.
    await expect(thanks(page)).toBeVisible({ timeout: 60_000 });
    await page.unrouteAll();
    // Within this time, the app would cancel a payment that no order uses.
    await page.waitForTimeout(10_000);
    expect([demo.state.orders.length - before, pages.length, released]).toEqual([1, 1, []]);
  });

  test('if an order can’t be sent, a message appears while the app tries again', async ({ page, demo }) => {
    const before = demo.state.orders.length;
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    let tries = 0;
    await page.route(/_checkout\b/, route => (++tries < 3 ? route.abort() : route.continue()));
    await page.getByRole('button', { name: 'Pay with credit card' }).click();
    await fillCard(page.frameLocator('iframe'), '5566');
    await expect(message(page)).toContainText('Your last order is being looked for');
    expect(tries).toBe(1);
    await expect(thanks(page)).toBeVisible({ timeout: 60_000 });
    await expect(message(page)).not.toContainText('looked for');
    expect(demo.state.orders).toHaveLength(before + 1);
  });

  test('after a refused order, the shopper can enter a card again at once', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const pay = page.getByRole('button', { name: 'Pay with credit card' });
    await page.route(/_checkout\b/, route => route.fulfill({ status: 400, json: { xErrorCode: '51' } }));
    await pay.click();
    demo.delay('/_cancelTokenPayment', 1500);
    const released = page.waitForRequest(/_cancelTokenPayment/);
    await fillCard(page.frameLocator('iframe'), '5566');
    await message(page).getByRole('button').click();
    await released;
    await pay.click();
    await expect(page.frameLocator('iframe').getByLabel('Card number')).toBeVisible();
  });

  test('while the shopper is paying in one window, they can’t pay in another one', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const pay = (tab: Page) => tab.getByRole('button', { name: 'Pay with credit card' }).click();
    const card = (tab: Page) => tab.frameLocator('iframe').getByLabel('Card number');
    await pay(page);
    await expect(card(page)).toBeVisible();

    const other = await page.context().newPage();
    await other.goto('/cart/checkout/delivery/address');
    await nextButton(other).click();
    await chooseMorningSlot(other, demo);
    await nextButton(other).click();
    await expect(other.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
    await nextButton(other).click();
    await pay(other);
    await expect(message(other)).toContainText('in another window');
    await message(other).getByRole('button', { name: 'Retry' }).click();
    await expect(message(other)).toContainText('in another window');
    await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
    await expect(message(other)).toBeHidden({ timeout: 60_000 });
    await pay(other);
    await expect(card(other)).toBeVisible();
  });
});
