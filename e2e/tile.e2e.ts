import type { Page } from '@playwright/test';
import { fakeShell, pressBack } from './phone.ts';
import { cartContents, expect, clickLink, shopWithRice, test } from './shop.ts';

const tile = (page: Page, name: string) =>
  page.locator('qv-product-tile').filter({ has: page.getByText(name, { exact: true }) });
const quantity = (page: Page, name: string) =>
  tile(page, name).getByRole('textbox').or(tile(page, name).locator('input'));

test('a product can be added both by the unit and by the case', async ({ page, demo }) => {
  await page.goto('/search/milk');
  const milk = tile(page, 'Fresh milk 3%');
  await milk.getByRole('button', { name: 'Add' }).click();
  await expect(quantity(page, 'Fresh milk 3%')).toHaveValue('1');
  await expect(page.locator('#my-cart')).toContainText('1');
  const plus = milk.getByRole('button', { name: 'Increase the amount' });
  await expect(plus).toBeFocused();
  await plus.click();
  await plus.click();
  await expect(quantity(page, 'Fresh milk 3%')).toHaveValue('3');

  await milk.getByRole('button', { name: 'Case' }).click();
  await expect(milk).toContainText('79.00');
  await milk.getByRole('button', { name: 'Add' }).click();
  await expect.poll(() => cartContents(demo)).toEqual(['Fresh milk 3% 3 units', 'Fresh milk 3% 1 cases']);
});

test('a product can be added by weight, in fractions of a kilogram', async ({ page, demo }) => {
  await page.goto('/search/tomatoes');
  const tomatoes = tile(page, 'Tomatoes');
  await tomatoes.getByRole('button', { name: 'kg' }).click();
  await tomatoes.getByRole('button', { name: 'Add' }).click();
  await tomatoes.getByRole('button', { name: 'Increase the amount' }).click();
  await expect(quantity(page, 'Tomatoes')).toHaveValue('0.5');
  await expect.poll(() => cartContents(demo)).toContain('Tomatoes 0.5 Weight');
});

test('a dialog appears if the shopper adds too many heavy products', async ({ page, demo }) => {
  const limits = page.waitForResponse(/limitations/);
  await page.goto('/search/water');
  await limits;
  const water = tile(page, 'Mineral water, six large bottles');
  await water.getByRole('button', { name: 'Add' }).click();
  for (let i = 0; i < 8; i++) await water.getByRole('button', { name: 'Increase the amount' }).click();
  const told = page.getByRole('dialog');
  await expect(told).toContainText('8');
  await told.getByRole('button', { name: 'OK' }).click();
  await expect.poll(() => cartContents(demo)).toContain('Mineral water, six large bottles 8 units');
});

test('only one product at a time shows “+” and “−” for changing its quantity', async ({ page, demo }) => {
  const withChoice = demo.state.products.find(({ productProperties }) => productProperties)!;
  withChoice.names[2].short = 'Milk of your choice';
  await page.goto('/search/milk');
  await tile(page, 'Fresh milk 3%').getByRole('button', { name: 'Add' }).click();
  await tile(page, 'Fresh milk 1%').getByRole('button', { name: 'Add' }).click();
  await expect(page.locator('qv-product-tile qv-line-quantity')).toHaveCount(1);
  await tile(page, 'Fresh milk 3%').getByRole('button', { name: '1 Edit' }).click();
  await tile(page, 'Fresh milk 3%').getByRole('button', { name: 'Reduce the amount' }).click();
  await expect(tile(page, 'Fresh milk 3%').getByRole('button', { name: 'Add' })).toBeVisible();

  await tile(page, 'Milk of your choice').getByRole('button', { name: 'Open' }).click();
  await expect(page).toHaveURL(/catalogProduct=/);
  expect(cartContents(demo)).not.toContain(expect.stringContaining('Milk of your choice'));
});

test('the phone’s back button closes the explanation of a special, but not the screen', async ({ page }) => {
  await fakeShell(page);
  await page.goto('/');
  await clickLink(page, '/categories/100/products');
  const badge = page.getByRole('button', { name: /^Now ₪/ }).first();
  await badge.click();
  await expect(page.getByRole('dialog')).toBeVisible();
  await pressBack(page);
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await expect(badge).toBeVisible();
});

test('a tap outside the explanation of a special only closes the explanation', async ({ page, demo }) => {
  await page.goto('/search/ice cream');
  const badge = page.getByRole('button', { name: /half price/ }).first();
  await badge.click();
  const told = page.locator('qv-promotion-tooltip');
  await expect(told).toContainText('Frosty ice cream');
  await expect(told.locator('.close')).toBeFocused();
  await page.keyboard.press('Escape');
  await expect(told).toHaveCount(0);
  await expect(badge).toBeFocused();

  await badge.click();
  await expect(told).toContainText('Frosty ice cream');
  await page.waitForTimeout(600);
  const { x, y } = (await page.getByRole('button', { name: 'Add' }).first().boundingBox())!;
  await page.touchscreen.tap(x + 20, y + 20);
  await expect(told).toHaveCount(0);
  expect(cartContents(demo)).toEqual([]);
});

test('the quantity of a product can be raised as soon as it is in stock again', async ({ page, demo }) => {
  const { branch } = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
  await shopWithRice(page, demo);
  branch.isOutOfStock = true;
  await page.goto('/cart');
  await expect(page.getByText('Out of stock').first()).toBeVisible();
  branch.isOutOfStock = false;
  await clickLink(page, '/search/rice');
  await tile(page, 'Basmati rice').getByRole('button', { name: '10 Edit Basmati rice' }).click();
  const plus = tile(page, 'Basmati rice').getByRole('button', { name: 'Increase the amount' });
  await expect(plus).toBeFocused();
  await plus.click();
  await expect.poll(() => cartContents(demo)).toContain('Basmati rice 11 units');
});

test('the focus stays in a product’s dialog when a stepper opens there', async ({ page }) => {
  await page.goto('/search/milk');
  await tile(page, 'Fresh milk 1%').getByRole('button', { name: 'Add' }).click();
  await tile(page, 'Fresh milk 3%').getByRole('link').click();
  const related = page.getByRole('dialog').locator('qv-product-tile', { hasText: 'Fresh milk 1%' });
  await expect(page.locator('[role=dialog] :focus')).toBeVisible();
  // Unlike `click()`, this doesn't focus the button, like a tap in Safari.
  await related.getByRole('button', { name: '1 Edit' }).dispatchEvent('click');
  await expect(related.getByRole('button', { name: 'Increase the amount' })).toBeFocused();
});

test('on a narrow phone, a product in a list still shows how many units a package has', async ({ page }) => {
  await page.setViewportSize({ width: 320, height: 568 });
  await page.goto('/search/eggs');
  const contents = tile(page, 'Eggs, large, dozen').locator('.contents');
  await expect(contents).toContainText('Green Basket | 12 units');
  expect(await contents.evaluate(({ scrollWidth, clientWidth }) => scrollWidth - clientWidth)).toBe(0);
});

test.describe('a label on the picture of a product or special', () => {
  test.use({ settings: { enablePersonalReplacement: false } });
  for (const [name, what, address, opened] of [
    ['a product’s tag', 'img.tag', '/search/milk', /catalogProduct=/],
    ['“Out of stock”', 'out-of-stock', '/search/milk', /catalogProduct=/],
    ['a special’s badge', 'qv-promotion', '/specials', /special=/],
  ] as const)
    test(`opens the product or special when tapped (${name})`, async ({ page, demo }) => {
      for (const { branch } of demo.state.products) branch.isOutOfStock = true;
      await page.goto(address);
      await page.locator('qv-product-tile, qv-special-tile').locator(what).first().click({ force: true });
      await expect(page).toHaveURL(opened);
      if (what !== 'out-of-stock') return;
      await page.getByRole('dialog').locator(what).first().click({ force: true });
      await expect(page.locator('qv-dialog-container')).toHaveCount(2);
    });
});

test('the button “See what’s in the offer” doesn’t cover the special’s badge', async ({ page }) => {
  await page.goto('/search/chocolate');
  const reminders = page.getByRole('button', { name: "See what's in the offer" });
  await page.getByRole('button', { name: 'Add Milk chocolate', exact: true }).click();
  await expect(reminders.first()).toBeVisible();
  const offer = (await page.getByRole('button', { name: '2 + 1 free' }).first().boundingBox())!;
  await page.touchscreen.tap(offer.x + 20, offer.y + offer.height - 1);
  await expect(page.locator('qv-promotion-tooltip')).toBeVisible();
  await page.keyboard.press('Escape');
  await page.locator('#search input').click();
  await expect(page.locator('#qv_search_autocomplete qv-promotion').first()).toBeVisible();
  await expect(page.locator('#qv_search_autocomplete').locator(reminders)).toHaveCount(0);
});

test('closing a product doesn’t scroll the list of products behind it', async ({ page }) => {
  await page.goto('/search/milk');
  const main = page.locator('#main');
  await expect(tile(page, 'Fresh milk 3%')).toBeVisible();
  await main.evaluate(element => element.scrollTo(0, 300));
  await page.mouse.click(60, 122);
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await expect(page.locator('a.open:focus')).toBeVisible();
  expect(await main.evaluate(element => element.scrollTop)).toBe(300);
});

test('a click with Ctrl (on a Mac, Command) opens a product in a new tab', async ({ page, context }) => {
  await page.goto('/search/milk');
  const opened = context.waitForEvent('page');
  await tile(page, 'Fresh milk 3%')
    .getByRole('link')
    .click({ modifiers: ['ControlOrMeta'] });
  await expect((await opened).getByRole('dialog')).toContainText('Fresh milk 3%');
  await expect(page).toHaveURL(/\/search\/milk$/);
});

test('in search suggestions, “+” and “−” don’t cover the product’s name', async ({ page }) => {
  await page.goto('/');
  await page.locator('#search input').click();
  await page.locator('#search input').pressSequentially('cherry');
  const tile = page.locator('#qv_search_autocomplete qv-product-tile', { hasText: 'Cherry tomatoes on the vine' });
  await tile.getByRole('button', { name: /^Add / }).click();
  const stepper = (await tile.locator('qv-line-quantity').boundingBox())!;
  const name = (await tile.locator('.name').boundingBox())!;
  expect(name.x + name.width).toBeLessThanOrEqual(stepper.x);
});

test('a product’s tile doesn’t scroll when one of its buttons gets the keyboard focus', async ({ page }) => {
  await page.goto('/search/milk');
  const milk = tile(page, 'Fresh milk 3%');
  await milk.getByRole('button', { name: 'Case' }).focus();
  expect(await milk.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
});

test('a reload returns to the same position in a long list of products', async ({ page, demo }) => {
  await page.goto('/search/a');
  const main = page.locator('#main');
  await expect(async () => {
    await main.evaluate(main => main.scrollBy(0, 1500));
    expect(await main.evaluate(main => main.scrollTop)).toBeGreaterThan(8000);
  }).toPass();
  const top = await main.evaluate(main => main.scrollTop);
  demo.delay('/products', 1000);
  await page.reload();
  await expect(main).toHaveJSProperty('scrollTop', top, { timeout: 20_000 });
});
