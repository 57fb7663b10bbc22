import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { greenBasket, heron } from '../demo/shops.ts';
import {
  expect,
  fillCard,
  logIn,
  fillNextSlots,
  nextButton,
  paste,
  placeOrderButton,
  shopWithRice,
  chooseMorningSlot,
  test,
  type,
} from './shop.ts';

test.describe('the sample shop Green Basket', () => {
  // Sets the back end's time to the morning, so that express delivery is available.
  test.use({ ...greenBasket, area: 101, now: new Date(new Date().setUTCHours(8, 0)) });

  test('offers express delivery and shopping in a branch (“Pick & Go”)', async ({ page, demo }) => {
    await logIn(page, demo);
    const told = page.waitForEvent('console', message => message.text().includes('virtual_page_view'));
    await page.goto('/');
    await expect(page.getByRole('link', { name: 'Pick & Go' })).toBeVisible();
    await expect(page.getByRole('button', { name: 'Express within the hour' })).toBeVisible();
    await told;
    await page.getByRole('button', { name: 'Side menu' }).click();
    await page.getByRole('dialog').getByText('Loyalty Club').click();
    for (const { name } of demo.state.retailer['loyaltyClubDrivers'] as { name: string }[]) {
      await expect(page.getByRole('main')).toContainText(name);
    }
  });

  test('keeps express delivery selected in the checkout until the shopper chooses a day', async ({ page, demo }) => {
    await shopWithRice(page, demo);
    await page.goto('/');
    // This button appears when the area's slots are loaded. Only then is it known whether there is express delivery.
    await expect(page.getByRole('button', { name: 'Next delivery' })).toBeVisible();
    const express = page.getByRole('button', { name: 'Express within the hour' });
    await expect(express).toBeVisible();
    await page.goto('/cart/checkout/delivery/address');
    await nextButton(page).click();
    await express.click();
    await expect(express).toHaveAttribute('aria-pressed', 'true');
    await nextButton(page).click();
    await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
    await page.goBack();
    await expect(page.locator('slot-picker')).toContainText('45 - 60 minutes');
    await expect(express).toHaveAttribute('aria-pressed', 'true');

    // If the shopper chooses a day instead, that day is still selected when they return.
    // There are no deliveries on Saturdays.
    const day = page.locator('slot-picker .day:not(.disabled)').nth(1);
    await day.click();
    await page.getByRole('button', { name: 'Back', exact: true }).click();
    await nextButton(page).click();
    await expect(day).toHaveAttribute('aria-pressed', 'true');
    await expect(express).toHaveAttribute('aria-pressed', 'false');

    // An express delivery starts when the order is placed, so its start differs from the one that was chosen. The
    // confirmation has to show the express delivery even so.
    await express.click();
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await placeOrderButton(page).click();
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    await page.waitForLoadState('networkidle');
    await expect(page.getByRole('main')).toContainText('Estimated delivery: 45 - 60 minutes');
  });

  test('still gets texts in the shopper’s language after the browser has translated the page', async ({ page }) => {
    await page.goto('/about');
    await expect(page.getByRole('main')).toBeVisible();
    await page.evaluate(() => (document.documentElement.lang = 'ru'));
    expect(await page.evaluate(() => document.cookie)).toMatch(/language\d*=en/);
  });

  test('shows no English texts if the shopper has chosen Hebrew', async ({ page, demo }) => {
    demo.state.sessions.set('token', 501);
    await page.addInitScript(() => {
      if (parent !== window) return;
      localStorage['userLoginData'] ??= '{"uid":501,"token":"token","email":""}';
      localStorage['zentaroLanguageId'] ??= '1';
    });
    for (const path of ['/coupons', '/toolbar', '/loyalty-club', '/retailer/information', '/shop-lists', '/about']) {
      await page.goto(path);
      await expect(page.getByRole('main')).toContainText(/[א-ת]/);
      await page.waitForLoadState('networkidle');
      expect(await page.getByRole('main').innerText()).not.toMatch(/[a-z]{2}/i);
    }
  });
});

test.describe('the sample shop Heron Market', () => {
  test.use({ ...heron, area: 101 });

  test('shows the loyalty club’s screen in Spanish if the shopper has chosen Spanish', async ({ page, demo }) => {
    await logIn(page, demo);
    await page.addInitScript(() => void (localStorage['zentaroLanguageId'] = '3'));
    await page.goto('/loyalty-club');
    await expect(page.locator('#main h1')).toHaveText('Club Heron Market');
    await expect(page.getByLabel('Correo electrónico')).toHaveValue('dana@greenbasket.example');
  });

  test('accepts both food stamps and a credit card for the same order', async ({ page, demo }) => {
    const { orders, shoppers } = demo.state;
    shoppers.find(({ id }) => id === 501)!.ebtCards = [{ id: 61, lastFourDigits: '6161' }];
    await fillCart(page, demo);
    await page.goto('/cart/checkout/delivery/address?utm_source=mail&utm_campaign_id=7');
    const zip = page.getByLabel('Zip code');
    await expect(zip).toHaveValue('48104');
    await paste(zip, ' 48104-2210');
    await zip.press('Enter');
    await expect(zip).toHaveValue('48104');
    await nextButton(page).click();
    await expect(page).toHaveURL(/times$/);
    await page
      .getByRole('button', { name: /^(Mon|Tue) / })
      .last()
      .click();
    await page.getByRole('button', { name: /^8:00 PM .*\$8\.29/ }).click();
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'EBT' }).click();
    await type(page.getByLabel('Amount to pay').first(), '20');
    const saved = page.waitForResponse(each => !!each.request().postData()?.includes('checkoutSummary'));
    await nextButton(page).click();
    await saved;
    const total = page.locator('checkout-summary .total .price');
    await expect(total).toContainText('$');
    await expect(page.locator('checkout-summary')).toContainText('Delivery fee');
    const shown = Number((await total.textContent())!.replace(/[^\d.]/g, ''));

    await page.getByRole('button', { name: 'Pay with credit card' }).click();
    await page.getByRole('button', { name: 'Proceed to PIN code' }).click();
    const pin = page.frameLocator('#payment_iframe');
    await pin.getByLabel('PIN').fill('1234');
    const opened = page.waitForEvent('popup');
    await pin.getByRole('button', { name: 'Pay' }).click();
    const provider = await opened;
    const told = page.waitForEvent('console', message => message.text().includes('conversion'));
    await expect(provider.getByRole('heading')).toHaveText(`Pay $${(shown - 20).toFixed(2)}`);
    await fillCard(provider);
    await expect(page.getByText('thank you for shopping at Heron Market')).toBeVisible();
    const conversion = await (await told).args().at(-1)!.jsonValue();
    expect(conversion).toMatchObject({ sourceType: 'mail', sourceValue: '7' });
    expect(orders.at(-1)).toMatchObject({
      totalAmount: shown,
      deliveryFee: 8.29,
      paymentData: {
        mainPayment: { lastFourDigits: '7788' },
        ebtPayment: { lastFourDigits: '6161' },
        ebtSNAPPayment: { initialAmount: 20 },
      },
    });
  });

  test('doesn’t ask for a credit card if the chosen delivery slot has been taken', async ({ page, demo }) => {
    await fillCart(page, demo);
    await page.goto('/cart/checkout/delivery/address');
    await nextButton(page).click();
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Credit card' }).click();
    await nextButton(page).click();
    const pay = page.getByRole('button', { name: 'Pay with credit card' });
    await expect(pay).toBeVisible();
    const before = page.context().pages();
    fillNextSlots(demo);
    await pay.click();
    await page.getByRole('button', { name: 'Return to schedule' }).click();
    await expect(page).toHaveURL(/times$/);
    await expect.poll(() => page.context().pages()).toEqual(before);
  });
});

/** Logs the shopper in, with food and a taxed product in the cart. */
async function fillCart(page: Page, { state, url }: Demo): Promise<void> {
  state.sessions.set('token', 501);
  const lines = ['Basmati rice', 'Broom'].map(name => ({
    retailerProductId: state.products.find(({ names }) => names[2].short === name)!.id,
    quantity: 5,
    type: 1,
  }));
  const carts = `${url}/v2/retailers/2/branches/1/carts?appId=3`;
  await page.request.post(carts, { data: { lines }, headers: { authorization: 'Bearer token' } });
  await page.addInitScript(() => {
    if (parent !== window) return;
    localStorage['userLoginData'] ??= '{"uid":501,"token":"token","email":""}';
    localStorage['approvedCookies'] ??= '{"googleAnalytics":true,"_usedStrategy":"cookieWall","_time":"2999-01-01"}';
  });
}
