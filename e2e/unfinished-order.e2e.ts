import type { Page } from '@playwright/test';
import { freeSlots } from '../demo/areas.ts';
import { expressDelivery } from '../demo/data/retailer.ts';
import {
  expect,
  follow,
  loseSlots,
  next,
  place,
  pressCheckout,
  shopWithRice,
  takeSlot,
  test,
  toCart,
  toPayment,
} from './shop.ts';

const slots = (page: Page) => page.locator('slot-picker .slot');
const gone = (page: Page) => page.getByRole('alert').filter({ hasText: 'no longer available' });

/** The shopper looks at something else, and comes back to the order. */
async function lookAround(page: Page): Promise<void> {
  await follow(page, '/specials');
  await expect(page).toHaveURL(/\/specials$/);
  await follow(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
}

test('an order to another town keeps its area and its step, until the stored address changes', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await page.getByRole('combobox', { name: 'City' }).fill('Ramat Gan');
  await page.getByRole('option', { name: 'Ramat Gan' }).tap();
  await page.getByRole('combobox', { name: 'Street' }).fill('bialik');
  await page.getByRole('option', { name: 'Bialik St' }).tap();
  await next(page).click();
  await expect(page).toHaveURL(/times$/);
  await lookAround(page);
  await expect(page).toHaveURL(/times$/);
  await takeSlot(page, demo);
  // Rice for 149, and what Ramat Gan costs.
  await expect(page.locator('checkout-process footer .price')).toHaveText('₪173.90');

  Object.assign(demo.state.shoppers.find(({ id }) => id === 501)!.addresses![0], { houseNumber: '99' });
  await lookAround(page);
  await expect(page).toHaveURL(/address$/);
});

test('whichever way a shopper takes back in the checkout, "back" leads out of it from there', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await page.goto('/specials');
  await follow(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await page.getByRole('link', { name: 'Next' }).click();
  await next(page).click();
  await takeSlot(page, demo);
  await next(page).click();
  await expect(page).toHaveURL(/payment$/);
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page).toHaveURL(/times$/);
  await page.locator('checkout-view-indicator button').first().click();
  await expect(page).toHaveURL(/address$/);
  await page.goBack();
  await expect(page).toHaveURL(/before$/);
  await page.getByRole('link', { name: 'Next' }).click();
  await next(page).click();
  await expect(page).toHaveURL(/times$/);
  await page.reload();
  await expect(page).toHaveURL(/address$/);
  // Until the browser is there the step stays as it was.
  await page.evaluate(() => {
    const { go } = history;
    history.go = steps => setTimeout(() => go.call(history, steps), 500);
  });
  await page.getByRole('button', { name: 'Exit' }).click();
  expect(await page.locator('checkout-view-indicator').first().innerText()).toContain('Address');
  await expect(page).toHaveURL(/\/cart$/);
  await page.goBack();
  await expect(page).toHaveURL(/\/specials$/);
});

test('who changes their address in another tab has the open order brought there, with the note for it', async ({
  page,
  demo,
}) => {
  await toPayment(page, demo);
  const comeBack = async () => {
    const read = page.waitForResponse(/\/users\/501\?/);
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await read;
  };
  await comeBack();
  await page.waitForTimeout(500);
  await expect(page).toHaveURL(/payment$/);
  await page.locator('checkout-view-indicator button').first().click();
  await page.getByLabel('More details').fill('Ring twice');
  await next(page).click();
  await expect(page).toHaveURL(/times$/);
  Object.assign(demo.state.shoppers.find(({ id }) => id === 501)!.addresses![0], { houseNumber: '99' });
  await comeBack();
  await expect(page).toHaveURL(/address$/);
  await expect(page.getByLabel('House number')).toHaveValue('99');
  await expect(page.getByLabel('More details')).toHaveValue('Ring twice');
  Object.assign(demo.state.shoppers.find(({ id }) => id === 501)!.addresses![0], { text2: 'Floor 9' });
  await comeBack();
  await expect(page.getByLabel('More details')).toHaveValue('Floor 9');
});

test('a time that fills up meanwhile is named, and the shopper says which other one it is to be', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await next(page).click();
  await slots(page).first().click();
  await next(page).click();
  await expect(page).toHaveURL(/payment$/);
  const { retailer, takenSlots } = demo.state;
  const area = retailer.branches[0].areas.find(({ id }) => id === 101)!;
  takenSlots.add(freeSlots(demo.state, area)[0].id);
  // For so long the app takes the slots that it has.
  await page.waitForTimeout(5000);
  const toAddress = page.locator('checkout-view-indicator button').first();
  await toAddress.click();
  await expect(page).toHaveURL(/address$/);
  await next(page).click();
  await expect(gone(page)).toBeVisible();
  await expect(slots(page).first()).toBeVisible();
  // Not by going on, however often: the first may be dearer, or come at once.
  await next(page).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await toAddress.click();
  await next(page).click();
  await expect(slots(page).first()).toBeVisible();
  await expect(page.locator('slot-picker .slot.active')).toHaveCount(0);
  // The notice goes, and no other time moves up to where a double tap goes on.
  const first = await slots(page).first().innerText();
  const place = await slots(page).first().boundingBox();
  await slots(page).first().click();
  await expect(gone(page)).toHaveCount(0);
  await expect(page.locator('slot-picker .slot.active')).toHaveText(first, { useInnerText: true });
  expect(await slots(page).first().boundingBox()).toEqual(place);
  await next(page).click();
  await expect(page).toHaveURL(/payment$/);
});

for (const at of ['times', 'payment']) {
  test(`who comes back to the ${at} after a night chooses a time that there still is`, async ({ page, demo }) => {
    await page.clock.install();
    await toPayment(page, demo);
    if (at === 'times') await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(page).toHaveURL(new RegExp(`${at}$`));
    await page.waitForLoadState('networkidle');
    loseSlots(demo);
    await page.clock.fastForward('08:00:00');
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(gone(page)).toBeVisible();
    await expect(page).toHaveURL(/times$/);
    await slots(page).first().click();
    await next(page).click();
    await expect(page).toHaveURL(/payment$/);
  });
}

test.describe('by express', () => {
  test.use({ area: 104, settings: { mobileExpressDelivery: expressDelivery(true) } });

  test('asks for another time once that is full, and never for the same again', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/');
    const express = page.getByRole('button', { name: 'Express within the hour' });
    await express.click();
    await expect(express).toHaveAttribute('aria-pressed', 'true');
    await page.goto('/cart/checkout/delivery/address');
    await next(page).click();
    await expect(page.locator('slot-picker .slot.active')).toContainText('45 - 60 minutes');
    await next(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await next(page).click();
    await expect(place(page)).toBeVisible();
    demo.state.takenSlots.add(104 * 1e6);
    await place(page).click();
    await page.getByRole('button', { name: 'Return to schedule' }).click();
    await expect(gone(page)).toBeVisible();
    await expect(slots(page).first()).toBeVisible();
    await expect(page.locator('slot-picker .active.slot, slot-picker .express')).toHaveCount(0);
    await takeSlot(page, demo);
    await next(page).click();
    await expect(page).toHaveURL(/payment$/);
    // Not to the step where the order was refused.
    for (const step of [/times$/, /address$/]) {
      await page.goBack();
      await expect(page).toHaveURL(step);
    }
  });
});

test.describe('of a guest', () => {
  test.use({ settings: { minimumOrderPrice: '0' } });

  test('whose phone loads the page anew while they look for a code, it still goes on after the login', async ({
    page,
    demo,
  }) => {
    for (const area of demo.state.retailer.branches.flatMap(({ areas }) => areas)) area.deliveryMinimumCost = 0;
    const login = page.getByRole('dialog', { name: 'Log in or sign up' });
    await toCart(page);
    await pressCheckout(page, login);
    await page.reload();
    await login.getByLabel('Email').fill('dana@greenbasket.example');
    await login.locator('[name=password]').fill('basket123');
    await login.getByRole('button', { name: 'Log in', exact: true }).click();
    await expect(page).toHaveURL(/\/cart\/checkout/);
  });
});

test.describe('an order that is fetched', () => {
  test.use({ area: 105 });

  test('waits where the shopper wants it, also after a reload', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/cart/checkout/pickup/address');
    const point = page.getByLabel('Pickup address');
    await point.selectOption('Savidor station lockers');
    await page.reload();
    await expect(point.locator('option:checked')).toHaveText('Savidor station lockers');
    await next(page).click();
    await expect(page.getByRole('main')).toContainText('Savidor station lockers');
  });

  test('is asked for another place when that one has closed, however late that is found', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/cart/checkout/pickup/address');
    await next(page).click();
    await takeSlot(page, demo);
    await next(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await next(page).click();
    const { areas } = demo.state.retailer.branches[0];
    areas.splice(
      areas.findIndex(({ id }) => id === 105),
      1,
    );
    await place(page).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(/address$/);
    await expect(page.getByLabel('Pickup address').locator('option')).toHaveText([
      'Select address',
      'Savidor station lockers',
    ]);
    await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
    await next(page).click();
    await takeSlot(page, demo);
    await next(page).click();
    await next(page).click();
    await place(page).click();
    await expect(page).toHaveURL(/finish/);
    expect(demo.state.orders.at(-1)).toMatchObject({ branchAreaId: 106 });
  });
});
