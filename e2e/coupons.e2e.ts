import {
  cartContents,
  expect,
  holdRequests,
  nextButton,
  collectQueries,
  shopWithRice,
  test,
  openPaymentStep,
  type,
} from './shop.ts';

test('a coupon shows how many more products the shopper has to add before it applies', async ({ page, demo }) => {
  await shopWithRice(page, demo, 504);
  await page.goto('/coupons');
  const tiles = page.locator('.card:has(single-coupon-content)');
  await expect(tiles).toHaveCount(demo.state.coupons.length);
  const dialog = page.getByRole('dialog');
  await tiles.filter({ hasText: 'Pasta night' }).click();
  await dialog.getByRole('button', { name: 'Clip', exact: true }).click();
  await expect(dialog.getByRole('button', { name: 'Done' })).toBeFocused();
  await expect(dialog).toContainText('Add 3 more to use the coupon');
  await dialog
    .getByRole('button', { name: /^Add [A-Z]/ })
    .first()
    .click();
  await expect(dialog).toContainText('Add 2 more to use the coupon');
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect(tiles.filter({ hasText: 'Clipped' })).toHaveCount(1);

  // The list has already been reloaded for the changed cart. From here on, only the filter may request it again.
  const asked = collectQueries(page, /\/coupons$/);
  await page.getByRole('button', { name: 'Filters' }).click();
  await dialog.getByRole('button', { name: /Clipped, items not added \(1\)/ }).click();
  await dialog.getByRole('button', { name: 'Show results' }).click();
  await expect(tiles).toHaveCount(1);
  await expect(page).toHaveURL(/filters=/);
  expect(asked).toMatchObject([{ filters: { must: { term: { 'type.id': ['5'] } } } }]);

  await page.getByRole('link', { name: /^Cart/ }).first().click();
  const line = page.locator('coupon-cart-line');
  await expect(line).toContainText('Add 2 more products');
  const listed = collectQueries(page, /\/specials\/\d+$/);
  await line.getByRole('button', { name: 'Add 2 more products' }).click();
  const add = dialog.getByRole('button', { name: /^Add [A-Z]/ }).first();
  await add.click();
  await expect(dialog).toContainText('Add 1 more to use the coupon');
  // The dialog lists the products to buy, not the gifts.
  expect(listed).toMatchObject([{ showProductsFrom: 'purchases' }]);
  await add.click();
  await expect(dialog).not.toContainText('to use the coupon');
  await dialog.getByRole('button', { name: 'Done' }).click();
  await expect(line).not.toContainText('more products');
  await expect.poll(() => cartContents(demo)).toContain('Pasta night 1 units');
});

test('a shopper can search for coupons, and add a coupon by typing its code', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/coupons');
  const tiles = page.locator('.card:has(single-coupon-content)');
  const search = page.getByRole('searchbox', { name: 'Search coupon' });
  await search.fill('sweet');
  await expect(tiles).toHaveCount(demo.state.coupons.length);
  // The late response to this search doesn't replace the newer list of all coupons.
  demo.delay('/coupons', 1500);
  const asked = page.waitForRequest(/searchFilter=sweet/);
  await search.press('Enter');
  await asked;
  demo.delay('/coupons', 0);
  await page.getByRole('button', { name: 'Clear' }).click();
  await expect(tiles).toHaveCount(demo.state.coupons.length);

  demo.fail('/coupons', 500);
  await search.fill('sweet');
  await search.press('Enter');
  const retry = page.getByRole('button', { name: 'Retry' });
  await expect(retry).toBeVisible();
  demo.fail('/coupons', 200);
  await retry.click();
  await expect(tiles).toHaveText([/A sweet weekend/]);

  await tiles.first().click();
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).first().click();
  await type(page.getByRole('textbox', { name: 'Add coupon' }), 'Coffee25');
  const saved = page.waitForRequest(request => request.postData()?.includes('couponRedemptions') ?? false);
  await page.getByRole('textbox', { name: 'Add coupon' }).press('Enter');
  // The cart sends data about several coupons, although the list shows only one.
  const { couponRedemptions } = (await saved).postDataJSON();
  expect(Object.keys(couponRedemptions).length).toBeGreaterThan(1);
  // The coupon's dialog opens at once, because its products are missing.
  await expect(page.getByRole('dialog')).toContainText('Coffee break');
  await expect(page.getByRole('dialog')).toContainText('Add 1 more to use the coupon');
  await expect.poll(() => cartContents(demo)).toContain('Coffee break 1 units');
});

for (const path of ['/cart', '/coupons']) {
  test(`while a coupon code is being checked, the shopper can type the next one (at ${path})`, async ({
    page,
    demo,
  }) => {
    await shopWithRice(page, demo);
    await page.goto(path);
    const field = page.locator('[name=coupon], [name=code]');
    const answer = await holdRequests(page, /isCoupon/);
    await type(field, 'COFFEE25');
    await field.press('Enter');
    await type(field, 'SUMMER');
    await answer();
    await expect.poll(() => cartContents(demo)).toContain('Coffee break 1 units');
    await expect(field).toHaveValue('SUMMER');
  });
}

test('“Checkout” adds a typed coupon code before it opens the checkout', async ({ page, demo }) => {
  const { carts, products } = demo.state;
  await shopWithRice(page, demo);
  const retailerProductId = products.find(({ names }) => names[2].short.startsWith('Espresso'))!.id;
  [...carts.values()][0].lines.set(String(retailerProductId), { retailerProductId, quantity: 1, type: 1 });
  await page.goto('/cart');
  const code = page.getByRole('textbox', { name: 'Add coupon' });
  const checkout = page.getByRole('button', { name: /^Checkout/ });
  await type(code, 'TOFFEE25');
  await checkout.click();
  const refusal = page.getByRole('alertdialog');
  await expect(refusal).toContainText('Invalid coupon code');
  await refusal.getByRole('button').first().click();
  await expect(page).toHaveURL('/cart');

  await type(code, 'COFFEE25');
  await checkout.click();
  await expect(page).toHaveURL(/\/cart\/checkout/);
  expect(cartContents(demo)).toContain('Coffee break 1 units');
});

test('“Update order” adds a typed coupon code, and asks the shopper to check the new total', async ({ page, demo }) => {
  const { carts, orders, products } = demo.state;
  const order = orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  await shopWithRice(page, demo);
  const espresso = products.find(({ names }) => names[2].short.startsWith('Espresso'))!.id;
  const [shared] = carts.values();
  shared.editOrderId = order.id;
  shared.lines.set(String(espresso), { retailerProductId: espresso, quantity: 1, type: 1 });
  const before = order.totalAmount;
  await page.goto('/cart');
  const message = page.getByRole('alertdialog');
  await message.getByRole('button').click();
  await type(page.getByRole('textbox', { name: 'Add coupon' }), 'COFFEE25');
  const update = page.getByRole('button', { name: /^Update order/i });
  await update.click();
  await expect(message).toContainText('Please check the new total');
  expect([order.totalAmount, cartContents(demo)]).toEqual([before, expect.arrayContaining(['Coffee break 1 units'])]);
  await message.getByRole('button').click();
  await update.click();
  await expect(page.getByRole('main')).toContainText('has been updated');
});

test('if a coupon code can’t be checked, a second tap on “Checkout” continues without the coupon', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await page.goto('/cart');
  await page.route(/isCoupon/, route => route.fulfill({ status: 500 }));
  await type(page.getByRole('textbox', { name: 'Add coupon' }), 'COFFEE25');
  const checkout = page.getByRole('button', { name: /^Checkout/ });
  await checkout.click();
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Something went wrong');
  await told.getByRole('button').first().click();
  await checkout.click();
  await expect(page).toHaveURL(/\/cart\/checkout/);
});

test.describe('in a shop with the older design of specials', () => {
  test.use({ settings: { isNewPromotionDesignEnabled: false, showCouponsSpecials: true } });

  test('if a coupon replaces a product’s special price, the cart shows the coupon’s name', async ({ page }) => {
    await page.goto('/search/coffee');
    for (const name of ['Espresso beans', 'Coffee capsules']) {
      await page.locator('qv-product-tile', { hasText: name }).getByRole('button', { name: /^Add/ }).click();
    }
    await page.getByRole('link', { name: /cart/i }).first().click();
    const beans = page.locator('cart-line', { hasText: 'Espresso beans' });
    await expect(beans).toContainText('Now ₪54.90');
    await type(page.getByRole('textbox', { name: 'Add coupon' }), 'Coffee25');
    await page.getByRole('textbox', { name: 'Add coupon' }).press('Enter');
    await expect(beans).toContainText('Coffee break: 25% off');
  });
});

test('if a coupon can no longer be used, a tap on “Clip” shows the reason', async ({ page, demo }) => {
  const { coupons, products } = demo.state;
  await shopWithRice(page, demo, 504);
  await page.goto('/coupons');
  await page.getByText('Coffee break').click();
  products.splice(products.indexOf(coupons[0].coupon!), 1);
  await page.getByRole('dialog').getByRole('button', { name: 'Clip' }).click();
  // The message opens above the coupon's dialog.
  await expect(page.getByRole('dialog').last()).toContainText('Coffee break: We don’t sell this product');
});

test('if a coupon in the cart needs more products, the order summary opens without a dialog about it', async ({
  page,
  demo,
}) => {
  const { carts, coupons } = demo.state;
  await openPaymentStep(page, demo, 504);
  const retailerProductId = coupons[0].coupon!.id;
  [...carts.values()][0].lines.set(String(retailerProductId), { retailerProductId, quantity: 1, type: 3 });
  await page.getByRole('radio', { name: 'Call me' }).click();
  const sent = page.waitForResponse(answer => !!answer.request().postData()?.includes(String(retailerProductId)));
  await nextButton(page).click();
  await sent;
  // Gives a dialog time to open.
  await page.waitForTimeout(1000);
  await expect(page.getByRole('dialog')).toHaveCount(0);
});
