import type { Page, Route } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { FULL, cart, expect, loseCode, losePricing, shopWithRice, test } from './shop.ts';

const changeTimeSlot = { isActive: true, canUpdateBeforeHours: 4, maxPostponeDays: 7 };
test.use({ retailer: { premiumFeaturesEnabled: [25] }, settings: { changeTimeSlot } });

const RICE = 'Basmati rice 10 units';
const dialog = (page: Page) => page.getByRole('dialog');
const openOrder = ({ state }: Demo) =>
  state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
const confirm = (page: Page) => dialog(page).getByRole('button', { name: 'Confirm Update' });
const editedIds = ({ state }: Demo) => [...state.carts.values()].flatMap(({ editOrderId }) => editOrderId ?? []);
const fees = ({ state }: Demo) =>
  [...state.carts.values()].flatMap(({ lines, editOrderId }) =>
    editOrderId ? [...lines.values()].flatMap(each => (each.type === 2 ? each.retailerProductId : [])) : [],
  );

/** From the home screen to the slots, with a cart of the shopper's own. */
async function toSlots(page: Page, demo: Demo) {
  const order = openOrder(demo);
  const before = structuredClone(order);
  await shopWithRice(page, demo);
  await page.goto('/');
  await page.getByRole('button', { name: 'Update order' }).click();
  await dialog(page).getByRole('button', { name: 'Update delivery time' }).dblclick();
  await expect(confirm(page)).toBeVisible();
  return { order, before };
}

const pick = (page: Page, hours: string) => dialog(page).getByRole('button', { name: hours }).click();

test('who buys on credit may change the order that has taken nearly all of it', async ({ page, demo }) => {
  const office = demo.state.shoppers.find(({ id }) => id === 501)!;
  Object.assign(office, { isCreditCustomer: true, creditCustomerRemainingSum: 1 });
  await page.addLocatorHandler(page.getByRole('button', { name: 'Start shopping' }), greeting => greeting.click());
  const { order } = await toSlots(page, demo);
  await pick(page, '16:00 - 18:00');
  await confirm(page).click();
  await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
});

for (const device of ['', ' on a device that is full']) {
  test(`an order moves to another slot${device}, and the shopper’s own cart is as it was`, async ({ page, demo }) => {
    if (device) await page.addInitScript(FULL);
    const { order, before } = await toSlots(page, demo);
    await expect(confirm(page)).toBeDisabled();
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toBe(before.shippingTimeFrom!.replace('T10', 'T18'));
    expect(order.lines!.map(({ name }) => name).sort()).toEqual(before.lines!.map(({ name }) => name).sort());
    expect(order.totalAmount).toBeCloseTo(before.totalAmount! + 5);
    await dialog(page).getByRole('button', { name: 'Back To Home Page' }).click();
    await expect(page.getByText('18:00 - 20:00')).toBeVisible();
    expect(cart(demo)).toEqual([RICE]);
    await page.getByRole('link', { name: /cart/i }).first().click();
    await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  });
}

test.describe('on a device that is set to another branch', () => {
  test.use({ area: null });

  test('the way to the slots leads there, though the app starts anew for the order’s branch', async ({
    page,
    demo,
  }) => {
    const { id, areas } = demo.state.retailer.branches.find(branch => branch.id !== 1)!;
    await page.addInitScript(
      ([branch, area]) => {
        if (parent !== window || localStorage['zentaroBranchId']) return;
        Object.assign(localStorage, { zentaroBranchId: branch, zentaroBranchAreaId: area, zentaroIsAreaChosen: true });
      },
      [id, areas[0].id],
    );
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
  });
});

test('what is sold out in the new slot can be replaced there', async ({ page, demo }) => {
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  const { order } = await toSlots(page, demo);
  milk.branch.isOutOfStock = true;
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await pick(page, '18:00 - 20:00');
  await confirm(page).click();
  const missing = page.locator('edit-irrelevant-sales cart-line');
  await missing.getByRole('button', { name: 'Replace' }).click();
  const offers = page.locator('qv-product-suggestions');
  await offers
    .locator('qv-product-tile', { hasText: 'Fresh milk 1%' })
    .getByRole('button', { name: 'Replace' })
    .click();
  await offers.getByRole('button', { name: 'Confirm' }).click();
  await expect(missing).toHaveCount(0);
  await page.getByRole('button', { name: 'OK, update' }).click();
  await expect(dialog(page)).toHaveCount(1);
  await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
  expect(order.shippingTimeFrom).toContain('T18');
  const names = order.lines!.map(({ name }) => name);
  expect([names.includes('Fresh milk 1%'), names.includes('Fresh milk 3%')]).toEqual([true, false]);
});

test('an order that another device has updated meanwhile stays as it was made there', async ({ page, demo }) => {
  const { order } = await toSlots(page, demo);
  order.cartId = 99;
  const there = structuredClone(order);
  await pick(page, '18:00 - 20:00');
  await confirm(page).click();
  const notice = page.getByRole('alertdialog');
  await expect(notice).toContainText('finished editing your order on a different device');
  await notice.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  expect(order).toEqual(there);
  expect(editedIds(demo)).toEqual([]);
});

test('whoever closes the slots has neither changed the order nor lost a cart', async ({ page, demo }) => {
  const { order, before } = await toSlots(page, demo);
  await page.route(/\/carts/, async route => {
    await new Promise(resolve => setTimeout(resolve, 1000));
    await route.continue();
  });
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  // Not even for a moment is it the order's cart.
  await expect(dialog(page)).toBeHidden();
  expect(await page.locator('cart-line').allTextContents()).toEqual([expect.stringContaining('Basmati rice')]);
  await expect.poll(() => editedIds(demo)).toEqual([]);
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await expect.poll(() => cart(demo)).toEqual([RICE]);
  expect(order).toEqual(before);
});

test.describe('where specials count on the day of the delivery', () => {
  test.use({ settings: { changeTimeSlot, specialsCalculationTime: '1' } });

  test('who looks at other slots for an order in edit keeps what was changed in it, and the slot on the way back', async ({
    page,
    demo,
  }) => {
    const { id } = openOrder(demo);
    const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
    const never = { start: '2020-01-01', end: '2090-01-01' };
    Object.assign(milk, {
      productTagsData: [{ typeId: 9, isActive: true, sellDaysType: 2, sellDaysUnavailableDateRange: never }],
    });
    await (await toLaunch(page, demo)).click();
    const line = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
    await line.getByRole('button', { name: 'Increase the amount' }).click();
    await expect.poll(() => cart(demo)).toContain('Fresh milk 3% 3 units');

    await page.goBack();
    await page.getByRole('button', { name: 'Edit order' }).click();
    await dialog(page).getByRole('button', { name: 'Update delivery time' }).click();
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await dialog(page).getByRole('button', { name: 'Change delivery date' }).click();
    await expect(dialog(page).getByRole('button', { name: '18:00 - 20:00' })).toHaveAttribute('aria-pressed', 'true');
    await dialog(page).getByRole('button', { name: 'Close' }).click();
    await expect(line.getByRole('textbox')).toHaveValue('3');
    expect([editedIds(demo), cart(demo)]).toEqual([[id], expect.arrayContaining(['Fresh milk 3% 3 units'])]);
  });
});

test('a cart that is still being read when the edit begins comes back, too', async ({ page, demo }) => {
  const slowly = async (route: Route) => {
    await new Promise(resolve => setTimeout(resolve, 8000));
    await route.continue();
  };
  await page.route(/\/carts\?/, slowly, { times: 1 });
  await toSlots(page, demo);
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await expect.poll(() => cart(demo)).toEqual([RICE]);
});

test('a slot that was taken meanwhile leaves the order in edit, for what its own slot costs', async ({
  page,
  demo,
}) => {
  const { order, before } = await toSlots(page, demo);
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await pick(page, '18:00 - 20:00');
  const { takenSlots } = demo.state;
  const day = Math.floor(Date.parse(order.shippingTimeFrom!) / 86_400_000) % 1e4;
  for (let number = 0; number < 10; number++) takenSlots.add((101 * 1e5 + day) * 10 + number);
  await confirm(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('Time slot unavailable');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('main')).toContainText(`Order ${order.id}`);
  await expect.poll(() => fees(demo)).toEqual([9001]);
  expect(cart(demo)).toHaveLength(order.itemsCount! + 1);
  expect(order).toEqual(before);
});

test.describe('where the cart shows the delivery fee', () => {
  test.use({ settings: { changeTimeSlot, includeDeliveryFeeInCart: true } });

  test('an order keeps the fee of its own slot when it is changed', async ({ page, demo }) => {
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await dialog(page).getByRole('button', { name: 'Back To Home Page' }).click();
    const { totalAmount } = order;

    await page.getByRole('button', { name: 'Update order' }).click();
    await dialog(page).getByRole('button', { name: 'Update order items' }).click();
    const fee = page.getByRole('button', { name: 'Delivery fee ₪24.90' });
    await expect(fee).toBeVisible();
    await expect.poll(() => fees(demo)).toEqual([9003]);
    await page.reload();
    await page.getByRole('alertdialog').getByRole('button').click();
    await expect(fee).toBeVisible();
    await page.getByRole('button', { name: 'Update Order' }).click();
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    expect(order.totalAmount).toBe(totalAmount);
  });
});

test('whoever goes back while the cart is priced for another slot hasn’t updated the order', async ({ page, demo }) => {
  const { order, before } = await toSlots(page, demo);
  await pick(page, '18:00 - 20:00');
  let answer!: () => void;
  const isBack = new Promise<void>(resolve => (answer = resolve));
  await page.route(/\/carts\//, route =>
    route.request().postData()?.includes('timeTravel') ? isBack.then(() => route.fallback()) : route.fallback(),
  );
  const pricing = page.waitForRequest(request => !!request.postData()?.includes('timeTravel'));
  await confirm(page).click();
  await pricing;
  await page.goBack();
  await expect(dialog(page)).toBeHidden();
  answer();
  await expect.poll(() => fees(demo)).toEqual([9001]);
  await page.waitForTimeout(2000);
  expect(order).toEqual(before);
  await expect(page.getByRole('main')).toContainText(`Order ${order.id}`);
});

test('an update whose code can’t be fetched says so', async ({ page, demo, inApp }) => {
  await loseCode(page, inApp, /\/update-from-cart-[^/]*\.js$/);
  await toSlots(page, demo);
  await pick(page, '18:00 - 20:00');
  await confirm(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('No Internet connection');
});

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

/** Up to the button that puts the order into the cart, which is empty unless said otherwise. */
async function toLaunch(page: Page, demo: Demo, { withRice = false } = {}) {
  await shopWithRice(page, demo);
  if (!withRice) demo.state.carts.clear();
  await page.goto(`/orders-history/${openOrder(demo).id}`);
  await page.getByRole('button', { name: 'Edit order' }).click();
  const launch = dialog(page).getByRole('button', { name: 'Update order items' });
  await launch.waitFor();
  return launch;
}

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
