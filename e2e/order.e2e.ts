import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import type { ExternalCheckoutData } from '../src/app/checkout/external-checkout/external-checkout.ts';
import {
  cartContents,
  expect,
  clickLink,
  holdRequests,
  nextButton,
  placeOrderButton,
  tapCheckout,
  shopWithRice,
  test,
  openPaymentStep,
  collectTotals,
  type,
} from './shop.ts';

const ordersSince = ({ state }: Demo, before: number) => state.orders.slice(before);

test('a double tap on “Place order” places only one order', async ({ page, demo }) => {
  const before = demo.state.orders.length;
  demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [
    { id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 },
  ];
  await openPaymentStep(page, demo);
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await nextButton(page).click();
  await expect(page.locator('checkout-summary .total .price')).toHaveText('₪168.90');
  // A failed request of the analytics must not make the order look like a failure.
  demo.fail('/_log', 500);
  const shown = await collectTotals(page);
  await placeOrderButton(page).dblclick();

  // The retailer's alert may already hide the heading from screen readers.
  const thanks = page.getByRole('heading', { name: 'Dana, thank you for shopping at', includeHidden: true });
  await expect(thanks).toBeAttached();
  expect(await shown()).toEqual(['₪168.90']);
  const orders = ordersSince(demo, before);
  expect(orders).toMatchObject([
    { totalAmount: 168.9, paymentData: { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } } },
  ]);
  const number = page.locator('checkout-finish .number');
  await expect(number).toContainText(String(orders[0].id));
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  // The heading gets the focus again after the alert, so that screen readers read it.
  await expect(thanks).toBeFocused();
  expect(await page.evaluate(() => JSON.stringify(localStorage))).not.toContain('"123');
  await page.reload();
  await expect(number).toContainText(String(orders[0].id));
  await expect(page.getByText('Your order will be delivered')).toBeVisible();

  // "Back" skips the steps of the checkout, because the order is placed.
  await page.getByRole('button', { name: 'OK' }).click();
  await page.getByRole('link', { name: /cart/i }).first().click();
  await expect(page).toHaveURL('/cart');
  await page.goBack();
  await expect(number).toBeVisible();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.goBack();
  await expect(page).toHaveURL('/');
});

test('“back” from the confirmation of an order opens the home screen', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await placeOrderButton(page).click();
  const number = page.locator('checkout-finish .number');
  await expect(number).toBeVisible();
  demo.delay('/carts', 3000);
  await page.reload();
  await page.getByRole('button', { name: 'OK' }).click();
  await page.goBack();
  await expect(number).toBeVisible();
  await expect(page).toHaveURL('/');
  await expect(number).toBeHidden();
});

test('after an order, the cart shows products that the shopper added on another device', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await placeOrderButton(page).click();
  await page.getByRole('button', { name: 'OK' }).click();
  await shopWithRice(page, demo);
  await page.getByRole('link', { name: /^Cart/ }).first().click();
  await expect(page.locator('cart-line')).toContainText('Basmati rice');
});

test('an order is confirmed even if the page reloads right after it was placed', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await expect(placeOrderButton(page)).toBeVisible();
  // Reproduces the moment right after the response: the URL is still that of the summary, and nothing is removed from
  // the session storage yet.
  const summary = page.url();
  await page.evaluate(() => {
    const { removeItem } = Storage.prototype;
    Storage.prototype.removeItem = function (key) {
      if (this === localStorage) removeItem.call(this, key);
    };
  });
  await placeOrderButton(page).click();
  const number = page.locator('checkout-finish .number');
  await number.waitFor();
  await page.evaluate(url => history.replaceState(history.state, '', url), summary);
  await page.reload();
  await expect(number).toContainText(String(demo.state.orders.at(-1)!.id));
  // From now on, the app doesn't open the confirmation by itself any more.
  await page.goto('/cart');
  await expect(page.getByRole('heading', { name: 'my cart' })).toBeVisible();
});

test.describe('if the club’s text after an order contains a wide table', () => {
  const postCheckout = `<p>Your card is on its way.</p><table><tr><td>${'Card&nbsp;'.repeat(40)}</td></tr></table>`;
  test.use({ retailer: { loyaltyClubDriver: { clientConfig: { text: { postCheckout } } } } });

  test('the rest of the text is still within the screen', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    const { id } = demo.state.orders.findLast(({ userId }) => userId === 501)!;
    await page.goto(`/cart/checkout/finish/${id}?isCreditCardLoyalty=true`);
    await expect(page.getByText('Your card is on its way.')).toBeInViewport({ ratio: 1 });
  });
});

for (const [what, read] of [
  ['last order', 'lastOrder'],
  ['permission to edit', 'isCustomerEditBlocked'],
] as const) {
  test(`“Retry” appears if the order’s confirmation can’t load (failed request: ${what})`, async ({ page, demo }) => {
    await shopWithRice(page, demo);
    const { id } = demo.state.orders.findLast(({ userId }) => userId === 501)!;
    const [aside, order] = [new RegExp(`/${read}\\?`), new RegExp(`/orders/${id}\\?`)];
    for (const url of [aside, order]) await page.route(url, route => route.fulfill({ status: 500, json: {} }));
    const failed = page.waitForResponse(aside);
    await page.goto(`/cart/checkout/finish/${id}`);
    await (await failed).finished();
    const retry = page.getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    for (const url of [aside, order]) await page.unroute(url);
    await retry.click();
    await expect(page.locator('checkout-finish .number')).toContainText(String(id));
    // The only alert is the retailer's message after an order.
    await expect(page.getByRole('alertdialog')).not.toContainText('error');
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('button', { name: 'Edit order' })).toBeVisible();
    await expect(page.getByRole('alertdialog')).toHaveCount(0);
  });
}

test('the order summary updates its total when the shopper returns to the tab', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  // The summary sends all lines again. This has to be over before the quantity changes below.
  const saved = page.waitForResponse(each => !!each.request().postData()?.includes('"quantity":10'));
  await nextButton(page).click();
  const total = page.locator('checkout-summary .total .price');
  await expect(total).toHaveText('₪168.90');
  await saved;
  const [cart] = [...demo.state.carts.values()].filter(({ owner }) => owner === 501);
  const [rice] = [...cart.lines.values()].filter(({ type }) => type === 1);
  rice.quantity = 11;
  const methods: unknown[] = [];
  page.on('request', each => /\/carts\//.test(each.url()) && methods.push(each.postDataJSON().paymentMethodId));
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(total).toHaveText('₪183.80');
  await placeOrderButton(page).click();
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
  // Without the payment method, the back end may leave out a discount that the summary has shown.
  expect(methods.slice(0, 2)).toEqual([1, 1]);
});

test('if the chosen delivery slot is taken, the shopper can place the order with another', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();
  await expect(placeOrderButton(page)).toBeVisible();
  const { takenSlots } = demo.state;
  // All slots of the first five days
  const today = Math.floor(Date.now() / 86_400_000) % 1e4;
  for (let slot = today * 10; slot < (today + 5) * 10; slot++) takenSlots.add(101 * 1e6 + slot);
  await placeOrderButton(page).click();
  await page.getByRole('button', { name: 'Return to schedule' }).click();
  await expect(page).toHaveURL(/times$/);
  // The first slot on the first day that still has any.
  await page.locator('slot-picker .slot').first().click();
  await nextButton(page).click();
  await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
  await nextButton(page).click();
  await placeOrderButton(page).click();
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
});

test.describe('paying with a digital wallet in another window', () => {
  const Bit = [{ name: 'Bit', paymentMethodId: 8, branchDeliveryTypeId: 1, isPrimary: true }] as const;
  test.use({ retailer: { checkoutPaymentMethods: [...Bit] } });

  /** Pays in the wallet's window with this phone number, and closes the window. */
  const payByWallet = async (page: Page, number: string) => {
    const opened = page.context().waitForEvent('page');
    await page.getByRole('button', { name: 'Place order using Bit' }).click();
    const wallet = await opened;
    await wallet.getByLabel('Phone number').fill(number);
    await wallet.getByRole('button', { name: 'Pay' }).click();
    // Chromium may fail to close a window whose page is still loading.
    await wallet.waitForLoadState();
    await wallet.close();
  };

  test('the shopper can pay again after a failed payment', async ({ page, demo }) => {
    const before = demo.state.orders.length;
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    await payByWallet(page, '0500000002');
    // The result also appears if the page reloads when the shopper returns.
    await page.reload();
    await expect(page.getByRole('heading', { name: 'Payment failed' })).toBeVisible();
    const back = page.getByRole('button', { name: 'Back to payment' });
    demo.fail('/branches/1/areas', 500);
    await back.click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    demo.fail('/branches/1/areas', 200);
    await back.click();
    await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
    await nextButton(page).click();
    await payByWallet(page, '0501234567');
    await page.evaluate(() => dispatchEvent(new Event('focus')));
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    const [order, ...others] = ordersSince(demo, before);
    expect(others).toEqual([]);
    await expect(page.getByText(String(order.id))).toBeVisible();
    expect(demo.state.shoppers.find(({ id }) => id === order.userId)!.receiptTypeId).toBe(1);
    await page.getByRole('link', { name: 'Home page' }).click();
    await expect.poll(() => page.evaluate(() => localStorage.getItem('zentaroExternalCheckoutData'))).toBeNull();
  });

  test('the order is confirmed even if the shopper opens a second wallet window, but pays in the first one', async ({
    page,
    demo,
    inApp,
  }) => {
    test.skip(inApp, 'The phone app opens the wallet in the phone’s own browser');
    const before = demo.state.orders.length;
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const opened = page.context().waitForEvent('page');
    await page.getByRole('button', { name: 'Place order using Bit' }).click();
    const first = await opened;
    await first.getByLabel('Phone number').fill('0501234567');
    const again = page.context().waitForEvent('page');
    await page.getByRole('button', { name: 'Place order using Bit' }).click();
    const second = await again;
    await second.getByLabel('Phone number').fill('0501234567');
    await first.getByRole('button', { name: 'Pay' }).click();
    await expect(first.getByText('thank you for shopping at')).toBeVisible();
    await first.close();
    // The back end refuses this payment. The shopper mustn't take that for the result of the order.
    await second.getByRole('button', { name: 'Pay' }).click();
    await expect(second).toHaveURL(/external-checkout-finish/);
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    expect(ordersSince(demo, before)).toHaveLength(1);
  });

  for (const [title, sandbox] of [
    ['in a hub’s frame, the wallet replaces the hub’s page if the browser blocks new windows', ''],
    ['an alert appears if a hub’s sandboxed frame stops the wallet', 'sandbox="allow-scripts allow-same-origin"'],
  ]) {
    test(title, async ({ page, demo, inApp }) => {
      test.skip(inApp, 'A hub shows the web version of a shop, not its phone app');
      await page.addInitScript(() => (window.open = () => null));
      const body = `<iframe src="/cart/checkout/delivery/address" style="width:390px;height:700px" ${sandbox}></iframe>`;
      await page.route('**/hub', route => route.fulfill({ contentType: 'text/html', body }));
      await shopWithRice(page, demo);
      await page.goto('/hub');
      const shop = page.frameLocator('iframe');
      for (const heading of ['Choose Delivery Time', 'Payment Method', 'Summary']) {
        await shop.getByRole('button', { name: 'Next', exact: true }).click();
        await expect(shop.getByRole('heading', { name: heading })).toBeVisible();
      }
      await shop.getByRole('button', { name: 'Place order using Bit' }).click();
      if (!sandbox) return expect(page).toHaveURL(/\/wallet\//);
      await expect(shop.getByRole('alertdialog')).toContainText('Please allow pop-up windows');
      // The app doesn't wait for the result of a payment that couldn't begin.
      expect(await page.evaluate(() => localStorage.getItem('zentaroExternalCheckoutData'))).toBeNull();
    });
  }

  test('the shopper can choose another delivery slot if the chosen one has just been taken', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    await page.route(/_init-bit-checkout/, route =>
      route.fulfill({ status: 400, json: { code: 'deliveryTimeNotAvailable' } }),
    );
    await page.getByRole('button', { name: 'Place order using Bit' }).click();
    await page.getByRole('button', { name: 'Return to schedule' }).click();
    await expect(page).toHaveURL(/times$/);
  });

  test('products that are added after the payment stay in the cart', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const details = await holdRequests(page, /\/orders\/\d+(\?|$)/);
    await payByWallet(page, '0501234567');
    await page.evaluate(() => dispatchEvent(new Event('focus')));
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    const saving = await holdRequests(page, /\/carts/);
    await clickLink(page, '/categories/100/products');
    const add = page.getByRole('button', { name: /^Add/ }).first();
    await add.click();
    await details();
    await saving();
    await expect.poll(() => cartContents(demo)).toHaveLength(1);
  });

  test('the order is confirmed even if the page reloads after the payment', async ({ page, demo }) => {
    const before = demo.state.orders.length;
    // Closes the retailer's alert, which may appear before or after a reload.
    await page.addLocatorHandler(page.getByRole('alertdialog'), dialog => dialog.getByRole('button').click());
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    await payByWallet(page, '0501234567');
    // The first reload happens at the order summary, the second one on the screen with the result.
    for (let reloads = 0; reloads < 2; reloads++) {
      await page.reload();
      await expect(page.getByText('thank you for shopping at')).toBeVisible();
      await expect(page.getByText(String(demo.state.orders.at(-1)!.id))).toBeVisible();
    }
    expect(ordersSince(demo, before)).toHaveLength(1);
    // After the shopper has left the result, the app removes the stored payment, and doesn't open the result again.
    await page.getByRole('link', { name: /cart/i }).first().click();
    await expect(page).toHaveURL('/cart');
    await expect.poll(() => page.evaluate(() => localStorage.getItem('zentaroExternalCheckoutData'))).toBeNull();
    await expect.poll(() => cartContents(demo)).toEqual([]);
  });
});

test.describe('paying with a digital wallet in a pop-up window', () => {
  const MasterPass = {
    name: 'ICreditMasterPass',
    paymentMethodId: 6,
    branchDeliveryTypeId: 1,
    isPrimary: true,
  } as const;
  test.use({ retailer: { checkoutPaymentMethods: [MasterPass] } });

  test('the wallet’s window closes again if the total of the order has changed', async ({ page, demo, inApp }) => {
    test.skip(inApp, 'The phone app opens the wallet only after it has checked the order');
    const before = demo.state.orders.length;
    // Like a browser, blocks windows that open later than a second after a click.
    await page.addInitScript(() => {
      const { open } = window;
      let tappedAt = 0;
      addEventListener('click', () => (tappedAt = Date.now()), true);
      window.open = (...given) => (Date.now() - tappedAt < 1000 ? open.apply(window, given) : null);
    });
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const press = async () => {
      const opened = page.context().waitForEvent('page');
      await page.getByRole('button', { name: 'Place order using MasterPass' }).click();
      return opened;
    };
    const search = await holdRequests(page, /isDuplicateOrder/);
    const waiting = await press();
    await expect(waiting.locator('body')).toHaveText('Loading...');
    await waiting.waitForTimeout(1500);
    const [cart] = [...demo.state.carts.values()].filter(({ owner }) => owner === 501);
    [...cart.lines.values()].find(({ type }) => type === 1)!.quantity = 11;
    await search();
    const message = page.getByRole('alertdialog');
    await expect(message).toContainText('Please check the new total');
    expect(waiting.isClosed()).toBe(true);
    await message.getByRole('button').click();

    const wallet = await press();
    await wallet.getByLabel('Phone number').fill('0501234567');
    await wallet.getByRole('button', { name: 'Pay' }).click();
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    expect(ordersSince(demo, before)).toMatchObject([
      { totalAmount: 183.8, paymentData: { mainPayment: { paymentMethodId: 6 } } },
    ]);
  });
});

test.describe('the recommended products before the checkout', () => {
  test.use({ settings: { areLastMinuteRecommendationsEnabled: true } });

  test('are skipped if they take too long to load', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    demo.delay('/last-minute-recommendations', 60_000);
    await page.goto('/cart');
    await page.getByRole('button', { name: /^Checkout/ }).click();
    await expect(page).toHaveURL(/checkout/);
  });

  test('show how many of a product are in the cart if a special is only for that product', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    const rice = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice');
    const [{ special }] = demo.state.specials;
    demo.state.specials = [{ ...demo.state.specials[0], special: { ...special, item: rice } }];
    await page.goto('/cart');
    await tapCheckout(page, page.getByRole('dialog').getByRole('button', { name: '10 Edit Basmati rice' }));
  });

  test('appear after a tap on “Checkout”, and can be added to the cart', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/cart');
    const dialog = page.getByRole('dialog');
    const heading = page.getByRole('heading', { name: 'You usually buy these' });
    await tapCheckout(page, heading);
    const usual = dialog.locator('section').filter({ has: heading });
    await expect(usual.locator('qv-product-tile')).toHaveCount(3);
    await usual.getByRole('button', { name: 'Show more' }).click();
    await expect(usual.locator('qv-product-tile')).toHaveCount(6);
    const price = dialog.getByRole('button', { name: 'Proceed to Checkout' });
    await expect(price).toContainText('₪149.00');
    const add = usual.getByRole('button', { name: 'Add Tomatoes' });
    await add.click();
    await expect(price).not.toContainText('₪149.00');
    await dialog.getByRole('button', { name: 'Back to cart' }).click();
    await tapCheckout(page, heading);
    // Products in the cart are no longer recommended.
    await expect(usual.locator('qv-product-tile')).toHaveCount(3);
    await expect(add).toHaveCount(0);
    // Taps have no effect while the cart is being saved.
    await expect(async () => {
      if (await price.isVisible()) await price.click({ timeout: 2000 });
      await expect(page).toHaveURL(/checkout/, { timeout: 3000 });
    }).toPass({ timeout: 30_000 });
    await expect.poll(() => [...demo.state.carts.values()][0].lines.size).toBeGreaterThan(1);
  });
});

test.describe('after returning from a payment with a digital wallet', () => {
  test.use({ area: null, settings: { onOpenSiteAlertText: '<p>Happy holidays</p>' } });

  test('the order is confirmed as soon as the payment is finished', async ({ page }) => {
    const payment: ExternalCheckoutData = { request: {} };
    await page.route(/external-payment-data-cache/, route => route.fulfill({ json: payment }));
    await page.goto('/_bit-completed-checkout?externalPaymentKey=key&userId=501');
    const news = page.getByRole('alertdialog');
    await expect(news).toContainText('Happy holidays');
    await news.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByText('The payment is not finished yet')).toBeVisible();
    payment.response = { orderId: 5, userId: 501 };
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
  });
});
