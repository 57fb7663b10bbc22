import type { Page, Route } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import {
  RICE,
  changeTimeSlot,
  confirm,
  dialog,
  editedIds,
  fees,
  openOrder,
  pick,
  toLaunch,
  toSlots,
} from './placed-order.ts';
import { FULL, cart, expect, fillCard, hold, loseCode, test } from './shop.ts';

test.use({ retailer: { premiumFeaturesEnabled: [25] }, settings: { changeTimeSlot } });

/** Sends the update. */
const CODE = /\/update-from-cart-[^/]*\.js$/;

/** Others are quicker, on the whole day of the order. */
function takeSlots(demo: Demo): void {
  const day = Math.floor(Date.parse(openOrder(demo).shippingTimeFrom!) / 86_400_000) % 1e4;
  for (let number = 0; number < 10; number++) demo.state.takenSlots.add((101 * 1e5 + day) * 10 + number);
}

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

test.describe('where cards have to be proved, but aren’t kept', () => {
  test.use({
    settings: { changeTimeSlot, cvvUpdateConfirm: true, creditCard3DSModes: [3], creditCardMode: 'ONE_TIME' },
  });

  test('the card stands for all that the moved order costs', async ({ page, demo }) => {
    const { order } = await toSlots(page, demo);
    order.paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    await pick(page, '18:00 - 20:00');
    const sent = page.waitForRequest(/_checkoutUpdate/);
    await confirm(page).click();
    await fillCard(page.frameLocator('iframe'), '5566');
    const { payment } = (await sent).postDataJSON();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(payment.preAuthAmount).toBeCloseTo(order.totalAmount!);
  });
});

test.describe('on a device that is set to another branch', () => {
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

  test('the way to the slots leads there, though the app starts anew for the order’s branch', async ({
    page,
    demo,
  }) => {
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
  });

  test('whoever only looks at the slots is back in their own branch, and asked nothing more', async ({
    page,
    demo,
  }) => {
    const delay = (ms: number) => [...demo.state.carts.keys()].forEach(id => demo.delay(`/carts/${id}`, ms));
    // Where the app starts anew for the order's branch, the slots are there before the cart says what it edits.
    page.on('request', request => {
      if (request.isNavigationRequest() && request.url().includes('updateOrderV2')) delay(3000);
    });
    await toSlots(page, demo);
    const isAnew = page.waitForEvent('load');
    await dialog(page).getByRole('button', { name: 'Close' }).click();
    delay(0);
    await isAnew;
    await expect(page).toHaveURL('/');
    await page.getByRole('link', { name: /cart/i }).first().click();
    await expect(page.getByRole('main')).toContainText('Basmati rice');
    await expect(dialog(page)).toHaveCount(0);
  });
});

test('what is sold out in the new slot can be replaced there', async ({ page, demo }) => {
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  const { order } = await toSlots(page, demo);
  milk.branch.isOutOfStock = true;
  await page.reload();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const missing = page.locator('edit-irrelevant-sales cart-line');
  const offers = page.locator('qv-product-suggestions');
  const findOffers = async () => {
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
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

for (const [name, leave] of [
  ['closes the slots', (page: Page) => dialog(page).getByRole('button', { name: 'Close' }).click()],
  ['goes back from the slots', (page: Page) => page.goBack()],
] as const) {
  test(`whoever ${name} has neither changed the order nor lost a cart`, async ({ page, demo }) => {
    const { order, before } = await toSlots(page, demo);
    await page.route(/\/carts/, async route => {
      await new Promise(resolve => setTimeout(resolve, 1000));
      await route.continue();
    });
    await leave(page);
    // Not even for a moment is it the order's cart.
    await expect(dialog(page)).toBeHidden();
    expect(await page.locator('cart-line').allTextContents()).toEqual([expect.stringContaining('Basmati rice')]);
    await expect.poll(() => editedIds(demo)).toEqual([]);
    await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
    await expect.poll(() => cart(demo)).toEqual([RICE]);
    expect(order).toEqual(before);
  });

  test(`what is said while whoever ${name} waits stays to be read`, async ({ page, demo }) => {
    await toSlots(page, demo);
    const answer = await hold(page, /\/cancelEdit/);
    await leave(page);
    await page.evaluate(() => postMessage({ name: 'cart.lines.error', errors: [] }));
    await expect(dialog(page)).toHaveCount(2);
    await answer();
    await expect(dialog(page)).toHaveCount(1);
    await expect(dialog(page)).toContainText('were not saved correctly');
  });
}

/** The milk of the order, on no day. */
function neverSell(demo: Demo): void {
  const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  const never = { start: '2020-01-01', end: '2090-01-01' };
  Object.assign(milk, {
    productTagsData: [{ typeId: 9, isActive: true, sellDaysType: 2, sellDaysUnavailableDateRange: never }],
  });
}

test.describe('where specials count on the day of the delivery', () => {
  test.use({ settings: { changeTimeSlot, specialsCalculationTime: '1' } });

  test('whoever goes back to the slots after a failed update can try the same one again', async ({
    page,
    demo,
    inApp,
  }) => {
    await loseCode(page, inApp, CODE);
    neverSell(demo);
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    await dialog(page).getByRole('button', { name: 'OK, update' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await page.unroute(CODE);
    await dialog(page).getByRole('button', { name: 'Change delivery date' }).click();
    await confirm(page).click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
  });

  test('a cart that opens in another tab meanwhile doesn’t keep the order from its new time', async ({
    page,
    demo,
    context,
  }) => {
    neverSell(demo);
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    const update = dialog(page).getByRole('button', { name: 'OK, update' });
    await update.waitFor();
    const other = await context.newPage();
    await other.goto(new URL('/cart', page.url()).href);
    await other.getByRole('alertdialog').getByRole('button').click();
    await expect.poll(() => fees(demo)).toEqual([9001]);
    await page.bringToFront();
    await update.click();
    await expect(dialog(page)).toContainText(`Order ID: ${order.id}`);
    expect(order.shippingTimeFrom).toContain('T18');
    expect(order.lines!.flatMap(({ type, product }) => (type === 2 ? product!.id : []))).toEqual([9003]);
  });

  test('who looks at other slots for an order in edit keeps what was changed in it, and the slot on the way back', async ({
    page,
    demo,
  }) => {
    const { id } = openOrder(demo);
    neverSell(demo);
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
  takeSlots(demo);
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
  answer();
  await expect(dialog(page)).toBeHidden();
  await expect(page.locator('cart-line')).toHaveText([/Basmati rice/]);
  await page.waitForTimeout(2000);
  expect(order).toEqual(before);
  expect([editedIds(demo), cart(demo)]).toEqual([[], [RICE]]);
});

test.describe('where a changed order needs its card once more', () => {
  test.use({ settings: { changeTimeSlot, cvvUpdateConfirm: true } });

  test.beforeEach(({ demo }) => {
    const paymentData = { mainPayment: { paymentMethodId: 2, lastFourDigits: '4242' } };
    Object.assign(openOrder(demo), { paymentData });
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [
      { id: 31, lastFourDigits: '4242', isActive: true },
    ];
  });

  test('a new time that others take before the order is sent leaves the cart with the refusal', async ({
    page,
    demo,
  }) => {
    await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    const card = page.locator('qv-update-cvv-confirm-dialog');
    await card.getByRole('button', { name: 'Back to cart' }).click();
    await expect(page.getByRole('main')).toContainText('18:00 - 20:00');
    takeSlots(demo);
    await page.getByRole('button', { name: 'Update Order' }).click();
    await card.getByLabel('CVV').fill('123');
    await card.getByRole('button', { name: 'Confirm Update' }).click();
    const told = page.getByRole('alertdialog');
    await expect(told).toContainText('Time slot unavailable');
    await told.getByRole('button', { name: 'OK' }).click();
    await expect(page.getByRole('main')).not.toContainText('18:00 - 20:00');
    await expect.poll(() => fees(demo)).toEqual([9001]);
  });

  test('a new time stays for the next try when the order was refused for anything else', async ({ page, demo }) => {
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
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

  test('whoever turns back there goes on in the cart with the new time, and what it costs', async ({ page, demo }) => {
    const { order } = await toSlots(page, demo);
    await pick(page, '18:00 - 20:00');
    await confirm(page).click();
    const card = page.locator('qv-update-cvv-confirm-dialog');
    await expect(card).toContainText('18:00 - 20:00');
    await card.getByRole('button', { name: 'Back to cart' }).click();
    const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
    await milk.getByRole('button', { name: 'Increase the amount' }).click();
    // Who only looks at a further one keeps it, too.
    await page.getByRole('button', { name: /^Save & change/i }).click();
    await expect(dialog(page).getByRole('button', { name: '18:00 - 20:00' })).toHaveAttribute('aria-pressed', 'true');
    await page.goBack();
    await expect(page.getByRole('main')).toContainText('18:00 - 20:00');
    await page.getByRole('button', { name: 'Update Order' }).click();
    await expect(card).toContainText('18:00 - 20:00');
    expect(fees(demo)).toEqual([9003]);
    await card.getByLabel('CVV').fill('123');
    await card.getByRole('button', { name: 'Confirm Update' }).click();
    await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
    expect(order.shippingTimeFrom).toContain('T18');
    expect(order.lines!.find(({ name }) => name === 'Fresh milk 3%')!.quantity).toBe(3);
  });
});
