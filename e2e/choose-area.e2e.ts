import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { continueInOtherBranch, openAreaDialog, stored } from './area-dialog.ts';
import { expect, test } from './shop.ts';

/** Creates a cart at the back end, and stores its id on the device. */
async function fillCart(page: Page, { state }: Demo, products: Record<number, number>): Promise<void> {
  const lines = Object.entries(products).map(
    ([id, quantity]) => [id, { retailerProductId: Number(id), quantity }] as const,
  );
  state.carts.set(7, { id: 7, lines: new Map(lines) });
  await page.addInitScript(() => (localStorage['serverCartId'] = '7'));
}

test('choosing a delivery area of another branch keeps the products in the cart', async ({ page, demo }) => {
  await fillCart(page, demo, { 1002: 2 });
  const dialog = await openAreaDialog(page);
  await page.locator('#area').fill('nesh');
  await page.getByRole('option', { name: 'Nesher' }).click();
  await expect(dialog).toContainText('We serve your area: Nesher');
  await expect(dialog).toContainText('Green Basket Haifa');
  await continueInOtherBranch(page);
  expect(await stored(page, 'zentaroBranchId')).toBe('2');
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('201');
  expect(await stored(page, 'zentaroTypedAreaText')).toBe('Nesher');
  expect([...demo.state.carts.get(7)!.lines.values()]).toMatchObject([{ retailerProductId: 1002, quantity: 2 }]);
});

test('instead of a delivery area, the shopper can choose a pickup point', async ({ page }) => {
  const dialog = await openAreaDialog(page);
  await dialog.getByText('Or choose branch for pickup').click();
  await expect(dialog.getByRole('heading')).toHaveText('Pickup');
  await expect(dialog.locator('#choose-area-query-input')).toHaveCount(0);
  // A tap anywhere in the row chooses the pickup point.
  await dialog.getByRole('listitem').filter({ hasText: 'lockers' }).locator('b').click({ force: true });
  await expect(dialog).toHaveCount(0);
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('106');
});

test('if the shopper quickly taps two pickup points, the second one is chosen', async ({ page, demo }) => {
  demo.delay('/frontend/1', 800);
  const dialog = await openAreaDialog(page);
  await dialog.getByText('Or choose branch for pickup').click();
  const choose = (place: string) => dialog.getByRole('listitem').filter({ hasText: place }).getByRole('button');
  await choose('lockers').click();
  await choose('service desk').click();
  await expect(choose('service desk')).toHaveAttribute('aria-busy', 'true');
  await expect(choose('lockers')).not.toHaveAttribute('aria-busy', 'true');
  await expect(dialog).toHaveCount(0);
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('105');
});

test('if the shop doesn’t deliver to a city, the shopper can leave an email address', async ({ page, demo }) => {
  const dialog = await openAreaDialog(page);
  await page.locator('#area').fill('Atlantis');
  await dialog.getByRole('button', { name: 'Check' }).click();
  await expect(dialog.getByRole('heading')).toHaveText('Apologies...');
  await dialog.getByText('Try a different city').click();
  await expect(page.locator('#area')).toHaveValue('Atlantis');
  await dialog.getByRole('button', { name: 'Check' }).click();

  const send = dialog.getByRole('button', { name: 'Keep in touch' });
  await page.locator('#emailAddress').fill('noa@');
  await expect(send).toBeDisabled();
  await page.locator('#emailAddress').fill('noa@example.com');
  demo.fail('/_addAreaLog', 500);
  await send.click();
  await expect(dialog.getByRole('alert')).not.toBeEmpty();
  demo.fail('/_addAreaLog', 200);
  const request = page.waitForRequest(/_addAreaLog/);
  await send.click();
  expect((await request).postDataJSON()).toEqual({ area: 'Atlantis', userEmail: 'noa@example.com' });
  await expect(dialog).toHaveCount(0);
});

test('a shopper can find their area by typing only a part of its name', async ({ page }) => {
  const dialog = await openAreaDialog(page);
  const check = dialog.getByRole('button', { name: 'Check' });
  await page.locator('#area').fill('kir');
  await check.click();
  await expect(dialog).toContainText('Did you mean?');
  await page.getByRole('option', { name: 'Kiryat Motzkin' }).click();
  await expect(dialog).toContainText('Green Basket Haifa');
  await dialog.getByRole('button', { name: 'Back' }).click();
  await page.locator('#area').fill('ramat h');
  await check.click();
  await expect(dialog).toContainText('Green Basket Tel Aviv');
});

test('if the shop fails to change to the chosen area, the shopper’s old area stays', async ({ page, demo }) => {
  demo.fail('/frontend/1', 500);
  const dialog = await openAreaDialog(page);
  await page.locator('#area').fill('Haifa');
  await dialog.getByRole('button', { name: 'Check' }).click();
  await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
  await expect(dialog.getByRole('alert')).toBeVisible();
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('101');
  expect(await stored(page, 'zentaroTypedAreaText')).toBeNull();
  demo.fail('/frontend/1', 200);
  await continueInOtherBranch(page);
  expect(await stored(page, 'zentaroBranchId')).toBe('2');
});

test.describe('in a shop that finds the delivery area by the address', () => {
  test.use({ retailer: { deliveryAreaMethod: 4 } });

  test('if several places match the typed address, the shopper chooses one from a list', async ({ page, demo }) => {
    const dialog = await openAreaDialog(page);
    const field = page.locator('#area');
    await field.fill('zzz');
    const check = dialog.getByRole('button', { name: 'Check' });
    demo.fail('/retailers/1/areas', 0);
    await check.click();
    await expect(dialog.getByRole('alert').last()).toContainText('Please enable Internet connection and retry');
    demo.fail('/retailers/1/areas', 200);
    await check.click();
    await expect(dialog).toContainText('Please type a valid address');
    await field.fill('Herzl 7');
    await expect(dialog).not.toContainText('Please type a valid address');

    const addresses = ['Herzl St 7, Haifa, Israel', 'Herzl St 7, Herzliya, Israel'];
    demo.fail('/retailers/1/areas', 300, { addresses: addresses.map(each => ({ formatted_address: each })) });
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(field).toHaveValue('');
    await expect(page.getByRole('option')).toHaveText(addresses);
    demo.fail('/retailers/1/areas', 200);
    await page.getByRole('option', { name: 'Haifa' }).click();
    await expect(dialog).toContainText('Green Basket Haifa');

    await dialog.getByRole('button', { name: 'Back' }).click();
    await field.fill('Eilat');
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(dialog.getByRole('heading')).toHaveText('Apologies...');
  });

  test('if several places match a suggested address, the shopper chooses one from a list', async ({ page, demo }) => {
    const dialog = await openAreaDialog(page);
    demo.fail('/retailers/1/areas', 0);
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    await page.getByRole('option').first().click();
    await expect(dialog.getByRole('alert').last()).toContainText('Please enable Internet connection and retry');
    const addresses = ['Herzl St 7, Haifa, Israel', 'Herzl St 7, Herzliya, Israel'];
    demo.fail('/retailers/1/areas', 300, { addresses: addresses.map(each => ({ formatted_address: each })) });
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(page.getByRole('option')).toHaveText(addresses);
  });

  test('late results of an address search don’t close the list of pickup points', async ({ page }) => {
    const dialog = await openAreaDialog(page);
    const pickup = dialog.getByRole('heading', { name: 'Pickup', exact: true });
    await page.route(/retailers\/1\/areas\?/, async route => {
      await pickup.waitFor();
      await route.continue();
    });
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    const found = page.waitForResponse(/retailers\/1\/areas\?/);
    await page.getByRole('option').first().click();
    await dialog.getByRole('button', { name: 'Or choose branch for pickup' }).click();
    await found;
    await page.waitForTimeout(300);
    await expect(pickup).toBeVisible();
  });
});

for (const [what, colours, background, text] of [
  [
    'colours',
    { tabsAndButtonsBgColor: '#ffdd00', tabsAndButtonsTextColor: '#000000' },
    'rgb(255, 221, 0)',
    'rgb(0, 0, 0)',
  ],
  ['only a background', { tabsAndButtonsBgColor: '#102a43' }, 'rgb(16, 42, 67)', 'rgb(255, 255, 255)'],
] as const) {
  test.describe(`if a retailer with a yellow shop has chosen ${what} for the area dialog`, () => {
    test.use({
      mobileData: { siteMainColor: 'FFE04A' },
      settings: { advancedAreaAvailabilityEnabled: true },
      retailer: { advancedAreaAvailabilitySettings: [{ id: 1, languageId: 2, firstDefaultTab: 1, ...colours }] },
    });

    test('the buttons in the list of pickup points can be read', async ({ page }) => {
      const choose = (await openAreaDialog(page)).getByRole('button', { name: 'Choose' }).first();
      await expect(choose).toHaveCSS('background-color', background);
      await expect(choose).toHaveCSS('color', text);
    });
  });
}

test.describe('in a shop with express delivery', () => {
  const now = new Date('2026-03-04T12:00:00Z');
  test.use({
    now,
    settings: { advancedAreaAvailabilityEnabled: true, mobileExpressDelivery: { isActive: true } },
    retailer: { deliveryAreaMethod: 4 },
  });

  test('the shopper is asked before a change to express delivery removes products from the cart', async ({
    page,
    demo,
  }) => {
    await page.clock.setFixedTime(now);
    const named = (name: string) => demo.state.products.find(({ names }) => names[2].short === name)!.id;
    const [broom, ice, apples] = [named('Broom'), named('Ice cubes'), 1002];
    await fillCart(page, demo, { [broom]: 1, [ice]: 10, [apples]: 2 });
    const dialog = await openAreaDialog(page);
    const first = dialog.first();
    await first.getByRole('tab', { name: 'Pickup' }).click();
    await expect(first.locator('#choose-area-query-input')).toBeVisible();
    await first.getByRole('tab', { name: 'Delivery' }).click();
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    await first.getByRole('button', { name: 'Check' }).click();
    await expect(first.getByRole('button', { name: 'Scheduled delivery' })).toBeVisible();

    await first.getByRole('button', { name: 'Express delivery' }).click();
    const question = dialog.last();
    await expect(question).toContainText('Broom');
    await expect(question).toContainText('8 instead of 10');
    await question.getByRole('button', { name: 'Back to scheduled delivery' }).click();
    await expect(dialog).toHaveCount(0);
    expect(await stored(page, 'zentaroModeToggle')).toBe('1');
    expect(demo.state.carts.get(7)!.lines.size).toBe(3);

    await page.getByRole('button', { name: 'Side menu' }).click();
    await page.getByRole('button', { name: 'Change Area' }).click();
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    await first.getByRole('button', { name: 'Check' }).click();
    await first.getByRole('button', { name: 'Express delivery' }).click();
    await question.getByRole('button', { name: /switch to express/i }).click();
    await expect(dialog).toHaveCount(0);
    expect(await stored(page, 'zentaroModeToggle')).toBe('2');
    expect(await stored(page, 'zentaroBranchAreaId')).toBe('104');
    await expect
      .poll(() => [...demo.state.carts.get(7)!.lines.values()].map(line => [line.retailerProductId, line.quantity]))
      .toEqual(
        expect.arrayContaining([
          [ice, 8],
          [apples, 2],
        ]),
      );
    expect(demo.state.carts.get(7)!.lines.size).toBe(2);
  });
});
