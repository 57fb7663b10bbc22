import { shopTime } from '../demo/areas.ts';
import {
  RICE,
  changeTimeSlot,
  confirmButton,
  dialog,
  editedIds,
  openOrder,
  chooseHours,
  openEditDialog,
  openSlotsOfOrder,
} from './placed-order.ts';
import {
  cartContents,
  expect,
  clickLink,
  holdRequests,
  logIn,
  blockScript,
  failPricing,
  shopWithRice,
  test,
} from './shop.ts';

test.use({ retailer: { premiumFeaturesEnabled: [25] }, settings: { changeTimeSlot } });

test('an alert appears if the script for editing orders fails to load', async ({ page, demo, inApp }) => {
  await blockScript(page, inApp, /\/edit-entry-[^/]*\.js$/);
  await shopWithRice(page, demo);
  await page.goto('/');
  await page.getByRole('button', { name: 'Update order' }).click();
  await dialog(page).getByRole('button', { name: 'Update delivery time' }).press('Enter');
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toBeHidden();
  // Closes the dialog, because the focus has returned to it.
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toBeHidden();
});

test('an alert appears if the script that saves a new delivery time fails to load', async ({ page, demo, inApp }) => {
  await blockScript(page, inApp, /\/update-from-cart-[^/]*\.js$/);
  await openSlotsOfOrder(page, demo);
  await chooseHours(page, '18:00 - 20:00');
  await confirmButton(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
});

test('after changing a placed order, the shopper gets their own cart back', async ({ page, demo }) => {
  const order = openOrder(demo);
  const unitsOf = (product: string) => order.lines!.find(({ name }) => name === product)!.weighableProductUnits;
  const tomatoes = unitsOf('Tomatoes');
  await shopWithRice(page, demo);
  await page.goto(`/orders-history/${order.id}`);
  await page
    .getByRole('button', { name: /edit|update/i })
    .first()
    .click();
  demo.delay(`/orders/${order.id}`, 1000);
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await expect(dialog(page).getByRole('progressbar')).toBeVisible();
  await expect(page).toHaveURL(/\/cart$/);
  await expect(dialog(page)).toBeHidden();
  // The specials appear only once the response with the cart has arrived.
  await expect(page.getByText('You save')).toBeVisible();
  const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  // One tap is enough, although the first request that prices the cart for the order's slot fails.
  const isLost = await failPricing(page);
  await page.getByRole('button', { name: 'Update Order' }).click();
  await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
  expect(isLost()).toBe(true);
  expect(order.lines!.find(({ name }) => name === 'Fresh milk 3%')!.quantity).toBe(3);
  expect(unitsOf('Tomatoes')).toBe(tomatoes);
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await page.getByRole('link', { name: 'Back to home screen' }).click();
  await page.getByRole('link', { name: /cart/i }).first().click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeHidden();
});

test('a shopper whose order is locked while they edit it gets their own cart back', async ({ page, demo }) => {
  const order = openOrder(demo);
  await (await openEditDialog(page, demo, { withRice: true })).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect.poll(() => cartContents(demo)).toHaveLength(order.itemsCount! + 1);
  order.isCustomerEditBlocked = true;
  await page.reload();
  const note = page.getByRole('alertdialog');
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(note).toContainText('Your order can no longer be changed');
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  expect(cartContents(demo)).toEqual([RICE]);
});

test('a shopper who cancels an order while editing it gets their own cart back', async ({ page, demo }) => {
  const order = openOrder(demo);
  await shopWithRice(page, demo);
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await page.goBack();
  await expect(page).toHaveURL(new RegExp(`/orders-history/${order.id}$`));
  await page.getByRole('button', { name: 'Cancel order' }).click();
  await dialog(page).getByRole('button', { name: 'Cancel order' }).click();
  await expect(dialog(page)).toContainText('Your order was cancelled');
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect.poll(() => [...editedIds(demo), ...cartContents(demo)]).toEqual([RICE]);
  await page.getByRole('link', { name: /cart/i }).first().click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
});

test('if another device has changed the cart, “Update order” asks the shopper to check the new total', async ({
  page,
  demo,
}) => {
  const order = openOrder(demo);
  const before = order.totalAmount;
  await shopWithRice(page, demo);
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  // The request that puts the order's products into the cart.
  const isRead = page.waitForResponse(response => /"source"/.test(response.request().postData() ?? ''));
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  const update = page.getByRole('button', { name: /^Update order/i });
  await isRead;
  await expect(update).toContainText(`₪${before}`);
  const edited = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId)!;
  const { id } = demo.state.products.find(({ names }) => names[2].short === 'Jasmine rice')!;
  // Adds the product only after the tap. Before it, the app may still load the cart in the background, and would show
  // the new total too early.
  await update.evaluate(button => button.addEventListener('pointerdown', () => button.classList.add('pressed')));
  await page.route(/\/carts\//, async route => {
    if (await page.locator('.pressed').count())
      edited.lines.set(String(id), { retailerProductId: id, quantity: 2, type: 1 });
    await route.continue();
  });
  await update.click();
  const notice = page.getByRole('alertdialog');
  await expect(notice).toContainText('Your cart has changed. Please check the new total.');
  expect(order.totalAmount).toBe(before);
  await notice.getByRole('button', { name: 'OK' }).click();
  await expect(update).not.toContainText(`₪${before}`);
  await update.click();
  await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
  expect(order.totalAmount).toBeCloseTo(before! + 27.8);
});

test('in the order dialog, “Update order items” closes the dialog and puts the order’s products into the cart', async ({
  page,
  demo,
}) => {
  const { id } = openOrder(demo);
  await shopWithRice(page, demo);
  // The browser's "forward" leads to this URL if the shopper has closed the list of slots.
  await page.goto(`/cart?updateOrderV2=1&step=TIMESLOT&isCancelOnClose=true&orderId=${id}`);
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect(dialog(page)).toBeHidden();
  await expect(page).toHaveURL(/\/cart$/);
  expect(editedIds(demo)).toEqual([id]);
});

test('a shopper who begins to edit a second order is warned that the cart will be cleared', async ({ page, demo }) => {
  const order = openOrder(demo);
  const other = { ...structuredClone(order), id: order.id + 1 };
  const isLost = dialog(page).getByText('will be cleared');
  await (await openEditDialog(page, demo)).click();
  await expect.poll(() => cartContents(demo)).toHaveLength(order.itemsCount!);
  demo.state.orders.push(other);
  for (const [{ id }, times] of [
    [other, 1],
    [order, 0],
  ] as const) {
    await clickLink(page, `/orders-history/${id}`);
    await page.getByRole('button', { name: 'Edit order' }).click();
    await dialog(page).getByRole('button', { name: 'Update order items' }).waitFor();
    await expect(isLost).toHaveCount(times);
    await dialog(page).getByRole('button', { name: 'Close' }).click();
  }
});

test('a shopper who edits an order with wine is asked for their age', async ({ page, demo }) => {
  const wine = demo.state.products.find(({ names }) => names[2].short === 'Chardonnay')!;
  const milk = openOrder(demo).lines!.find(({ name }) => name === 'Fresh milk 3%')!;
  Object.assign(milk, { product: wine, productId: wine.productId, name: 'Chardonnay' });
  await (await openEditDialog(page, demo)).click();
  await expect.poll(() => cartContents(demo).join()).toContain('Chardonnay');
  await page.getByRole('button', { name: 'I am over' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  await expect(page.locator('cart-line', { hasText: 'Chardonnay' })).toBeVisible();
});

test('a shopper who closes the list of new delivery times can still edit the order’s products', async ({
  page,
  demo,
}) => {
  const { order } = await openSlotsOfOrder(page, demo);
  const readCart = await holdRequests(page, /\/carts\b/);
  await page.reload();
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect(dialog(page)).toHaveCount(0);
  await clickLink(page, `/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await readCart();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  expect(editedIds(demo)).toEqual([order.id]);
});

test('if an order can’t be opened for editing, the shopper can try again', async ({ page, demo }) => {
  const launch = await openEditDialog(page, demo);
  demo.fail('/carts', 503);
  await launch.click();
  await expect(page.getByRole('alertdialog')).toContainText('Something went wrong');
  demo.fail('/carts', 200);
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(dialog(page).getByRole('progressbar')).toBeHidden();
  await launch.click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
});

test('if the response to “Update order items” is lost, the order can still be edited', async ({ page, demo }) => {
  const launch = await openEditDialog(page, demo);
  await page.route(/\/reopen\//, route => route.fetch().then(() => route.abort()));
  await page.route(/\/cancelEdit\//, route => route.abort());
  await launch.click();
  const note = page.getByRole('alertdialog').filter({ hasText: 'in the middle of editing' });
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Update Order' })).toBeVisible();
});

test.describe('in a shop that asks for the payment card’s CVV before it updates an order', () => {
  test.use({ settings: { changeTimeSlot, cvvUpdateConfirm: true } });

  test('the CVV dialog shows the total with the fee for the new delivery time', async ({ page, demo }) => {
    const paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    Object.assign(openOrder(demo), { paymentData });
    const card = { id: 31, lastFourDigits: '4242', isActive: true };
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [card];
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    const asked = page.locator('qv-update-cvv-confirm-dialog');
    const price = await asked.locator('.price').innerText();
    await asked.getByRole('button', { name: 'Back to cart' }).click();

    const { lines } = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId)!;
    const [key, fee] = [...lines].find(([, { type }]) => type === 2)!;
    lines.delete(key);
    lines.set('9001', { ...fee, retailerProductId: 9001 });
    await page.getByRole('button', { name: 'Update Order' }).click();
    await expect(asked.locator('.price')).toHaveText(price);
    await asked.getByLabel('CVV').fill('123');
    await asked.getByRole('button', { name: 'Confirm Update' }).click();
    await expect.poll(() => order.shippingTimeFrom).toContain('T18');
  });
});

test.describe('in a shop that asks for consent to cookies', () => {
  test.use({ retailer: { premiumFeaturesEnabled: [25], isCookieWallEnabled: true } });

  test('an order can be edited in a dialog that has opened before the one about cookies', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.goto(`/?updateOrderV2=1&step=LAUNCH_EDIT&orderId=${openOrder(demo).id}&isCancelOnClose=true`);
    await dialog(page).getByRole('button', { name: 'Update order items' }).click();
    await expect(page).toHaveURL(/\/cart$/);
    await expect(dialog(page)).toContainText('We use cookies');
  });
});

test.describe('in a shop where orders can be changed until they are packed', () => {
  test.use({ settings: { changeTimeSlot, updateOrderType: '1' } });

  test('the order confirmation says until when the order can be changed', async ({ page, demo }) => {
    await logIn(page, demo);
    const order = openOrder(demo);
    const until = page.getByText('You can change your order and its delivery time until');
    await page.goto(`/cart/checkout/finish/${order.id}`);
    await expect(until).toBeVisible();
    const inHours = (hours: number) => new Date(shopTime(demo.state).getTime() + hours * 3_600_000).toISOString();
    Object.assign(order, { shippingTimeFrom: inHours(2), shippingTimeTo: inHours(4) });
    await page.reload();
    await page.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('button', { name: 'Edit order' })).toBeVisible();
    await expect(until).toHaveCount(0);
  });
});
