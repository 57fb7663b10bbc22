import type { Page } from '@playwright/test';
import { createRetailer } from '../demo/data/retailer.ts';
import { continueInOtherBranch, openAreaDialog, stored } from './area-dialog.ts';
import { cartContents, expect, holdRequests, shopWithRice, test, type } from './shop.ts';

test.describe('a visitor who hasn’t chosen a delivery area', () => {
  test.use({ area: null });

  test('is asked for the area each time they add a product', async ({ page, demo }) => {
    const ask = await holdRequests(page, /choose-area-.*\.js/);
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
    await expect.poll(() => cartContents(demo)).toEqual([]);

    await add.click();
    await page.locator('#area').fill('Tel Aviv');
    await dialog.getByRole('button', { name: 'Check' }).click();
    await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
    await expect(dialog).toHaveCount(0);
    await expect.poll(() => cartContents(demo)).toHaveLength(1);
    await expect(page.locator('#my-cart')).toContainText('1');
  });

  test('can’t add a new product without choosing an area, but keeps what was in the cart before', async ({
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
    await expect.poll(() => cartContents(demo)).toHaveLength(2);
    await closeQuestion();
    await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 10 units']);
  });

  for (const [way, close] of [
    ['with “Close”', (page: Page) => page.getByRole('button', { name: 'Close' }).click()],
    ['with a tap outside', (page: Page) => page.mouse.click(200, 20)],
  ] as const) {
    test(`keeps the added product after entering an area and closing the dialog (${way})`, async ({ page, demo }) => {
      await page.goto('/categories/100/products');
      await page.getByRole('button', { name: /^Add/ }).first().click();
      await type(page.locator('#area'), 'Tel Aviv', 40);
      const dialog = page.locator('qv-dialog-container');
      await dialog.getByRole('button', { name: 'Check' }).click();
      await expect(dialog).toContainText('We serve your area');
      await close(page);
      await expect.poll(() => stored(page, 'zentaroBranchAreaId')).toBe('101');
      await expect.poll(() => cartContents(demo)).toHaveLength(1);
      await expect(page.locator('#my-cart')).toContainText('1');
    });
  }

  test.describe('on a computer', () => {
    test.use({ hasTouch: false, viewport: { width: 1280, height: 800 } });

    test('can type the area as soon as the area dialog opens', async ({ page }) => {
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

    test('can type another area right after “Back” in the area dialog', async ({ page }) => {
      const dialog = await openAreaDialog(page);
      await expect(page.locator('#area')).toBeFocused();
      await page.locator('#area').fill('Nesher');
      await page.keyboard.press('Enter');
      await expect(dialog).toContainText('We serve your area');
      await dialog.getByRole('button', { name: 'Back' }).click();
      await expect(page.locator('#area')).toBeFocused();
    });
  });

  test('can choose an area by typing the name of a town in it', async ({ page, demo }) => {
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
    await continueInOtherBranch(page);
    expect(await stored(page, 'zentaroBranchAreaId')).toBe('201');
  });

  test.describe('on a screen that doesn’t ask for the area', () => {
    const [closed, ...open] = createRetailer().branches;
    test.use({
      settings: { chooseAreaOnEnterSite: true, chooseAreaPopupDisabledUrls: '/specials' },
      retailer: {
        branches: [{ ...closed, isDisabled: true }, { ...closed, id: 9, isInstitutional: true }, ...open],
      },
    });

    test('sees the specials of the first open branch', async ({ page }) => {
      await page.goto('/specials');
      await expect(page.locator('qv-special-tile').first()).toBeVisible();
      expect(await stored(page, 'zentaroBranchId')).toBe('2');
    });
  });

  const retailers = [createRetailer(), createRetailer({}, { id: 2, branches: [] })];
  for (const [shop, options] of [
    ['a shop that asks for the area as soon as it opens', { settings: { chooseAreaOnEnterSite: true } }],
    ['a shop of several retailers', { mobileData: { multiRetailers: { is: true, retailers } } }],
  ] as const) {
    test.describe(`in ${shop}`, () => {
      test.use(options);

      test('can’t close the area dialog without choosing an area', async ({ page }) => {
        await page.goto('/');
        const dialog = page.locator('qv-dialog-container');
        await expect(dialog.getByRole('heading')).toHaveText('Where shall we bring it?');
        await expect(dialog.getByRole('button', { name: 'Close' })).toHaveCount(0);
        await page.mouse.click(200, 20);
        await page.keyboard.press('Escape');
        await page.locator('#area').fill('Haifa');
        await dialog.getByRole('button', { name: 'Check' }).click();
        await continueInOtherBranch(page);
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

    test('isn’t asked for the area again after choosing one and reloading the page', async ({ page }) => {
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

  test.describe('in a shop with pickup and delivery', () => {
    test.use({
      settings: { multiDomainsPicker: 2, advancedAreaAvailabilityEnabled: true },
      mobileData: { multiRetailers: { is: true, retailers } },
    });

    test('can switch between pickup and delivery in the area dialog', async ({ page }) => {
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

  test.describe('in a shop that asks for the area as soon as it opens', () => {
    test.use({
      settings: { chooseAreaOnEnterSite: true },
      retailer: { promotion: { id: 3, name: 'Ten off your first order' } },
    });

    test('learns what an invitation gives them before choosing an area', async ({ page }) => {
      await page.goto('/?inviteId=7&promotionId=3');
      await expect(page.getByRole('dialog')).toContainText('Ten off your first order');
      await page.getByRole('button', { name: 'Shop now' }).click();
      await expect(page.getByRole('dialog')).toContainText('Where shall we bring it?');
    });

    test('has to choose an area before a link to a category opens the category', async ({ page }) => {
      await page.goto('/categories/100/products');
      await page.locator('#area').fill('Haifa');
      await page.locator('qv-dialog-container').getByRole('button', { name: 'Check' }).click();
      await continueInOtherBranch(page);
      await expect(page.getByRole('button', { name: /^Add/ }).first()).toBeVisible();
    });
  });
});
