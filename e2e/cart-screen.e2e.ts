import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import type { Order } from '../src/app/orders/types.ts';
import { cartContents, expect, fillCard, holdRequests, logIn, test, type } from './shop.ts';

const line = (page: Page, name: string) => page.locator('cart-line').filter({ hasText: name });
const total = (page: Page) => page.getByRole('button', { name: /^Checkout/ });

/** Makes the back end's cart an edit of the shopper's latest order, with its delivery fee. Returns the order. */
function editLatestOrder({ state }: Demo): Order {
  const order = state.orders.findLast(({ userId }) => userId === 501)!;
  const [shared] = state.carts.values();
  shared.editOrderId = order.id;
  const id = Number(order.lines!.find(({ type }) => type === 2)!.product!.id);
  shared.lines.set(String(id), { retailerProductId: id, quantity: 1, type: 2 });
  return order;
}

async function updateOrder(page: Page): Promise<void> {
  const update = page.getByRole('button', { name: /^Update order/ });
  await expect(update).toContainText('132.15');
  await update.click();
}

test.beforeEach(async ({ page, demo }) => {
  const id = (name: string) => demo.state.products.find(({ names }) => names[2].short === name)!.id;
  await logIn(page, demo);
  const lines = [
    { retailerProductId: id('Basmati rice'), quantity: 2, type: 1 },
    { retailerProductId: id('Fresh milk 3%'), quantity: 1, type: 1, isCase: true },
    { retailerProductId: id('Tomatoes'), quantity: 0.5, type: 1, soldBy: 'Weight' },
  ];
  const url = `${demo.url}/v2/retailers/1/branches/1/carts?appId=3`;
  await page.request.post(url, { data: { lines }, headers: { authorization: 'Bearer token' } });
});

test('a changed quantity and a new comment in the cart appear on the shopper’s other device', async ({
  page,
  browser,
  baseURL,
  demo,
}) => {
  await page.goto('/cart');
  // 2 × 14.90, a case for 79 and half a kilo at 6.90
  await expect(total(page)).toContainText('112.25');
  const rice = line(page, 'Basmati rice');
  await expect(rice).toContainText('29.80');
  await rice.getByRole('button', { name: 'Increase the amount' }).click();
  await expect(total(page)).toContainText('127.15');
  await rice.getByRole('button', { name: 'Add comment' }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog.getByRole('textbox')).toBeFocused();
  await dialog.getByRole('textbox').fill('A bag without holes');
  const sent = page.waitForResponse(answer => !!answer.request().postData()?.includes('without holes'));
  await dialog.getByRole('button', { name: 'Save' }).click();
  await expect(rice).toContainText('A bag without holes');
  await sent;

  await page.reload();
  const other = await (await browser.newContext({ baseURL })).newPage();
  await logIn(other, demo);
  await other.goto('/cart');
  for (const device of [page, other]) {
    await expect(total(device)).toContainText('127.15');
    await expect(line(device, 'Basmati rice')).toContainText('A bag without holes');
    await expect(line(device, 'Tomatoes')).toContainText('3.45');
    await expect(device.getByRole('heading', { name: 'Pack items' })).toBeVisible();
  }
});

test('a long cart shows its end first when the shopper opens it from the checkout', async ({ page, demo }) => {
  const [{ lines }] = demo.state.carts.values();
  for (const { id } of demo.state.products.slice(0, 12)) {
    lines.set(`more ${id}`, { retailerProductId: id, quantity: 1, type: 1 });
  }
  await page.goto('/cart/checkout/before');
  await expect(page.getByRole('link', { name: 'Next' })).toBeVisible();
  await page.getByRole('link', { name: /^Cart/ }).first().click();
  await expect(line(page, 'Fresh milk 3%')).toBeInViewport();
});

test('rows of a long cart are freed when they are scrolled out of sight', async ({ page, demo }) => {
  const [{ lines }] = demo.state.carts.values();
  for (const { id } of demo.state.products.slice(0, 40)) {
    lines.set(`more ${id}`, { retailerProductId: id, quantity: 1, type: 1 });
  }
  await page.goto('/cart');
  const last = page.locator('cart-line').last();
  await expect(last).toBeInViewport();
  const row = await last.evaluateHandle(element => new WeakRef(element));
  await page.locator('#main').evaluate(main => main.scrollTo(0, 0));
  const isFreed = async () => {
    await page.requestGC();
    return row.evaluate(each => !each.deref());
  };
  await expect.poll(isFreed).toBe(true);
});

test('the cart opens scrolled to its end, unless nearly the whole cart fits on the screen', async ({ page }) => {
  const main = page.locator('#main');
  const place = () => main.evaluate(e => [e.scrollTop, e.scrollHeight - e.clientHeight].map(Math.round));
  await page.goto('/cart');
  await expect(total(page)).toContainText('112.25');
  await expect.poll(async () => (await place())[1]).toBeGreaterThan(0);
  const { width, height } = page.viewportSize()!;
  const [, beyond] = await place();
  for (const [left, top] of [
    [30, 0],
    [90, 90],
  ]) {
    await page.setViewportSize({ width, height: height + beyond - left });
    // Opens another screen first, because a reload of the cart would restore its scroll position.
    await page.goto('/specials');
    await expect(page.getByRole('heading', { name: 'Specials', level: 1 })).toBeVisible();
    await page.goto('/cart');
    await expect(total(page)).toContainText('112.25');
    await expect.poll(place).toEqual([top, left]);
  }
});

test('in the Arabic cart, there is a gap between a product’s brand and its size', async ({ page }) => {
  await page.addInitScript(() => (localStorage['zentaroLanguageId'] = '6'));
  await page.goto('/cart');
  const facts = line(page, 'Basmati rice').locator('.facts > span');
  await expect(facts).toHaveCount(2);
  const [brand, size] = await facts.evaluateAll(parts =>
    parts.map(part => {
      const text = document.createRange();
      text.selectNodeContents(part);
      const { left, right } = text.getBoundingClientRect();
      return { left, right };
    }),
  );
  expect(brand.left - size.right).toBeGreaterThan(5);
});

test('at a font size of 200%, product names and weights aren’t cut off', async ({ page, demo }) => {
  const name = 'Basmati rice from the foot of the mountains';
  demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!.names[2].short = name;
  await page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')),
  );
  const isWhole = (text: HTMLElement) =>
    text.scrollHeight <= text.clientHeight + 1 && text.scrollWidth <= text.clientWidth;
  await page.goto('/cart');
  expect(await line(page, name).getByRole('button', { name }).first().evaluate(isWhole)).toBe(true);
  await page.goto('/search/lemons');
  expect(await page.getByText('Est. weight').first().evaluate(isWhole)).toBe(true);
});

test('a printed cart contains all products, even those that are scrolled out of view', async ({ page, demo }) => {
  const [{ lines }] = demo.state.carts.values();
  const more = demo.state.products.slice(0, 60);
  for (const { id } of more) lines.set(`more ${id}`, { retailerProductId: id, quantity: 1, type: 1 });
  await page.goto('/cart');
  await expect(line(page, 'Fresh milk 3%')).toBeInViewport();
  await page.emulateMedia({ media: 'print' });
  // Firefox prints the page as it is right after the event.
  const count = await page.evaluate(() => {
    dispatchEvent(new Event('beforeprint'));
    return document.querySelectorAll('cart-line').length;
  });
  expect(count).toBeGreaterThanOrEqual(more.length);
  const { height } = (await page.locator('#main').boundingBox())!;
  expect(height).toBeGreaterThan(60 * more.length);
});

test('screen readers can still read the name of the button “Checkout” while it is busy', async ({ page }) => {
  await page.goto('/cart');
  await expect(line(page, 'Basmati rice')).toBeVisible();
  // The checkout waits for this request, which never gets a response.
  await page.route(/\/carts\/\d+\?/, () => undefined);
  await line(page, 'Basmati rice').getByRole('button', { name: 'Increase the amount' }).click();
  await total(page).click();
  await expect(total(page)).toHaveAttribute('aria-busy', 'true');
});

test('during quick taps on “+”, the quantity, the price and the cart’s total always match', async ({ page }) => {
  await page.goto('/cart');
  const rice = line(page, 'Basmati rice');
  await expect(rice).toContainText('29.80');
  const shown = await rice.evaluate(async row => {
    const frame = () => new Promise(requestAnimationFrame);
    const steps = [];
    for (let taps = 0; taps < 5; taps++) {
      row.querySelector<HTMLElement>('.action-increase')!.click();
      await frame();
      await frame();
      const texts = [row.querySelector('.total'), document.querySelector('qv-cart-bar .sum')];
      const [price, total] = texts.map(each => each!.textContent!.trim().slice(1));
      steps.push([row.querySelector('input')!.value, price, total]);
    }
    return steps;
  });
  expect(shown).toEqual(
    [3, 4, 5, 6, 7].map(count => [`${count}`, (14.9 * count).toFixed(2), (14.9 * count + 82.45).toFixed(2)]),
  );
});

test('a product that the shopper has just removed from the cart can be added again with “+”', async ({
  page,
  demo,
}) => {
  await page.goto('/cart');
  const milk = line(page, 'Fresh milk 3%');
  await milk.getByRole('button', { name: 'Reduce the amount' }).click();
  await expect(milk).toContainText('Removed');
  await expect(total(page)).toContainText('33.25');
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  await expect(total(page)).toContainText('112.25');

  await page.getByRole('button', { name: 'Clear cart' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Yes, clear cart' }).click();
  await expect(page.getByRole('heading', { name: 'Your time is precious' })).toBeFocused();
  await expect.poll(() => cartContents(demo)).toEqual([]);
  await page.reload();
  await expect(page.getByRole('heading', { name: 'Your time is precious' })).toBeVisible();
});

test('in the cart, the Tab key never moves the focus to a button hidden behind a bar', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 600 });
  await page.goto('/cart');
  await line(page, 'Tomatoes').getByRole('button', { name: 'Increase the amount' }).focus();
  const isSeen = () => {
    const focused = document.activeElement!;
    const { left, top, width, height } = focused.getBoundingClientRect();
    return focused.contains(document.elementFromPoint(left + width / 2, top + height / 2));
  };
  for (const key of [...Array(10).fill('Tab'), ...Array(10).fill('Shift+Tab')]) {
    await page.keyboard.press(key);
    expect(await page.evaluate(isSeen)).toBe(true);
  }
});

test('“Checkout” doesn’t count sold-out products towards the minimum order', async ({ page, demo }) => {
  demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!.branch.isOutOfStock = true;
  await page.goto('/cart');
  await expect(line(page, 'Fresh milk 3%')).toContainText('Out of stock');
  await total(page).click();
  await page.getByRole('dialog').filter({ hasText: 'Fresh milk 3%' }).getByRole('button', { name: 'Confirm' }).click();
  const minimum = page.getByRole('alertdialog');
  // The minimum order is 60, and the cart is worth 33.25.
  await expect(minimum).toContainText('26.75');
  await minimum.getByRole('button', { name: 'OK' }).click();
  await expect(line(page, 'Fresh milk 3%')).toHaveCount(0);

  const more = line(page, 'Basmati rice').getByRole('button', { name: 'Increase the amount' });
  await more.click();
  await more.click();
  await expect(total(page)).toContainText('63.05');
  await total(page).click();
  await expect(page).toHaveURL(/\/cart\/checkout/);
});

test('a placed order can’t be updated once the shop has begun to collect its products', async ({ page, demo }) => {
  const { state } = demo;
  const order = editLatestOrder(demo);
  const [shared] = state.carts.values();
  const day = order.shippingTimeTo!.split('T')[0];
  const notThen = { sellDaysType: 2, sellDaysUnavailableDateRange: { start: day, end: day } } as const;
  const rice = state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
  rice.productTagsData!.push({ id: 99, typeId: 9, isActive: true, ...notThen });

  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByText(`Order ${order.id}`)).toBeVisible();
  order.statusId = 6;
  order.isCustomerEditBlocked = true;
  await page.getByRole('button', { name: /^Update order/ }).click();
  const dialog = page.getByRole('dialog');
  await expect(dialog).toContainText('Basmati rice');
  await dialog.getByRole('button', { name: 'OK, continue' }).click();
  const notice = page.getByRole('alertdialog');
  await expect(notice).toContainText('We have started collecting your original order.');
  await expect(line(page, 'Basmati rice')).toContainText('Removed');
  await notice.getByRole('button', { name: 'Cancel update' }).click();
  // Products that the order never had stay in the cart for the next order.
  await expect
    .poll(() => [cartContents(demo), shared.editOrderId])
    .toEqual([[expect.stringMatching(/milk.* cases/)], undefined]);
});

test('“Update order” saves the changed products and total in the placed order', async ({ page, demo }) => {
  const order = editLatestOrder(demo);
  const [shared] = demo.state.carts.values();
  await page.goto('/cart');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await updateOrder(page);
  await expect(page.getByRole('main')).toContainText('has been updated');
  expect([order.itemsCount, order.totalAmount, demo.state.carts.has(shared.id)]).toEqual([3, 132.15, false]);
});

test.describe('in a shop that shows prices without deposits', () => {
  const note = 'You get the deposit back in each of our branches, even without the receipt, if the bottle is empty.';
  test.use({ settings: { showPriceWithoutBottleDeposit: true, disclaimerOnCartPages: { 2: note } } });

  for (const url of ['/cart', '/shop-lists/1']) {
    test(`on a narrow phone, the whole explanation of the deposit can be read and heard at ${url}`, async ({
      page,
      demo,
    }) => {
      const { productId, branch } = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
      branch.linkedProductPrice = 1;
      const items = [{ productId, quantity: 1 }];
      demo.state.shopLists = [{ id: 1, owner: 501, name: 'Rice', creationDate: '2026-01-01T08:00:00.000Z', items }];
      await page.setViewportSize({ width: 320, height: 568 });
      await page.goto(url);
      await page.getByRole('button', { name: 'Price includes bottle deposit' }).click();
      const explanation = page.getByRole('alert').filter({ hasText: note });
      await expect(explanation).toBeInViewport({ ratio: 0.9 });
      // Fails if a title covers the first line of the text.
      await explanation.click({ trial: true, position: { x: 20, y: 12 }, timeout: 5000 });
    });
  }
});

test.describe('in a shop that asks for the payment card again when an order is changed', () => {
  test.use({ settings: { cvvUpdateConfirm: true, creditCard3DSModes: [3] } });

  test('the order is updated only after a tap on “Pay”, not after “Cancel”', async ({ page, demo }) => {
    const order = editLatestOrder(demo);
    const before = order.totalAmount;
    order.paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    const card = { id: 31, lastFourDigits: '4242', isActive: true };
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [card];
    await page.goto('/cart');
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    for (const button of ['Cancel', 'Pay']) {
      expect(order.totalAmount).toBe(before);
      await updateOrder(page);
      await type(page.getByRole('dialog').getByLabel('CVV'), '123');
      await page.getByRole('button', { name: 'Confirm Update' }).click();
      await page.frameLocator('iframe').getByRole('button', { name: button }).click();
    }
    await expect(page.getByRole('main')).toContainText('has been updated');
    expect(order.totalAmount).not.toBe(before);
  });

  test.describe('and doesn’t store payment cards', () => {
    test.use({ settings: { cvvUpdateConfirm: true, creditCard3DSModes: [3], creditCardMode: 'ONE_TIME' } });

    test('the shopper has to enter a payment card after “Update order”', async ({ page, demo }) => {
      const order = editLatestOrder(demo);
      const before = order.totalAmount;
      order.paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
      await page.goto('/cart');
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
      await updateOrder(page);
      await fillCard(page.frameLocator('iframe'), '5566');
      await expect(page.getByRole('main')).toContainText('has been updated');
      expect(order.totalAmount).not.toBe(before);
    });
  });
});

test('a sold-out product can be replaced even if the suggested replacements reload meanwhile', async ({
  page,
  demo,
}) => {
  const { carts, products } = demo.state;
  const milk = products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  milk.branch.isOutOfStock = true;
  const { lines } = carts.values().next().value!;
  for (const [key, { isCase, soldBy }] of lines) if (isCase || soldBy) lines.delete(key);
  lines.set(String(milk.id), { retailerProductId: milk.id, quantity: 3, type: 1 });
  await page.goto('/cart');
  const replace = line(page, 'Fresh milk 3%').getByRole('button', { name: 'Replace' });
  await expect(replace).toBeVisible();
  const answer = await holdRequests(page, /getReplacements/);
  const asked = page.waitForRequest(/getReplacements/);
  await line(page, 'Basmati rice').getByRole('button', { name: 'Increase the amount' }).click();
  await asked;
  await replace.click();
  const offers = page.locator('qv-product-suggestions');
  const offer = offers.locator('qv-product-tile', { hasText: 'Fresh milk 1%' });
  await expect(offer).toBeVisible();
  await answer();
  await offer.getByRole('button', { name: 'Replace' }).click();
  await offers.getByRole('button', { name: 'Confirm' }).click();
  await expect.poll(() => cartContents(demo).sort()).toEqual(['Basmati rice 3 units', 'Fresh milk 1% 3 units']);
});

test.describe('in a shop that keeps sold-out products in the cart', () => {
  test.use({ settings: { doNotRemoveTemporarilyMissingItems: true } });

  test('the shopper can write a comment for a sold-out product', async ({ page, demo }) => {
    demo.state.products.find(({ names }) => names[2].short === 'Tomatoes')!.branch.isOutOfStock = true;
    await page.goto('/cart');
    const tomatoes = line(page, 'Tomatoes');
    await expect(tomatoes).toContainText('Out of stock');
    await expect(tomatoes.getByRole('button', { name: 'Add comment' })).toBeVisible();
  });
});

test('a cleared cart is shown as empty, even if the back end keeps an automatic coupon in it', async ({
  page,
  demo,
}) => {
  const product = demo.state.coupons[0].coupon!;
  const removed = { retailerProductId: product.id, type: 3, quantity: 0, isAutoAddToCart: true, product };
  await page.route(/\/carts\b/, async route => {
    const response = await route.fetch();
    const json = await response.json();
    json.cart?.lines.push(removed);
    await route.fulfill({ response, json });
  });
  await page.goto('/cart');
  await page.getByRole('button', { name: 'Clear cart' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: /^Yes/ }).click();
  await expect(page.getByRole('link', { name: 'Add products from the list' })).toBeVisible();
});
