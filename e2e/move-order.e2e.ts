import type { Page, Route } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import {
  RICE,
  changeTimeSlot,
  confirmButton,
  dialog,
  editedIds,
  feesInEdit,
  openOrder,
  chooseHours,
  openEditDialog,
  openSlotsOfOrder,
} from './placed-order.ts';
import { FULL, cartContents, expect, fillCard, holdRequests, blockScript, test } from './shop.ts';

test.use({ retailer: { premiumFeaturesEnabled: [25] }, settings: { changeTimeSlot } });

/** The script that sends the update of an order. */
const CODE = /\/update-from-cart-[^/]*\.js$/;

/** Marks all slots on the day of the order as taken by other shoppers. */
function fillDayOfOrder(demo: Demo): void {
  const day = Math.floor(Date.parse(openOrder(demo).shippingTimeFrom!) / 86_400_000) % 1e4;
  for (let number = 0; number < 10; number++) demo.state.takenSlots.add((101 * 1e5 + day) * 10 + number);
}

test('changing an order’s delivery slot is possible even with almost no credit left', async ({ page, demo }) => {
  const office = demo.state.shoppers.find(({ id }) => id === 501)!;
  Object.assign(office, { isCreditCustomer: true, creditCustomerRemainingSum: 1 });
  await page.addLocatorHandler(page.getByRole('button', { name: 'Start shopping' }), greeting => greeting.click());
  const { order } = await openSlotsOfOrder(page, demo);
  await chooseHours(page, '16:00 - 18:00');
  await confirmButton(page).click();
  await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
});

for (const storage of ['free', 'full']) {
  test(`changing an order’s delivery slot keeps the cart (device storage: ${storage})`, async ({ page, demo }) => {
    if (storage === 'full') await page.addInitScript(FULL);
    const { order, before } = await openSlotsOfOrder(page, demo);
    await expect(confirmButton(page)).toBeDisabled();
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toBe(before.shippingTimeFrom!.replace('T10', 'T18'));
    expect(order.lines!.map(({ name }) => name).sort()).toEqual(before.lines!.map(({ name }) => name).sort());
    expect(order.totalAmount).toBeCloseTo(before.totalAmount! + 5);
    // The cart behind the dialog says the same.
    await expect(dialog(page).getByRole('heading', { name: 'has been updated' }).first()).toBeFocused();
    await dialog(page).getByRole('button', { name: 'Back To Home Page' }).click();
    await expect(page.getByText('18:00 - 20:00')).toBeVisible();
    expect(cartContents(demo)).toEqual([RICE]);
    await page.getByRole('link', { name: /cart/i }).first().click();
    await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  });
}

test.describe('in a shop that doesn’t store credit cards', () => {
  test.use({
    settings: { changeTimeSlot, cvvUpdateConfirm: true, creditCard3DSModes: [3], creditCardMode: 'ONE_TIME' },
  });

  test('changing an order’s delivery slot authorises the card for the new total', async ({ page, demo }) => {
    const { order } = await openSlotsOfOrder(page, demo);
    order.paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    await chooseHours(page, '18:00 - 20:00');
    const sent = page.waitForRequest(/_checkoutUpdate/);
    await confirmButton(page).click();
    await fillCard(page.frameLocator('iframe'), '5566');
    const { payment } = (await sent).postDataJSON();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(payment.preAuthAmount).toBe(order.totalAmount);
  });
});

test.describe('for an order from another branch than the chosen one', () => {
  test.use({ area: null });

  test.beforeEach(async ({ page, demo }) => {
    const { id, areas } = demo.state.retailer.branches.find(branch => branch.id !== 1)!;
    await page.addInitScript(
      ([branch, area]) => {
        if (parent !== window || localStorage['zentaroBranchId']) return;
        Object.assign(localStorage, { zentaroBranchId: branch, zentaroBranchAreaId: area, zentaroIsAreaChosen: true });
      },
      [id, areas[0].id],
    );
  });

  test('the shopper can change the delivery slot', async ({ page, demo }) => {
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
  });

  test('closing the list of delivery slots returns to the chosen branch and its cart', async ({ page, demo }) => {
    const delay = (ms: number) => [...demo.state.carts.keys()].forEach(id => demo.delay(`/carts/${id}`, ms));
    // Delays the cart while the app reloads for the order's branch, so that the slots appear before the app knows which
    // order the cart edits.
    page.on('request', request => {
      if (request.isNavigationRequest() && page.url().includes('/cart?updateOrderV2')) delay(3000);
    });
    await openSlotsOfOrder(page, demo);
    const isAnew = page.waitForEvent('load');
    await dialog(page).getByRole('button', { name: 'Close' }).click();
    delay(0);
    await isAnew;
    await expect(page).toHaveURL('/');
    await page.getByRole('link', { name: /cart/i }).first().click();
    await expect(page.getByRole('main')).toContainText('Basmati rice');
    await expect(dialog(page)).toHaveCount(0);
  });

  test('the confirmation of an update stays until the checkout reopens the chosen branch', async ({ page, demo }) => {
    const launch = await openEditDialog(page, demo, { withRice: true });
    demo.state.products.find(({ names }) => names[2].short === 'Strawberries')!.branch.isOutOfStock = true;
    await launch.click();
    await page.getByRole('button', { name: 'Update order' }).click();
    await dialog(page).getByRole('button', { name: 'OK, update' }).click();
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    await page.waitForTimeout(2000);
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    const isAnew = page.waitForEvent('load');
    await page.getByRole('button', { name: 'Checkout' }).click();
    await isAnew;
    await page.getByRole('button', { name: 'Checkout' }).click();
    await expect(page.getByRole('main')).toContainText('Haifa');
  });
});

test('a shopper who changes the delivery slot can replace a product that has sold out', async ({ page, demo }) => {
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  const { order } = await openSlotsOfOrder(page, demo);
  milk.branch.isOutOfStock = true;
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const missing = page.locator('edit-irrelevant-sales cart-line');
  const offers = page.locator('qv-product-suggestions');
  const findOffers = async () => {
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await missing.getByRole('button', { name: 'Replace' }).click();
  };
  await findOffers();
  await offers.getByText('Fresh milk 1%').first().click();
  await expect(page).not.toHaveURL(/updateOrderV2/);
  await page.goBack();
  await findOffers();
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

test('choosing a new slot has no effect if another device has just finished updating the order', async ({
  page,
  demo,
}) => {
  const { order } = await openSlotsOfOrder(page, demo);
  order.cartId = 99;
  const there = structuredClone(order);
  await chooseHours(page, '18:00 - 20:00');
  await confirmButton(page).click();
  const notice = page.getByRole('alertdialog');
  await expect(notice).toContainText('finished editing your order on a different device');
  await notice.getByRole('button', { name: 'OK' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  expect(order).toEqual(there);
  expect(editedIds(demo)).toEqual([]);
});

for (const [name, leave] of [
  ['with “Close”', (page: Page) => dialog(page).getByRole('button', { name: 'Close' }).click()],
  ['with “back”', (page: Page) => page.goBack()],
] as const) {
  test(`leaving the list of delivery slots changes neither order nor cart (${name})`, async ({ page, demo }) => {
    const { order, before } = await openSlotsOfOrder(page, demo);
    await page.route(/\/carts/, async route => {
      await new Promise(resolve => setTimeout(resolve, 1000));
      await route.continue();
    });
    await leave(page);
    // The products of the order mustn't appear in the cart, not even for a moment.
    await expect(dialog(page)).toBeHidden();
    expect(await page.locator('cart-line').allTextContents()).toEqual([expect.stringContaining('Basmati rice')]);
    await expect.poll(() => editedIds(demo)).toEqual([]);
    await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
    await expect.poll(() => cartContents(demo)).toEqual([RICE]);
    expect(order).toEqual(before);
  });

  test(`closing the list of delivery slots doesn’t close an alert on top of it (${name})`, async ({ page, demo }) => {
    await openSlotsOfOrder(page, demo);
    const answer = await holdRequests(page, /\/cancelEdit/);
    await leave(page);
    await page.evaluate(() => postMessage({ name: 'cart.lines.error', errors: [] }));
    await expect(dialog(page)).toHaveCount(2);
    await answer();
    await expect(dialog(page)).toHaveCount(1);
    await expect(dialog(page)).toContainText('were not saved correctly');
  });
}

/** Makes the milk in the order unavailable on every day. */
function stopSellingMilk(demo: Demo): void {
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  const never = { start: '2020-01-01', end: '2090-01-01' };
  Object.assign(milk, {
    productTagsData: [{ typeId: 9, isActive: true, sellDaysType: 2, sellDaysUnavailableDateRange: never }],
  });
}

test.describe('if a product of the order isn’t available for the new slot', () => {
  test.use({ settings: { changeTimeSlot, specialsCalculationTime: '1' } });

  test('if the program code for the update can’t be loaded, the shopper can confirm the new slot again', async ({
    page,
    demo,
    inApp,
  }) => {
    await blockScript(page, inApp, CODE);
    stopSellingMilk(demo);
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await dialog(page).getByRole('button', { name: 'OK, update' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await page.unroute(CODE);
    await dialog(page).getByRole('button', { name: 'Change delivery date' }).click();
    await confirmButton(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
  });

  test('opening the cart in another tab doesn’t undo the choice of the new slot', async ({ page, demo, context }) => {
    stopSellingMilk(demo);
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    const update = dialog(page).getByRole('button', { name: 'OK, update' });
    await update.waitFor();
    const other = await context.newPage();
    await other.goto(new URL('/cart', page.url()).href);
    await other.getByRole('alertdialog').getByRole('button').click();
    await expect.poll(() => feesInEdit(demo)).toEqual([9001]);
    await page.bringToFront();
    await update.click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
    expect(order.lines!.flatMap(({ type, product }) => (type === 2 ? product!.id : []))).toEqual([9003]);
  });

  test('if the shopper changes a quantity and then closes the list of slots, the new quantity stays', async ({
    page,
    demo,
  }) => {
    const { id } = openOrder(demo);
    stopSellingMilk(demo);
    await (await openEditDialog(page, demo)).click();
    const line = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
    await line.getByRole('button', { name: 'Increase the amount' }).click();
    await expect.poll(() => cartContents(demo)).toContain('Fresh milk 3% 3 units');

    await page.goBack();
    await page.getByRole('button', { name: 'Edit order' }).click();
    await dialog(page).getByRole('button', { name: 'Update delivery time' }).click();
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await dialog(page).getByRole('button', { name: 'Change delivery date' }).click();
    await expect(dialog(page).getByRole('button', { name: '18:00 - 20:00' })).toHaveAttribute('aria-pressed', 'true');
    await dialog(page).getByRole('button', { name: 'Close' }).click();
    await expect(line.getByRole('textbox')).toHaveValue('3');
    expect([editedIds(demo), cartContents(demo)]).toEqual([[id], expect.arrayContaining(['Fresh milk 3% 3 units'])]);
  });
});

test('closing the list of delivery slots shows the shopper’s cart, even if it loads slowly', async ({ page, demo }) => {
  const slowly = async (route: Route) => {
    await new Promise(resolve => setTimeout(resolve, 8000));
    await route.continue();
  };
  await page.route(/\/carts\?/, slowly, { times: 1 });
  await openSlotsOfOrder(page, demo);
  await dialog(page).getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await expect.poll(() => cartContents(demo)).toEqual([RICE]);
});

test('if another shopper takes the new slot first, the order keeps its old delivery slot', async ({ page, demo }) => {
  const { order, before } = await openSlotsOfOrder(page, demo);
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await chooseHours(page, '18:00 - 20:00');
  fillDayOfOrder(demo);
  await confirmButton(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('Time slot unavailable');
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('main')).toContainText(`Order ${order.id}`);
  await expect.poll(() => feesInEdit(demo)).toEqual([9001]);
  expect(cartContents(demo)).toHaveLength(order.itemsCount! + 1);
  expect(order).toEqual(before);
});

test.describe('in a shop whose cart shows the delivery fee', () => {
  test.use({ settings: { changeTimeSlot, includeDeliveryFeeInCart: true } });

  test('editing an order after changing its delivery slot keeps the new delivery fee', async ({ page, demo }) => {
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    await dialog(page).getByRole('button', { name: 'Back To Home Page' }).click();
    const { totalAmount } = order;

    await page.getByRole('button', { name: 'Update order' }).click();
    await dialog(page).getByRole('button', { name: 'Update order items' }).click();
    const fee = page.getByRole('button', { name: 'Delivery fee ₪24.90' });
    await expect(fee).toBeVisible();
    await expect.poll(() => feesInEdit(demo)).toEqual([9003]);
    await page.reload();
    await page.getByRole('alertdialog').getByRole('button').click();
    await expect(fee).toBeVisible();
    await page.getByRole('button', { name: 'Update Order' }).click();
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    expect(order.totalAmount).toBe(totalAmount);
  });
});

test('“back” cancels a change of the delivery slot while the new total is calculated', async ({ page, demo }) => {
  const { order, before } = await openSlotsOfOrder(page, demo);
  await chooseHours(page, '18:00 - 20:00');
  let answer!: () => void;
  const isBack = new Promise<void>(resolve => (answer = resolve));
  await page.route(/\/carts\//, route =>
    route.request().postData()?.includes('timeTravel') ? isBack.then(() => route.fallback()) : route.fallback(),
  );
  const pricing = page.waitForRequest(request => !!request.postData()?.includes('timeTravel'));
  await confirmButton(page).click();
  await pricing;
  await page.goBack();
  answer();
  await expect(dialog(page)).toBeHidden();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await page.waitForTimeout(2000);
  expect(order).toEqual(before);
  expect([editedIds(demo), cartContents(demo)]).toEqual([[], [RICE]]);
});

test.describe('in a shop that asks for the card’s CVV before it updates an order', () => {
  test.use({ settings: { changeTimeSlot, cvvUpdateConfirm: true } });

  test.beforeEach(({ demo }) => {
    const paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    Object.assign(openOrder(demo), { paymentData });
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [
      { id: 31, lastFourDigits: '4242', isActive: true },
    ];
  });

  test('an alert appears if the new slot is taken before the shopper enters the CVV', async ({ page, demo }) => {
    await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    const card = page.locator('qv-update-cvv-confirm-dialog');
    await card.getByRole('button', { name: 'Back to cart' }).click();
    await expect(page.getByRole('main')).toContainText('18:00 - 20:00');
    fillDayOfOrder(demo);
    await page.getByRole('button', { name: 'Update Order' }).click();
    await card.getByLabel('CVV').fill('123');
    await card.getByRole('button', { name: 'Confirm Update' }).click();
    const told = page.getByRole('alertdialog');
    await expect(told).toContainText('Time slot unavailable');
    await told.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('main')).not.toContainText('18:00 - 20:00');
    await expect.poll(() => feesInEdit(demo)).toEqual([9001]);
  });

  test('the new slot stays chosen after the shop has refused the update', async ({ page, demo }) => {
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    const card = page.locator('qv-update-cvv-confirm-dialog');
    await card.getByRole('button', { name: 'Back to cart' }).click();
    const refusals = [
      { error: 'Some are gone', missingProducts: [{ title: 'Rye bread' }] },
      { error: 'Our tills are closed' },
    ];
    await page.route(/_checkoutUpdate/, route => {
      const json = refusals.shift();
      return json ? route.fulfill({ status: 400, json }) : route.fallback();
    });
    const update = async () => {
      await page.getByRole('button', { name: 'Update Order' }).click();
      await card.getByLabel('CVV').fill('123');
      await card.getByRole('button', { name: 'Confirm Update' }).click();
    };
    while (refusals.length) {
      await update();
      await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    }
    await update();
    await expect.poll(() => order.shippingTimeFrom).toContain('T18');
  });

  test('the new slot stays chosen after “Back to cart” in the CVV dialog', async ({ page, demo }) => {
    const { order } = await openSlotsOfOrder(page, demo);
    await chooseHours(page, '18:00 - 20:00');
    await confirmButton(page).click();
    const card = page.locator('qv-update-cvv-confirm-dialog');
    await expect(card).toContainText('18:00 - 20:00');
    await card.getByRole('button', { name: 'Back to cart' }).click();
    const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
    await milk.getByRole('button', { name: 'Increase the amount' }).click();
    // Opening the list of slots and going back keeps the new slot, too.
    await page.getByRole('button', { name: /^Save & change/i }).click();
    await expect(dialog(page).getByRole('button', { name: '18:00 - 20:00' })).toHaveAttribute('aria-pressed', 'true');
    await page.goBack();
    await expect(page.getByRole('main')).toContainText('18:00 - 20:00');
    await page.getByRole('button', { name: 'Update Order' }).click();
    await expect(card).toContainText('18:00 - 20:00');
    expect(feesInEdit(demo)).toEqual([9003]);
    await card.getByLabel('CVV').fill('123');
    await card.getByRole('button', { name: 'Confirm Update' }).click();
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    expect(order.shippingTimeFrom).toContain('T18');
    expect(order.lines!.find(({ name }) => name === 'Fresh milk 3%')!.quantity).toBe(3);
  });
});
