import type { Page } from '@playwright/test';
import { fakeShell } from './phone.ts';
import {
  chooseMorningSlot,
  clickLink,
  expect,
  nextButton,
  placeOrderButton,
  savePlaceOnMap,
  shopWithRice,
  test,
  type,
} from './shop.ts';

const field = (page: Page, name: string) => page.getByRole('combobox', { name });
const verified = {
  settings: { isAddressVerificationEnabled: true, isGoogleMapDropPinAllow: true, orderFinishedText: null },
  retailer: { deliveryAreaMethod: 4, hasAddressSettings: true },
};

test.use({ settings: { orderFinishedText: null } });

/** Logs in a new shopper without a phone number or an address, who has products in the cart. */
test.beforeEach(async ({ page, demo }) => {
  const { shoppers } = demo.state;
  shoppers.push({ ...shoppers[0], id: 700, firstName: 'Gal', lastName: 'Peretz', phones: [], addresses: [] });
  await shopWithRice(page, demo, 700);
  await page.addInitScript(() => localStorage.setItem('zentaroTypedAreaText', 'Tel Aviv'));
});

test('in the checkout, a new shopper only has to enter a phone number, a street and a house number', async ({
  page,
}) => {
  await page.goto('/cart/checkout/delivery/address');
  const form = page.locator('#address_form');
  await expect(field(page, 'City')).toHaveValue('Tel Aviv');
  expect(await form.locator('input, select').count()).toBeLessThanOrEqual(8);
  await nextButton(page).click();
  await expect(form).toContainText('Please enter a mobile phone');
  await expect(page.getByLabel('Mobile')).toBeFocused();

  await type(page.getByLabel('Mobile'), '0501234567');
  await page.keyboard.press('Enter');
  await expect(field(page, 'City')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(field(page, 'Street')).toBeFocused();
  await page.keyboard.type('diz', { delay: 120 });
  await page.getByRole('option', { name: 'Dizengoff St' }).tap();
  await expect(field(page, 'Street')).toHaveValue('Dizengoff St');
  await nextButton(page).click();
  await expect(page.getByLabel('House number')).toBeFocused();
  await page.getByLabel('House number').fill('12');
  await nextButton(page).click();
  await expect(page).toHaveURL(/times$/);
  await page.goBack();
  await expect(page.getByLabel('House number')).toHaveValue('12');
  await expect(page.getByLabel('Mobile')).toHaveValue('0501234567');
});

test('a new shopper’s account has their phone number and address before the order is paid', async ({ page, demo }) => {
  const gal = demo.state.shoppers.at(-1)!;
  const contacts: unknown[] = [];
  page.on('request', request => {
    const { addresses, phones } = gal;
    if (/_checkout(\?|$)/.test(request.url())) contacts.push([phones?.[0]?.phoneNumber, addresses?.[0]?.text1]);
  });
  await page.goto('/cart/checkout/delivery/address');
  await type(page.getByLabel('Mobile'), '0501234567');
  await field(page, 'Street').fill('diz');
  await page.getByRole('option', { name: 'Dizengoff St' }).tap();
  await page.getByLabel('House number').fill('12');
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await page.getByRole('radio', { name: 'Call me' }).click();
  await nextButton(page).click();

  demo.fail('/users/700', 0);
  await placeOrderButton(page).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  expect(contacts).toEqual([]);
  demo.fail('/users/700', 200);
  demo.fail('/_checkout', 400, { paymentError: true, error: 'Refused' });
  await placeOrderButton(page).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  demo.fail('/_checkout', 200);
  // The order itself has changed the account, so the checkout mustn't start again.
  const read = page.waitForResponse(/\/users\/700\?/);
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await read;
  await clickLink(page, '/cart');
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(page).toHaveURL(/summary$/);
  await placeOrderButton(page).click();
  await expect(page.getByText('thank you for shopping at')).toBeVisible();
  expect(contacts).toEqual(Array(2).fill(['0501234567', 'Dizengoff St 12']));
});

test('after a change of the city, the street field offers no street of the former city', async ({ page, demo }) => {
  await page.goto('/cart/checkout/delivery/address');
  await type(field(page, 'Street'), 'diz');
  const street = page.locator('[role=option]', { hasText: 'Dizengoff St' });
  await expect(street).toBeVisible();
  demo.delay('/addresses/cities', 3000);
  await field(page, 'City').fill('Haifa');
  await field(page, 'Street').focus();
  await expect(street).toHaveCount(0, { timeout: 1500 });
});

test.describe('in a shop that asks for the floor', () => {
  test.use({ retailer: { enableFloorApartment: true } });

  test('the floor can be typed with Arabic digits', async ({ page }) => {
    await page.goto('/cart/checkout/delivery/address');
    const field = page.getByLabel('Floor');
    await field.focus();
    for (const digit of '٧٥') await page.keyboard.insertText(digit);
    await expect(field).toHaveValue('75');
    // Some keyboards compose a text before they insert it. The browser ignores that if the digits are Arabic.
    const keyboard = await page.context().newCDPSession(page);
    await keyboard.send('Input.imeSetComposition', { text: '٣', selectionStart: 1, selectionEnd: 1 });
    await page.keyboard.insertText('٣');
    await expect(field).toHaveValue('75');
  });

  test('the mouse wheel scrolls the page, and doesn’t change the floor', async ({ page }) => {
    await page.setViewportSize({ width: 1000, height: 500 });
    await page.goto('/cart/checkout/delivery/address');
    const field = page.getByLabel('Floor');
    await field.fill('12');
    await field.hover();
    await page.mouse.wheel(0, 100);
    await expect.poll(() => page.locator('#main').evaluate(main => main.scrollTop)).toBeGreaterThan(0);
    await expect(field).toHaveValue('12');
  });
});

test.describe('in a shop that finds the delivery area with the maps service', () => {
  test.use({ retailer: { deliveryAreaMethod: 4 } });

  test('a shopper who has chosen their address under “Did you mean?” isn’t asked again', async ({ page }) => {
    await page.goto('/cart/checkout/delivery/address');
    await type(page.getByLabel('Mobile'), '0501234567');
    for (const [street, city] of [
      ['Herzl 7', 'Tel Aviv'],
      ['Jabotinsky 5', 'Ramat Gan'],
    ]) {
      await page.locator('#city_input').fill('Center');
      await page.getByLabel('Zip code').fill('');
      await page.locator('#address_input').fill(street);
      await nextButton(page).click();
      await page.getByRole('dialog', { name: 'Did you mean?' }).getByText(city).click();
      await expect(page).toHaveURL(/times$/);
      await page.goBack();
      await expect(page.locator('#city_input')).toHaveValue(city);
      await nextButton(page).click();
      await expect(page).toHaveURL(/times$/);
      await page.goBack();
    }
  });
});

test.describe('in a shop that checks addresses with the maps service', () => {
  test.use(verified);

  test('if the address isn’t found, the shopper can set a pin on the map instead', async ({ page }) => {
    await page.goto('/cart/checkout/delivery/address');
    await type(page.getByLabel('Mobile'), '0501234567');
    await field(page, 'Address').fill('Nowhere 5');
    await nextButton(page).click();
    const dialog = page.getByRole('alertdialog');
    await expect(dialog).toContainText('your address was not found');
    await dialog.getByRole('button').click();

    await field(page, 'Address').fill('Nowhere');
    await page.getByRole('button', { name: /Choose your location on the map/ }).click();
    await savePlaceOnMap(page);
    await expect(page.locator('#address_input')).toHaveValue(/^Dizengoff St \d+$/);
    await expect(page.locator('#address_input')).toBeDisabled();
    await nextButton(page).click();
    await expect(page).toHaveURL(/times$/);
  });

  for (const path of ['/cart/checkout/delivery/address', '/account']) {
    test(`a removed map pin doesn’t reappear when the shopper reopens the address form (at ${path})`, async ({
      page,
    }) => {
      await fakeShell(page);
      await page.goto(path);
      const address = page.locator(path === '/account' ? '#addressText-input' : '#address_input');
      const open = async () => {
        if (path === '/account') await page.getByRole('button', { name: 'Address', exact: true }).click();
      };
      await open();
      await type(address, 'Nowhere');
      await page.getByRole('button', { name: /Choose your location on the map/ }).click();
      await savePlaceOnMap(page);
      await expect(address).toBeDisabled();
      await page.locator('.pinned').getByRole('button').click();
      await type(address, 'Bograshov 5');
      await clickLink(page, '/specials');
      await expect(page).toHaveURL('/specials');
      await page.goBack();
      await open();
      await expect(address).toBeEnabled();
      await expect(address).not.toHaveValue(/Dizengoff/);
    });
  }

  test('if address suggestions can’t be loaded, an alert says so only after a tap on “Next”', async ({
    page,
    demo,
  }) => {
    demo.fail('google-maps/auto-complete', 500);
    await page.goto('/cart/checkout/delivery/address');
    await type(page.getByLabel('Mobile'), '0501234567');
    const asked = page.waitForResponse(/auto-complete/);
    await type(field(page, 'Address'), 'Dizengoff St 5');
    await asked;
    await page.waitForTimeout(500);
    const alert = page.getByRole('alertdialog');
    await expect(alert).toHaveCount(0);
    await nextButton(page).click();
    await alert.getByRole('button').click();
    await expect(alert).toHaveCount(0);
    demo.fail('google-maps/auto-complete', 200);
    await nextButton(page).click();
    await expect(page).toHaveURL(/times$/);
  });

  test('a tap on a suggested address closes the suggestions, even if the maps service is slow', async ({
    page,
    demo,
  }) => {
    demo.delay('google-maps/address', 1000);
    await page.goto('/cart/checkout/delivery/address');
    const address = field(page, 'Address');
    await address.fill('dizengoff st 5');
    await page.getByRole('option', { name: /Dizengoff St 5/ }).tap();
    await expect(address).toHaveValue('Dizengoff St 5');
    await page.waitForTimeout(800);
    const offer = page.getByRole('button', { name: /Choose your location on the map/ });
    await expect(offer).toBeHidden();
    await address.press('End');
    await address.press('Backspace');
    await expect(offer).toBeVisible();
  });

  test('a suggested address is saved with its zip code, even if the maps service is slow', async ({ page, demo }) => {
    demo.delay('google-maps/address', 1500);
    await page.goto('/account');
    const open = () => page.getByRole('button', { name: 'Address', exact: true }).click();
    await open();
    await field(page, 'City').fill('haif');
    await page.getByRole('option', { name: 'Haifa' }).tap();
    await field(page, 'Address').fill('moriah ave 8');
    await page.getByRole('option', { name: /Moriah Ave 8/ }).tap();
    await page.getByRole('button', { name: 'Save' }).click();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await page.reload();
    await open();
    await expect(field(page, 'Address')).toHaveValue('Moriah Ave 8');
    const [address] = demo.state.shoppers.at(-1)!.addresses!;
    expect(address).toMatchObject({ city: 'Haifa', zipCode: '3461400', externalPlaceId: 'place-3-0-8' });
  });
});
