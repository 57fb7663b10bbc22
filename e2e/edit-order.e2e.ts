import { shopTime } from '../demo/areas.ts';
import {
  RICE,
  changeTimeSlot,
  confirm,
  dialog,
  editedIds,
  openOrder,
  pick,
  toLaunch,
  toSlots,
} from './placed-order.ts';
import { cart, expect, follow, hold, logIn, loseCode, losePricing, shopWithRice, test } from './shop.ts';

test.use({ retailer: { premiumFeaturesEnabled: [25] }, settings: { changeTimeSlot } });

test('an edit whose code can’t be fetched says so, and leaves the keyboard in its dialog', async ({
  page,
  demo,
  inApp,
}) => {
  await loseCode(page, inApp, /\/edit-entry-[^/]*\.js$/);
  await shopWithRice(page, demo);
  await page.goto('/');
  await page.getByRole('button', { name: 'Update order' }).click();
  await dialog(page).getByRole('button', { name: 'Update delivery time' }).press('Enter');
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alertdialog')).toBeHidden();
  await page.keyboard.press('Escape');
  await expect(dialog(page)).toBeHidden();
});

test('an update whose code can’t be fetched says so', async ({ page, demo, inApp }) => {
  await loseCode(page, inApp, /\/update-from-cart-[^/]*\.js$/);
  await toSlots(page, demo);
  await pick(page, '18:00 - 20:00');
  await confirm(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
});

test('products of an order are changed in the cart', async ({ page, demo }) => {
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
  // Its specials come with the cart's answer.
  await expect(page.getByText('You save')).toBeVisible();
  const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  // One press is enough, although the request that prices the cart for its slot gets lost.
  const isLost = await losePricing(page);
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

test('an order whose change the shop stops isn’t ordered a second time', async ({ page, demo }) => {
  const order = openOrder(demo);
  await (await toLaunch(page, demo, { withRice: true })).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect.poll(() => cart(demo)).toHaveLength(order.itemsCount! + 1);
  order.isCustomerEditBlocked = true;
  await page.reload();
  const note = page.getByRole('alertdialog');
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(note).toContainText('Your order can no longer be changed');
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  expect(cart(demo)).toEqual([RICE]);
});

test('an order that is cancelled while it is changed leaves the cart to the shopper’s own products', async ({
  page,
  demo,
}) => {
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
  await expect.poll(() => [...editedIds(demo), ...cart(demo)]).toEqual([RICE]);
  await page.getByRole('link', { name: /cart/i }).first().click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
});

test('what another device puts into a changed order is read before the order costs it', async ({ page, demo }) => {
  const order = openOrder(demo);
  const before = order.totalAmount;
  await shopWithRice(page, demo);
  await page.goto(`/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  // The request with which the order comes into the cart.
  const isRead = page.waitForResponse(response => /"source"/.test(response.request().postData() ?? ''));
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  const update = page.getByRole('button', { name: /^Update order/i });
  await isRead;
  await expect(update).toContainText(`₪${before}`);
  const edited = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId)!;
  const { id } = demo.state.products.find(({ names }) => names[2].short === 'Jasmine rice')!;
  // Not before the press: the cart may still be read in the background.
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

test('the choice of what to change gives way to the products also where it stands over the cart', async ({
  page,
  demo,
}) => {
  const { id } = openOrder(demo);
  await shopWithRice(page, demo);
  // As after "forward" to the slots of an edit that was given up.
  await page.goto(`/cart?updateOrderV2=1&step=TIMESLOT&isCancelOnClose=true&orderId=${id}`);
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect(dialog(page)).toBeHidden();
  await expect(page).toHaveURL(/\/cart$/);
  expect(editedIds(demo)).toEqual([id]);
});

test('who turns to another order in the midst of an edit reads that what is in the cart goes', async ({
  page,
  demo,
}) => {
  const order = openOrder(demo);
  const other = { ...structuredClone(order), id: order.id + 1 };
  const isLost = dialog(page).getByText('will be cleared');
  await (await toLaunch(page, demo)).click();
  await expect.poll(() => cart(demo)).toHaveLength(order.itemsCount!);
  demo.state.orders.push(other);
  for (const [{ id }, times] of [
    [other, 1],
    [order, 0],
  ] as const) {
    await follow(page, `/orders-history/${id}`);
    await page.getByRole('button', { name: 'Edit order' }).click();
    await dialog(page).getByRole('button', { name: 'Update order items' }).waitFor();
    await expect(isLost).toHaveCount(times);
    await dialog(page).getByRole('button', { name: 'Close' }).click();
  }
});

test('an order keeps its wine on a device that doesn’t know the shopper’s age', async ({ page, demo }) => {
  const wine = demo.state.products.find(({ names }) => names[2].short === 'Chardonnay')!;
  const milk = openOrder(demo).lines!.find(({ name }) => name === 'Fresh milk 3%')!;
  Object.assign(milk, { product: wine, productId: wine.productId, name: 'Chardonnay' });
  await (await toLaunch(page, demo)).click();
  await expect.poll(() => cart(demo).join()).toContain('Chardonnay');
  await page.getByRole('button', { name: 'I am over' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  await expect(page.locator('cart-line', { hasText: 'Chardonnay' })).toBeVisible();
});

test('who closes the slots before the cart has come, and then edits the order after all, has it in edit', async ({
  page,
  demo,
}) => {
  const { order } = await toSlots(page, demo);
  const readCart = await hold(page, /\/carts\b/);
  await page.reload();
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect(dialog(page)).toHaveCount(0);
  await follow(page, `/orders-history/${order.id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  await dialog(page).getByRole('button', { name: 'Update order items' }).click();
  await readCart();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await page.waitForLoadState('networkidle');
  expect(editedIds(demo)).toEqual([order.id]);
});

test('an edit that gets no cart says so, and begins at the next tap', async ({ page, demo }) => {
  const launch = await toLaunch(page, demo);
  demo.fail('/carts', 503);
  await launch.click();
  await expect(page.getByRole('alertdialog')).toContainText('Something went wrong');
  demo.fail('/carts', 200);
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(dialog(page).getByRole('progressbar')).toBeHidden();
  await launch.click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
});

test('an edit that began unheard and couldn’t be ended goes on, and is no other device’s', async ({ page, demo }) => {
  const launch = await toLaunch(page, demo);
  await page.route(/\/reopen\//, route => route.fetch().then(() => route.abort()));
  await page.route(/\/cancelEdit\//, route => route.abort());
  await launch.click();
  const note = page.getByRole('alertdialog').filter({ hasText: 'in the middle of editing' });
  await note.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line', { hasText: 'Fresh milk 3%' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Update Order' })).toBeVisible();
});

test.describe('where a changed order needs its card once more', () => {
  test.use({ settings: { changeTimeSlot, cvvUpdateConfirm: true } });

  test('that is asked for the delivery, too, though another device has put in what the old time costs', async ({
    page,
    demo,
  }) => {
    const paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    Object.assign(openOrder(demo), { paymentData });
    const card = { id: 31, lastFourDigits: '4242', isActive: true };
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [card];
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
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

test.describe('where orders may be changed until they are packed', () => {
  test.use({ settings: { changeTimeSlot, updateOrderType: '1' } });

  test('the thanks say until when an order may move, as long as it may', async ({ page, demo }) => {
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
