import type { Page } from '@playwright/test';
import { freeSlots } from '../demo/areas.ts';
import { expressDelivery } from '../demo/data/retailer.ts';
import {
  expect,
  clickLink,
  fillNextSlots,
  nextButton,
  placeOrderButton,
  tapCheckout,
  shopWithRice,
  chooseMorningSlot,
  test,
  openCartAsGuest,
  openPaymentStep,
} from './shop.ts';

const slots = (page: Page) => page.locator('slot-picker .slot');
const slotGoneAlert = (page: Page) => page.getByRole('alert').filter({ hasText: 'no longer available' });

/** Leaves the checkout for another screen, and returns to it through the cart. */
async function leaveAndReturn(page: Page): Promise<void> {
  await clickLink(page, '/specials');
  await expect(page).toHaveURL(/\/specials$/);
  await clickLink(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
}

test('a shopper who returns to the checkout continues at the step that they had left', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await page.getByRole('combobox', { name: 'City' }).fill('Ramat Gan');
  await page.getByRole('option', { name: 'Ramat Gan' }).tap();
  await page.getByRole('combobox', { name: 'Street' }).fill('bialik');
  await page.getByRole('option', { name: 'Bialik St' }).tap();
  await nextButton(page).click();
  await expect(page).toHaveURL(/times$/);
  await leaveAndReturn(page);
  await expect(page).toHaveURL(/times$/);
  await chooseMorningSlot(page, demo);
  // ₪149.00 for the rice, and ₪24.90 for the delivery to Ramat Gan.
  await expect(page.locator('checkout-process footer .price')).toHaveText('₪173.90');

  Object.assign(demo.state.shoppers.find(({ id }) => id === 501)!.addresses![0], { houseNumber: '99' });
  await leaveAndReturn(page);
  await expect(page).toHaveURL(/address$/);
});

test('after a look at the checkout for pickup, a delivery goes to the latest address in the account', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  const [address] = demo.state.shoppers.find(({ id }) => id === 501)!.addresses!;
  // The address was saved in another language. The form replaces its names.
  Object.assign(address, { city: 'תל אביב', street: 'הרצל', houseNumber: '7', text1: 'הרצל 7' });
  await page.goto('/cart/checkout/delivery/address');
  await expect(page.getByRole('combobox', { name: 'Street' })).toHaveValue('Herzl St');
  await clickLink(page, '/cart/checkout/pickup/address');
  await expect(page.getByLabel('Pickup address')).toBeVisible();
  Object.assign(address, { houseNumber: '99', text1: 'הרצל 99' });
  await page.goto('/cart/checkout/delivery/address');
  await expect(page.getByLabel('House number')).toHaveValue('99');
});

test('after “Back” in the checkout, the browser’s “back” doesn’t open a later step again', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/specials');
  await clickLink(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await page.getByRole('link', { name: 'Next' }).click();
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await expect(page).toHaveURL(/payment$/);
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page).toHaveURL(/times$/);
  await page.locator('checkout-view-indicator button').first().click();
  await expect(page).toHaveURL(/address$/);
  await page.goBack();
  await expect(page).toHaveURL(/before$/);
  await page.getByRole('link', { name: 'Next' }).click();
  await nextButton(page).click();
  await expect(page).toHaveURL(/times$/);
  await page.reload();
  await expect(page).toHaveURL(/address$/);
  // The visible step mustn't change while the browser is still going back.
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

test('the checkout uses the new address if the shopper changes it on another device', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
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
  await nextButton(page).click();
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

test('if another shopper takes the chosen delivery slot, the checkout asks for a new one', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await nextButton(page).click();
  await slots(page).first().click();
  await nextButton(page).click();
  await expect(page).toHaveURL(/payment$/);
  const { retailer, takenSlots } = demo.state;
  const area = retailer.branches[0].areas.find(({ id }) => id === 101)!;
  takenSlots.add(freeSlots(demo.state, area)[0].id);
  // The app caches slots for five seconds.
  await page.waitForTimeout(5000);
  const toAddress = page.locator('checkout-view-indicator button').first();
  await toAddress.click();
  await expect(page).toHaveURL(/address$/);
  await nextButton(page).click();
  await expect(slotGoneAlert(page)).toBeVisible();
  await expect(slots(page).first()).toBeVisible();
  // "Next" mustn't choose the first slot by itself, because that slot may cost more, or be too soon.
  await nextButton(page).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await toAddress.click();
  await nextButton(page).click();
  await expect(slots(page).first()).toBeVisible();
  await expect(page.locator('slot-picker .slot.active')).toHaveCount(0);
  // The notice disappears, but the slots don't move. Otherwise, a double tap would choose two different ones.
  const first = await slots(page).first().innerText();
  const place = await slots(page).first().boundingBox();
  await slots(page).first().click();
  await expect(slotGoneAlert(page)).toHaveCount(0);
  await expect(page.locator('slot-picker .slot.active')).toHaveText(first, { useInnerText: true });
  expect(await slots(page).first().boundingBox()).toEqual(place);
  await nextButton(page).click();
  await expect(page).toHaveURL(/payment$/);
});

for (const at of ['times', 'payment']) {
  test(`the checkout asks for a new delivery slot if the old one has passed (step: ${at})`, async ({ page, demo }) => {
    await page.clock.install();
    await openPaymentStep(page, demo);
    if (at === 'times') await page.getByRole('button', { name: 'Back', exact: true }).click();
    await expect(page).toHaveURL(new RegExp(`${at}$`));
    await page.waitForLoadState('networkidle');
    fillNextSlots(demo);
    await page.clock.fastForward('08:00:00');
    await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
    await expect(slotGoneAlert(page)).toBeVisible();
    await expect(page).toHaveURL(/times$/);
    await slots(page).first().click();
    await nextButton(page).click();
    await expect(page).toHaveURL(/payment$/);
  });
}

test.describe('at the checkout with express delivery', () => {
  test.use({ area: 104, settings: { mobileExpressDelivery: expressDelivery(true) } });

  test('the shopper has to choose a delivery slot if express delivery is fully booked', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/');
    const express = page.getByRole('button', { name: 'Express within the hour' });
    await express.click();
    await expect(express).toHaveAttribute('aria-pressed', 'true');
    await page.goto('/cart/checkout/delivery/address');
    await nextButton(page).click();
    await expect(page.locator('slot-picker .slot.active')).toContainText('45 - 60 minutes');
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await expect(placeOrderButton(page)).toBeVisible();
    demo.state.takenSlots.add(104 * 1e6);
    await placeOrderButton(page).click();
    await page.getByRole('button', { name: 'Return to schedule' }).click();
    await expect(slotGoneAlert(page)).toBeVisible();
    await expect(slots(page).first()).toBeVisible();
    await expect(page.locator('slot-picker .active.slot, slot-picker .express')).toHaveCount(0);
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await expect(page).toHaveURL(/payment$/);
    // "Back" skips the summary, where the order was refused.
    for (const step of [/times$/, /address$/]) {
      await page.goBack();
      await expect(page).toHaveURL(step);
    }
  });
});

test.describe('the checkout of a guest', () => {
  test.use({ settings: { minimumOrderPrice: '0' } });

  test('opens after the login, even if the page has reloaded before', async ({ page, demo }) => {
    for (const area of demo.state.retailer.branches.flatMap(({ areas }) => areas)) area.deliveryMinimumCost = 0;
    const login = page.getByRole('dialog', { name: 'Log in or sign up' });
    await openCartAsGuest(page);
    await tapCheckout(page, login);
    await page.reload();
    await login.getByLabel('Email').fill('dana@greenbasket.example');
    await login.locator('[name=password]').fill('basket123');
    await login.getByRole('button', { name: 'Log in', exact: true }).click();
    await expect(page).toHaveURL(/\/cart\/checkout/);
  });
});

test.describe('the checkout for pickup', () => {
  test.use({ area: 105 });

  test('keeps the chosen pickup point after a reload', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/cart/checkout/pickup/address');
    const point = page.getByLabel('Pickup address');
    await point.selectOption('Savidor station lockers');
    await page.reload();
    await expect(point.locator('option:checked')).toHaveText('Savidor station lockers');
    await nextButton(page).click();
    await expect(page.getByRole('main')).toContainText('Savidor station lockers');
  });

  test('asks for another pickup point if the chosen one closes before the order is placed', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/cart/checkout/pickup/address');
    await nextButton(page).click();
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    const { areas } = demo.state.retailer.branches[0];
    areas.splice(
      areas.findIndex(({ id }) => id === 105),
      1,
    );
    await placeOrderButton(page).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(/address$/);
    await expect(page.getByLabel('Pickup address').locator('option')).toHaveText([
      'Select address',
      'Savidor station lockers',
    ]);
    await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
    await nextButton(page).click();
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await nextButton(page).click();
    await placeOrderButton(page).click();
    await expect(page).toHaveURL(/finish/);
    expect(demo.state.orders.at(-1)).toMatchObject({ branchAreaId: 106 });
  });
});
