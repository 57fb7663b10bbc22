import type { Page } from '@playwright/test';
import { createRetailer } from '../demo/data/retailer.ts';
import type { Demo } from '../demo/server.ts';
import { cart, expect, hold, shopWithRice, test, type } from './shop.ts';

/** Opens the shop with the stored area Tel Aviv, and then the dialog for another area. Returns the dialog. */
async function changeArea(page: Page) {
  await page.addInitScript(() => {
    localStorage['zentaroBranchId'] ??= '1';
    localStorage['zentaroBranchAreaId'] ??= '101';
    localStorage['zentaroArea'] ??= 'Tel Aviv';
  });
  await page.goto('/');
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByRole('button', { name: 'Change Area' }).click();
  return page.locator('qv-dialog-container');
}

const stored = (page: Page, key: string) => page.evaluate(name => localStorage.getItem(name), key);

/** Accepts the area that was found. It belongs to another branch, so the page reloads. */
async function goOn(page: Page): Promise<void> {
  const reloaded = page.waitForEvent('load');
  await page.getByRole('button', { name: 'Continue Shopping' }).click();
  await reloaded;
}

/** Creates a cart at the back end, and stores its id on the device. */
async function fillCart(page: Page, { state }: Demo, products: Record<number, number>): Promise<void> {
  const lines = Object.entries(products).map(
    ([id, quantity]) => [id, { retailerProductId: Number(id), quantity }] as const,
  );
  state.carts.set(7, { id: 7, lines: new Map(lines) });
  await page.addInitScript(() => (localStorage['serverCartId'] = '7'));
}

test('choosing an area of another branch reloads the shop for that branch, and keeps the cart', async ({
  page,
  demo,
}) => {
  await fillCart(page, demo, { 1002: 2 });
  const dialog = await changeArea(page);
  await page.locator('#area').fill('nesh');
  await page.getByRole('option', { name: 'Nesher' }).click();
  await expect(dialog).toContainText('We serve your area: Nesher');
  await expect(dialog).toContainText('Green Basket Haifa');
  await goOn(page);
  expect(await stored(page, 'zentaroBranchId')).toBe('2');
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('201');
  expect(await stored(page, 'zentaroTypedAreaText')).toBe('Nesher');
  expect([...demo.state.carts.get(7)!.lines.values()]).toMatchObject([{ retailerProductId: 1002, quantity: 2 }]);
});

test('a pickup point of the same branch can be chosen without a reload', async ({ page }) => {
  const dialog = await changeArea(page);
  await dialog.getByText('Or choose branch for pickup').click();
  await expect(dialog.getByRole('heading')).toHaveText('Pickup');
  await expect(dialog.locator('#choose-area-query-input')).toHaveCount(0);
  // A tap anywhere in the row chooses the pickup point.
  await dialog.getByRole('listitem').filter({ hasText: 'lockers' }).locator('b').click({ force: true });
  await expect(dialog).toHaveCount(0);
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('106');
});

test('if two pickup points are tapped one after the other, the last one is chosen', async ({ page, demo }) => {
  demo.delay('/frontend/1', 800);
  const dialog = await changeArea(page);
  await dialog.getByText('Or choose branch for pickup').click();
  const choose = (place: string) => dialog.getByRole('listitem').filter({ hasText: place }).getByRole('button');
  await choose('lockers').click();
  await choose('service desk').click();
  await expect(choose('service desk')).toHaveAttribute('aria-busy', 'true');
  await expect(choose('lockers')).not.toHaveAttribute('aria-busy', 'true');
  await expect(dialog).toHaveCount(0);
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('105');
});

test('for an area without delivery, the shopper can leave an email address or try another city', async ({
  page,
  demo,
}) => {
  const dialog = await changeArea(page);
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

test('a part of an area’s name is enough: the only match is chosen, and several matches are listed', async ({
  page,
}) => {
  const dialog = await changeArea(page);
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

test('if the request for the chosen area fails, the dialog says so, and the old area stays', async ({ page, demo }) => {
  demo.fail('/frontend/1', 500);
  const dialog = await changeArea(page);
  await page.locator('#area').fill('Haifa');
  await dialog.getByRole('button', { name: 'Check' }).click();
  await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
  await expect(dialog.getByRole('alert')).toBeVisible();
  expect(await stored(page, 'zentaroBranchAreaId')).toBe('101');
  expect(await stored(page, 'zentaroTypedAreaText')).toBeNull();
  demo.fail('/frontend/1', 200);
  await goOn(page);
  expect(await stored(page, 'zentaroBranchId')).toBe('2');
});

test.describe('in a shop that finds the area by address', () => {
  test.use({ retailer: { deliveryAreaMethod: 4 } });

  test('an unknown address shows an error, and an ambiguous one a list of matches', async ({ page, demo }) => {
    const dialog = await changeArea(page);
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

  test('an ambiguous address shows a list of matches even if a suggestion was chosen before', async ({
    page,
    demo,
  }) => {
    const dialog = await changeArea(page);
    demo.fail('/retailers/1/areas', 0);
    await page.locator('#area').fill('Dizengoff 5, Tel Aviv');
    await page.getByRole('option').first().click();
    await expect(dialog.getByRole('alert').last()).toContainText('Please enable Internet connection and retry');
    const addresses = ['Herzl St 7, Haifa, Israel', 'Herzl St 7, Herzliya, Israel'];
    demo.fail('/retailers/1/areas', 300, { addresses: addresses.map(each => ({ formatted_address: each })) });
    await dialog.getByRole('button', { name: 'Check' }).click();
    await expect(page.getByRole('option')).toHaveText(addresses);
  });

  test('the late response to a search doesn’t replace the list of pickup points', async ({ page }) => {
    const dialog = await changeArea(page);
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

test.describe('in a shop with the advanced area dialog', () => {
  const now = new Date('2026-03-04T12:00:00Z');
  test.use({
    now,
    settings: { advancedAreaAvailabilityEnabled: true, mobileExpressDelivery: { isActive: true } },
    retailer: { deliveryAreaMethod: 4 },
  });

  test('express delivery lists the products that it excludes, and removes them if the shopper agrees', async ({
    page,
    demo,
  }) => {
    await page.clock.setFixedTime(now);
    const named = (name: string) => demo.state.products.find(({ names }) => names[2].short === name)!.id;
    const [broom, ice, apples] = [named('Broom'), named('Ice cubes'), 1002];
    await fillCart(page, demo, { [broom]: 1, [ice]: 10, [apples]: 2 });
    const dialog = await changeArea(page);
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

test.describe('a visitor without an area', () => {
  test.use({ area: null });

  test('is asked for the area with each added product, until an area is chosen', async ({ page, demo }) => {
    const ask = await hold(page, /choose-area-.*\.js/);
    await page.goto('/categories/100/products');
    const dialog = page.locator('qv-dialog-container');
    const add = page.getByRole('button', { name: /^Add/ }).first();
    await add.click();
    await page.getByRole('button', { name: 'Increase the amount' }).click();
    await ask();
    await expect(dialog.getByRole('heading')).toHaveText('Where shall we bring it?');
    await dialog.getByRole('button', { name: 'Close' }).click();
    await expect(dialog).toHaveCount(0);
    await expect.poll(() => stored(page, 'zentaroBranchAreaId')).toBeNull();
    await expect.poll(() => cart(demo)).toEqual([]);

    await add.click();
    await page.locator('#area').fill('Tel Aviv');
    await dialog.getByRole('button', { name: 'Check' }).click();
    await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
    await expect(dialog).toHaveCount(0);
    await expect.poll(() => cart(demo)).toHaveLength(1);
    await expect(page.locator('#my-cart')).toContainText('1');
  });

  test('loses only the product just added when closing the area dialog, not those of another device', async ({
    page,
    demo,
  }) => {
    delete demo.state.shoppers.find(({ id }) => id === 501)!.areaId;
    await shopWithRice(page, demo);
    await page.goto('/categories/100/products');
    const dialog = page.locator('qv-dialog-container');
    const closeQuestion = async () => {
      await expect(page.locator('#area')).toBeVisible();
      await dialog.getByRole('button', { name: 'Close' }).click();
      await expect(dialog).toHaveCount(0);
    };
    await closeQuestion();
    await page.getByRole('button', { name: /^Add/ }).first().click();
    await expect.poll(() => cart(demo)).toHaveLength(2);
    await closeQuestion();
    await expect.poll(() => cart(demo)).toEqual(['Basmati rice 10 units']);
  });

  for (const [way, close] of [
    ['its “Close” button', (page: Page) => page.getByRole('button', { name: 'Close' }).click()],
    ['a tap outside', (page: Page) => page.mouse.click(200, 20)],
  ] as const) {
    test(`keeps the area that was found, and the added product, when closing the dialog with ${way}`, async ({
      page,
      demo,
    }) => {
      await page.goto('/categories/100/products');
      await page.getByRole('button', { name: /^Add/ }).first().click();
      await type(page.locator('#area'), 'Tel Aviv', 40);
      const dialog = page.locator('qv-dialog-container');
      await dialog.getByRole('button', { name: 'Check' }).click();
      await expect(dialog).toContainText('We serve your area');
      await close(page);
      await expect.poll(() => stored(page, 'zentaroBranchAreaId')).toBe('101');
      await expect.poll(() => cart(demo)).toHaveLength(1);
      await expect(page.locator('#my-cart')).toContainText('1');
    });
  }

  test.describe('with a mouse', () => {
    test.use({ hasTouch: false, viewport: { width: 1280, height: 800 } });

    test('finds the area field focused, and it doesn’t move when its list opens', async ({ page }) => {
      await page.emulateMedia({ reducedMotion: 'reduce' });
      await page.goto('/');
      await page.getByRole('button', { name: 'Choose your delivery area' }).click();
      const field = page.getByRole('dialog').getByRole('combobox');
      await expect(field).toBeFocused();
      await expect(page.getByRole('option', { name: 'Haifa' })).toBeVisible();
      const place = await field.boundingBox();
      await field.dblclick();
      await field.fill('hai');
      await expect(page.getByRole('option')).toHaveCount(1);
      expect(await field.boundingBox()).toEqual(place);
      // The first Escape closes the list, the second one the dialog.
      await field.press('Escape');
      await expect(page.getByRole('option')).toHaveCount(0);
      await expect(field).toHaveValue('hai');
      await field.press('Escape');
      await expect(field).toHaveCount(0);
    });

    test('finds the field focused when changing the area, and again after “Back” in the dialog', async ({ page }) => {
      const dialog = await changeArea(page);
      await expect(page.locator('#area')).toBeFocused();
      await page.locator('#area').fill('Nesher');
      await page.keyboard.press('Enter');
      await expect(dialog).toContainText('We serve your area');
      await dialog.getByRole('button', { name: 'Back' }).click();
      await expect(page.locator('#area')).toBeFocused();
    });
  });

  test('can choose the area on the home screen before adding a product, by any town in the area', async ({
    page,
    demo,
  }) => {
    demo.fail('/retailers/1', 500);
    await page.goto('/');
    await page.getByRole('button', { name: 'Choose your delivery area' }).click();
    const dialog = page.locator('qv-dialog-container');
    const retry = dialog.getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    demo.fail('/retailers/1', 200);
    await retry.click();
    await type(dialog.getByRole('combobox'), 'nesh');
    await page.getByRole('option', { name: 'Nesher' }).click();
    await dialog.getByRole('button', { name: 'Choose' }).click();
    await goOn(page);
    expect(await stored(page, 'zentaroBranchAreaId')).toBe('201');
  });

  test.describe('on a page that doesn’t ask for the area', () => {
    const [closed, ...open] = createRetailer().branches;
    test.use({
      settings: { chooseAreaOnEnterSite: true, chooseAreaPopupDisabledUrls: '/specials' },
      retailer: { branches: [{ ...closed, isDisabled: true }, ...open] },
    });

    test('sees the specials of the first open branch', async ({ page }) => {
      await page.goto('/specials');
      await expect(page.locator('qv-special-tile').first()).toBeVisible();
      expect(await stored(page, 'zentaroBranchId')).toBe('2');
    });
  });

  const retailers = [createRetailer(), createRetailer({}, { id: 2, branches: [] })];
  for (const [shop, options] of [
    ['a shop that asks for the area on entry', { settings: { chooseAreaOnEnterSite: true } }],
    ['a shop of several retailers', { mobileData: { multiRetailers: { is: true, retailers } } }],
  ] as const) {
    test.describe(`in ${shop}`, () => {
      test.use(options);

      test('can’t close the area dialog without choosing, and isn’t asked again after a reload', async ({ page }) => {
        await page.goto('/');
        const dialog = page.locator('qv-dialog-container');
        await expect(dialog.getByRole('heading')).toHaveText('Where shall we bring it?');
        await expect(dialog.getByRole('button', { name: 'Close' })).toHaveCount(0);
        await page.mouse.click(200, 20);
        await page.keyboard.press('Escape');
        await page.locator('#area').fill('Haifa');
        await dialog.getByRole('button', { name: 'Check' }).click();
        await goOn(page);
        expect(await stored(page, 'zentaroBranchId')).toBe('2');
        await expect(dialog).toHaveCount(0);
        await page.reload();
        await expect(page.getByText('Next delivery')).toBeVisible();
        await expect(dialog).toHaveCount(0);
      });
    });
  }

  test.describe('in a shop of several retailers, with a link to a branch', () => {
    test.use({ mobileData: { multiRetailers: { is: true, retailers } } });

    test('isn’t asked for the area again after a reload', async ({ page }) => {
      await page.goto('/?branchId=2');
      const dialog = page.locator('qv-dialog-container');
      await page.locator('#area').fill('Haifa');
      await dialog.getByRole('button', { name: 'Check' }).click();
      await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
      await expect(dialog).toHaveCount(0);
      await page.reload();
      await expect(page.getByText('Next delivery')).toBeVisible();
      await expect(dialog).toHaveCount(0);
    });
  });

  test.describe('in a shop where the retailer is chosen in the advanced area dialog', () => {
    test.use({
      settings: { multiDomainsPicker: 2, advancedAreaAvailabilityEnabled: true },
      mobileData: { multiRetailers: { is: true, retailers } },
    });

    test('can look for pickup and for delivery', async ({ page }) => {
      await page.goto('/');
      const dialog = page.locator('qv-dialog-container');
      await dialog.getByRole('tab', { name: 'Pickup' }).click();
      await expect(dialog.getByRole('button', { name: 'Choose' }).first()).toBeVisible();
      await dialog.getByRole('tab', { name: 'Delivery' }).click();
      await page.locator('#area').fill('Haifa');
      await dialog.getByRole('button', { name: 'Check' }).click();
      await expect(dialog).toContainText('Haifa');
    });
  });

  test.describe('in a shop that asks for the area on entry', () => {
    test.use({ settings: { chooseAreaOnEnterSite: true } });

    test('is asked for the area before a link opens a screen that needs a branch', async ({ page }) => {
      await page.goto('/categories/100/products');
      await page.locator('#area').fill('Haifa');
      await page.locator('qv-dialog-container').getByRole('button', { name: 'Check' }).click();
      await goOn(page);
      await expect(page.getByRole('button', { name: /^Add/ }).first()).toBeVisible();
    });
  });
});
