import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import {
  cartContents,
  collectQueries,
  expect,
  nextButton,
  placeOrderButton,
  tapCheckout,
  shopWithRice,
  chooseMorningSlot,
  test,
  openPaymentStep,
  type,
} from './shop.ts';

test.use({ area: null });

test('a business customer can order only from their branch, and up to their credit limit', async ({ page, demo }) => {
  const office = demo.state.shoppers.find(({ id }) => id === 502)!;
  const before = demo.state.orders.length;
  const dialog = page.getByRole('dialog');
  const main = page.getByRole('main');
  const place = page.getByRole('button', { name: 'Place order' });
  const greeting = page.getByRole('button', { name: 'Start shopping' });
  const rice = page.locator('qv-product-tile', { hasText: 'Basmati rice' });
  const total = page.locator('summary-total dd');

  /** Raises the quantity of the rice in the cart from 1 to `units`. */
  const setRiceQuantity = async (units: number) => {
    const plus = rice.getByRole('button', { name: 'Increase the amount' });
    for (let more = 1; more < units; more++) await plus.click();
    await expect.poll(() => cartContents(demo)).toEqual([`Basmati rice ${units} units`]);
  };

  // Nobody is logged in on this phone. The shopper chooses Haifa as the delivery area.
  await page.goto('/search/rice');
  await rice.getByRole('button', { name: /^Add [A-Z]/ }).click();
  await page.locator('#area').fill('Haifa');
  await dialog.getByRole('option', { name: 'Haifa' }).first().click();
  await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
  await expect(page).toHaveURL(/\/$/);
  await expect.poll(() => page.evaluate(() => localStorage['zentaroBranchId']).catch(() => '')).toBe('2');
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 1 units']);
  await page.goto('/search/rice');
  // Waits until the cart is loaded. Before that, the tile has an "Add" button, which would add another unit.
  await rice.getByRole('button', { name: /^1/ }).click();
  await setRiceQuantity(10);

  // The office can only order from the branch in Tel Aviv, so the login moves the whole cart there.
  await page.getByRole('link', { name: /^Cart/ }).first().click();
  await tapCheckout(page, dialog.getByLabel('Email'));
  await dialog.getByLabel('Email').fill(office.email);
  await dialog.locator('[type=password]').fill(office.password);
  const accounts = collectQueries(page, /\/users\/502$/);
  await dialog.getByRole('button', { name: 'Log in', exact: true }).click();
  await dialog.getByText('₪ 1840.50').waitFor();
  // After a login, the back end has to update the credit.
  expect(accounts[0]).toMatchObject({ refreshObligo: 'true' });
  await greeting.click();
  await page.getByText('Home delivery').click();
  expect(await page.evaluate(() => localStorage['zentaroBranchId'])).toBe('1');
  expect(cartContents(demo)).toEqual(['Basmati rice 10 units']);
  await type(page.getByLabel('Mobile'), '0525550102');
  await nextButton(page).click();
  await expect(page).toHaveURL(/times$/);
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await expect(main).toContainText('Customer credit');
  await expect(total).toContainText('₪173.90');

  // A colleague has used up some of the credit meanwhile.
  office.creditCustomerRemainingSum = 150;
  await place.dblclick();
  await expect(dialog).toContainText('remove products from the cart valued at ₪ 23.90');
  await dialog.getByRole('button', { name: 'Edit cart' }).click();
  const fewer = page.getByRole('button', { name: 'Reduce the amount' });
  for (let less = 0; less < 2; less++) await fewer.click();
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 8 units']);
  await tapCheckout(page, place);
  await expect(total).toContainText('₪144.10');
  await place.dblclick();
  await expect(page.getByText('Noam, thank you for shopping at')).toBeVisible();
  expect(demo.state.orders.slice(before)).toMatchObject([
    { branchId: 1, branchAreaId: 102, totalAmount: 144.1, paymentData: { mainPayment: { paymentMethodId: 7 } } },
  ]);
  expect(office.creditCustomerRemainingSum).toBeCloseTo(5.9);
});

test('a business customer who can’t buy on credit can pay a whole order with gift cards', async ({ page, demo }) => {
  const before = demo.state.orders.length;
  const office = demo.state.shoppers.find(({ id }) => id === 502)!;
  Object.assign(office, {
    isCreditCustomer: false,
    organization: { ...office.organization, organizationType: 3 },
    phones: [{ typeVal: 3, phoneNumber: '0525550102' }],
    creditCards: [{ id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 }],
  });
  await openPaymentStep(page, demo, 502);
  const dialog = page.getByRole('dialog');
  const redeem = async (kind: string, pays: string) => {
    await dialog.getByRole('button', { name: kind }).click();
    await type(dialog.getByRole('textbox').first(), '11112222');
    if (kind === 'Nofshonit') await type(dialog.getByLabel('CVV'), '123');
    await dialog.getByRole('button', { name: 'Check', exact: true }).click();
    await expect(dialog.getByLabel('Amount to pay')).toHaveValue(pays);
    await dialog.getByRole('button', { name: 'Redeem' }).dblclick();
  };
  await page.getByRole('button', { name: 'Add gift card' }).click();
  await redeem('BUYME', '150');
  // This gift card has more money on it than is left to pay.
  await redeem('Nofshonit', '23.9');
  await dialog.getByRole('button', { name: 'Continue to checkout' }).click();
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await nextButton(page).click();
  const place = page.getByRole('button', { name: 'Place order' });
  await place.dblclick();
  await expect(page.getByText('Noam, thank you for shopping at')).toBeVisible();
  expect(demo.state.orders.slice(before)).toMatchObject([
    { totalAmount: 173.9, paymentData: { secondaryPayments: [{ initialAmount: 23.9 }, { initialAmount: 150 }] } },
  ]);
});

/**
 * Opens the home screen for an office with rice in its cart. The order will cost ₪173.90, including the delivery.
 * Returns functions for the steps from there to the summary of the order.
 */
async function openShopAsOffice(page: Page, demo: Demo) {
  const office = demo.state.shoppers.find(({ id }) => id === 502)!;
  office.phones!.push({ typeVal: 3, phoneNumber: '0525550102' });
  await shopWithRice(page, demo, office.id);
  await page.goto('/');
  await page.getByRole('button', { name: 'Start shopping' }).click();
  return {
    office,
    showCart: () => page.getByRole('link', { name: /^Cart/ }).first().click(),
    beginCheckout: () => tapCheckout(page, page.getByText('Home delivery')),
    toSummary: async () => {
      await page.getByText('Home delivery').click();
      await nextButton(page).click();
      await chooseMorningSlot(page, demo);
      await nextButton(page).click();
    },
  };
}

test('a business customer has to remove products if their credit drops during the checkout', async ({ page, demo }) => {
  const { office, showCart, beginCheckout, toSummary } = await openShopAsOffice(page, demo);
  office.creditCustomerRemainingSum = 500;
  await showCart();
  await expect(page.getByText('₪500.00')).toBeVisible();
  await beginCheckout();
  await toSummary();
  await page.route(/_checkout/, route => {
    office.creditCustomerRemainingSum = 100;
    return route.fallback();
  });
  await placeOrderButton(page).click();
  await expect(page.getByRole('dialog')).toContainText('remove products from the cart valued at ₪ 73.90');
  await page.getByRole('button', { name: 'Edit cart' }).click();
  await expect(page).toHaveURL('/cart');
  expect(office.creditCustomerRemainingSum).toBe(100);
});

test('a business customer’s order is confirmed even if their account data can’t be loaded', async ({ page, demo }) => {
  const { office, showCart, beginCheckout, toSummary } = await openShopAsOffice(page, demo);
  const failAccountRequests = () =>
    page.route(/users\/502\?/, route =>
      route.request().method() === 'GET' ? route.fulfill({ status: 500, json: {} }) : route.fallback(),
    );
  await failAccountRequests();
  await showCart();
  await beginCheckout();
  await page.unrouteAll();
  await toSummary();
  await failAccountRequests();
  await placeOrderButton(page).click();
  await expect(page.getByText('Noam, thank you for shopping at')).toBeVisible();
  await expect(page.getByRole('alertdialog')).toContainText('We start packing');
  await page.getByRole('button', { name: 'OK' }).click();
  // An error would appear only now, because alerts are shown one after another.
  await page.waitForTimeout(1000);
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(office.creditCustomerRemainingSum).toBe(1666.6);
  // The account still has the same two phone numbers as before the order.
  expect(office.phones).toHaveLength(2);
});

test('ordering the same cart in two windows places only one order', async ({ page, demo }) => {
  const before = demo.state.orders.length;
  const { showCart, beginCheckout, toSummary } = await openShopAsOffice(page, demo);
  await showCart();
  await beginCheckout();
  await toSummary();
  const other = await page.context().newPage();
  await other.goto('/cart/checkout/delivery/address');
  await other.getByRole('button', { name: 'Start shopping' }).click();
  await nextButton(other).click();
  await chooseMorningSlot(other, demo);
  await nextButton(other).click();
  await expect(placeOrderButton(other)).toBeVisible();

  demo.delay('_checkout', 3000);
  const sent = page.waitForRequest(/_checkout/);
  await placeOrderButton(page).click();
  await sent;
  await placeOrderButton(other).click();
  await expect(other.getByRole('alertdialog')).toContainText('Your last order is being looked for');
  for (const tab of [page, other]) {
    await expect(tab.getByText('Noam, thank you for shopping at')).toBeVisible({ timeout: 60_000 });
  }
  expect(demo.state.orders).toHaveLength(before + 1);
});
