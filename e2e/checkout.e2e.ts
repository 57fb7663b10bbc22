import type { Page } from '@playwright/test';
import { shopTime } from '../demo/areas.ts';
import type { Demo } from '../demo/server.ts';
import {
  cartContents,
  expect,
  failPricing,
  nextButton,
  openCheckout,
  openPaymentStep,
  shopWithRice,
  chooseMorningSlot,
  test,
  type,
} from './shop.ts';

const total = (page: Page) => page.locator('checkout-process footer .price');
const slots = (page: Page) => page.locator('slot-picker .slot');
const step = (name: string) => new RegExp(`/cart/checkout/delivery/${name}$`);

/** The stored address of the sample shopper. */
const address = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!.addresses![0];

test.beforeEach(({ page, demo }) => shopWithRice(page, demo));

/** Opens the cart, and goes on to the first step of the checkout. */
async function beginCheckout(page: Page): Promise<void> {
  await openCheckout(page);
  await page.getByRole('link', { name: 'Next' }).click();
  await expect(page).toHaveURL(step('address'));
}

test('after a look at the cart, the checkout continues at the same step', async ({ page, demo }) => {
  await beginCheckout(page);
  await nextButton(page).click();
  await expect(page).toHaveURL(step('times'));
  await chooseMorningSlot(page, demo);
  // Includes the delivery fee.
  await expect(total(page)).toHaveText('₪168.90');
  const chosen = await slots(page).nth(1).textContent();
  await nextButton(page).click();
  await expect(page).toHaveURL(step('payment'));
  await expect(total(page)).toHaveText('₪168.90');
  expect([...demo.state.carts.values()][0].lines.size).toBe(2);

  await page.getByRole('link', { name: /^Cart/ }).first().click();
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(page).toHaveURL(step('payment'));
  await page.locator('checkout-view-indicator button').nth(1).click();
  await expect(page).toHaveURL(step('times'));
  await expect(page.locator('slot-picker .slot.active')).toHaveText(chosen!);

  await page.getByRole('button', { name: 'Exit' }).click();
  await expect(page).toHaveURL(/\/cart$/);
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await expect(page).toHaveURL(/checkout\/before$/);
  expect(cartContents(demo)).toEqual(['Basmati rice 10 units']);
});

test('if a phone’s browser enlarges the page to 200%, the summary and “Exit” are still within the window', async ({
  page,
  demo,
}) => {
  await page.setViewportSize({ width: 195, height: 422 });
  await openPaymentStep(page, demo);
  await page.getByText('Call me').click();
  await nextButton(page).click();
  await expect(page.locator('summary-total dd')).toBeVisible();
  const ends = await page.locator('main dd').evaluateAll(all => all.map(each => each.getBoundingClientRect().right));
  // The cards end 12 pixels before the window.
  expect(Math.max(...ends)).toBeLessThan(183);
  await page.getByRole('button', { name: 'Exit' }).click();
  await expect(page).toHaveURL(/\/cart$/);
});

test('a screen reader announces that the chosen day has no delivery times', async ({ page, demo }) => {
  await page.goto('/cart/checkout/delivery/address');
  await nextButton(page).click();
  const saturday = 6 - shopTime(demo.state).getUTCDay();
  await page.locator('slot-picker .day').nth(saturday).click();
  await expect(page.locator('slot-picker').getByRole('status')).toContainText('no delivery times for this day');
  await chooseMorningSlot(page, demo);
  await expect(page.locator('step-frame footer').getByRole('status')).toHaveText('Total ₪168.90');
});

test('a double tap on “Next” moves only one step forward in the checkout', async ({ page, demo }) => {
  await page.goto('/cart');
  await expect(page.getByRole('button', { name: /^Checkout/ })).toBeEnabled();
  demo.delay('/carts/1', 1000);
  await page.getByRole('button', { name: 'Increase the amount' }).click();
  await page.waitForRequest(/\/carts\//);
  await page.getByRole('button', { name: /^Checkout/ }).click();
  await page.getByRole('link', { name: 'Next' }).click();
  await expect(page).toHaveURL(step('address'));
  await nextButton(page).dblclick();
  await expect(slots(page).first()).toBeVisible();
  await expect(page).toHaveURL(step('times'));
  // In a slower double tap, the second tap hits the “Next” of the step that has just opened.
  await page.mouse.down({ clickCount: 2 });
  await page.mouse.up({ clickCount: 2 });
  await expect(nextButton(page)).toHaveAttribute('aria-busy', 'false');
  await page.waitForTimeout(300);
  await expect(page).toHaveURL(step('times'));
});

test('“Next” opens the next checkout step even if the address form is still loading', async ({ page, demo }) => {
  demo.delay('/is-enabled-address-setting', 2000);
  await page.goto('/cart/checkout/delivery/address');
  await nextButton(page).click();
  await expect(slots(page).first()).toBeVisible();
});

test('if the checkout can’t load the delivery areas, “Next” tries again', async ({ page, demo }) => {
  await openCheckout(page);
  demo.fail('/users/501', 500);
  demo.fail('/branches/1/areas', 500);
  await page.getByRole('link', { name: 'Next' }).click();
  const told = page.getByRole('alertdialog').getByRole('button', { name: 'OK' });
  await told.click();
  await expect(page).toHaveURL(step('address'));
  await nextButton(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('Something went wrong');
  await told.click();
  demo.fail('/branches/1/areas', 200);
  await nextButton(page).click();
  await expect(slots(page).first()).toBeVisible();
});

test('a reload of the checkout keeps the typed address and the chosen delivery time', async ({ page, demo }) => {
  await beginCheckout(page);
  await type(page.getByLabel('Mobile'), '0521112223');
  await page.getByLabel('House number').fill('77');
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  const chosen = await slots(page).nth(1).textContent();
  await type(page.getByLabel('Add your comment here'), 'Ring twice');
  const preference = page.getByRole('radio', { name: 'Similar product' });
  await preference.click();
  await page.reload();
  await expect(page).toHaveURL(step('address'));
  await nextButton(page).click();
  await expect(page.locator('slot-picker .slot.active')).toHaveText(chosen!);
  await expect(page.getByLabel('Add your comment here')).toHaveValue('Ring twice');
  await expect(preference).toHaveAttribute('aria-checked', 'true');
  await page.goBack();
  await expect(page).toHaveURL(step('address'));
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page).toHaveURL(/checkout\/before$/);
  await page.getByRole('link', { name: 'Next' }).click();
  await expect(page.getByLabel('Mobile')).toHaveValue('0521112223');
  await expect(page.getByLabel('House number')).toHaveValue('77');
});

test.describe('in a shop that adds the delivery fee to the cart', () => {
  test.use({ settings: { includeDeliveryFeeInCart: true } });

  test('the cart’s total only says “Includes delivery fee” if there is a fee', async ({ page, demo }) => {
    const checkout = page.getByRole('button', { name: /^Checkout/ });
    await page.goto('/cart');
    await expect(checkout).toContainText('₪149.00');
    await expect(checkout).not.toContainText('Includes');
    await beginCheckout(page);
    await nextButton(page).click();
    await chooseMorningSlot(page, demo);
    await nextButton(page).click();
    await expect(total(page)).toHaveText('₪168.90');
    await page.reload();
    await expect(page).toHaveURL(step('address'));
    await page.getByRole('button', { name: 'Exit' }).click();
    await expect(checkout).toContainText(/₪168.90\s*Includes delivery fee/);

    // A special makes the delivery free.
    const { products, specials } = demo.state;
    const delivery = products.filter(({ names }) => names[2].short === 'Delivery');
    const reward = { ...specials[0].reward, buy: 1, off: ([price = 0]: number[]) => price };
    Object.assign(specials[0], { products: delivery, gifts: [], reward });
    await page.reload();
    await expect(page.getByRole('button', { name: 'Delivery fee' })).toContainText('Free');
    await expect(checkout).toContainText('₪149.00');
    await expect(checkout).not.toContainText('Includes');
  });
});

test('an address typed in the checkout is deleted when another shopper logs in on the device', async ({
  page,
  demo,
}) => {
  await beginCheckout(page);
  await type(page.getByLabel('Mobile'), '0521112223');
  await page.getByLabel('House number').fill('77');
  demo.state.sessions.set('other', 502);
  const { loyaltyClubCardId } = demo.state.shoppers.find(({ id }) => id === 502)!;
  const other = await page.context().newPage();
  await other.goto('/');
  const reloaded = page.waitForEvent('domcontentloaded');
  await other.evaluate(
    login => localStorage.setItem('userLoginData', login),
    JSON.stringify({ uid: 502, token: 'other', email: '', loyaltyClubCardId }),
  );
  await reloaded;
  // `evaluate` fails if the page reloads once more, which happens when the other tab stores something else.
  await expect.poll(() => page.evaluate(() => 'newAddress' in localStorage).catch(() => 'loading')).toBe(false);
});

for (const { where, says } of [
  {
    where: { street: 'HaTmarim Blvd', houseNumber: '3', city: 'Eilat' },
    says: 'deliver to this address at the moment',
  },
  {
    where: { street: 'Moriah Ave', houseNumber: '88', city: 'Haifa' },
    says: 'delivers to this address: Green Basket Haifa',
  },
]) {
  test(`an alert appears if the branch doesn’t deliver to the shopper’s address in ${where.city}`, async ({
    page,
    demo,
  }) => {
    Object.assign(address(demo), where, { text1: `${where.street} ${where.houseNumber}`, zipCode: '' });
    await beginCheckout(page);
    await nextButton(page).click();
    const dialog = page.getByRole('alertdialog');
    await expect(dialog).toContainText(says);
    await dialog.getByRole('button').last().click();
    await expect(page).toHaveURL(step('address'));
    await expect(page.locator('#city_input')).toHaveValue(where.city);
  });
}

test.describe('in a shop that changes the branch without asking the shopper', () => {
  test.use({ settings: { isHiddenBranchName: true, chooseAreaOnEnterSite: true } });

  /** Enters an address in Haifa, and waits until the shop has moved to the branch that delivers there. */
  async function moveToHaifa(page: Page): Promise<void> {
    await beginCheckout(page);
    await page.getByRole('combobox', { name: 'City' }).fill('Haifa');
    await page.getByRole('combobox', { name: 'Street' }).fill('Moriah Ave');
    await page.getByLabel('House number').fill('88');
    await nextButton(page).click();
    await expect
      .poll(() =>
        page
          .evaluate(() => [localStorage['zentaroBranchId'], localStorage['zentaroBranchAreaId']])
          // `evaluate` fails while the page reloads for the other branch.
          .catch(() => undefined),
      )
      .toEqual(['2', '201']);
  }

  test('if another branch delivers to the address, the checkout continues with that branch', async ({ page }) => {
    await moveToHaifa(page);
    await expect(page.locator('#city_input')).toHaveValue('Haifa');
    await expect(page.getByLabel('House number')).toHaveValue('88');
    await nextButton(page).click();
    await expect(slots(page).first()).toBeVisible();
  });

  test('the branch changes even if the maps service can’t find the exact address', async ({ page, demo }) => {
    demo.fail('/retailers/1/areas', 300, { addresses: [] });
    await moveToHaifa(page);
  });

  test('the branch changes even if the retailer has added the area since the app started', async ({ page }) => {
    const areas = [{ id: 299, name: 'Carmel', deliveryTypeId: 1, branchId: 2, retailerId: 1 }];
    await page.route(/branches\/1\/areas\?.*Haifa/, route => route.fulfill({ status: 303, json: { areas } }));
    await page.route(/set-area/, route => route.fulfill({ json: {} }));
    await moveToHaifa(page);
  });
});

test('choosing another delivery time changes the total, even if the browser’s “forward” opens the payment step', async ({
  page,
  demo,
}) => {
  await beginCheckout(page);
  await nextButton(page).click();
  await chooseMorningSlot(page, demo);
  await nextButton(page).click();
  await expect(page).toHaveURL(step('payment'));
  await expect(total(page)).toHaveText('₪168.90');
  await page.goBack();
  await slots(page).last().click();
  await page.goForward();
  await expect(page).toHaveURL(step('payment'));
  await expect(total(page)).toHaveText('₪173.90');
});

test('if the shop itself doesn’t deliver to the address, the shopper can choose a parcel service', async ({
  page,
  demo,
}) => {
  const where = { street: 'Herzl St', houseNumber: '5', city: 'Mitzpe Ramon', zipCode: '8060000' };
  Object.assign(address(demo), where, { text1: 'Herzl St 5' });
  await beginCheckout(page);
  await nextButton(page).click();
  await expect(page).toHaveURL(step('times'));
  await page.getByRole('button', { name: /Parcel shop/ }).click();
  await nextButton(page).click();
  await expect(page).toHaveURL(step('payment'));
  await expect(total(page)).toHaveText('₪173.90');
});

test.describe('in a shop whose prices depend on the delivery time', () => {
  test.use({ settings: { specialsCalculationTime: '1' } });

  test('if a product isn’t sold on the delivery day, the shopper can choose another day', async ({ page, demo }) => {
    const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
    const [shared] = demo.state.carts.values();
    shared.lines.set(String(milk.id), { retailerProductId: milk.id, quantity: 1, type: 1 });
    const never = {
      sellDaysType: 2,
      sellDaysUnavailableDateRange: { start: '2000-01-01', end: '2999-01-01' },
    } as const;
    milk.productTagsData!.push({ id: 99, typeId: 9, isActive: true, ...never });
    await beginCheckout(page);
    await nextButton(page).click();
    await expect(slots(page).first()).toBeVisible();
    const isLost = await failPricing(page);
    await nextButton(page).click();
    const dialog = page.getByRole('dialog');
    await expect(dialog).toContainText('Fresh milk 3%');
    expect(isLost()).toBe(true);
    await dialog.getByRole('button', { name: 'Change chosen time' }).click();
    await expect(page).toHaveURL(step('times'));
    await nextButton(page).click();
    await dialog.getByRole('button', { name: 'OK, continue' }).click();
    await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 10 units']);
    await expect(page).toHaveURL(step('payment'));
  });

  test('tapping “Next” while the prices are still loading opens the summary, but doesn’t place the order', async ({
    page,
    demo,
  }) => {
    const before = demo.state.orders.length;
    await beginCheckout(page);
    await nextButton(page).click();
    await expect(slots(page).first()).toBeVisible();
    let priced!: () => void;
    const isPriced = new Promise<void>(resolve => (priced = resolve));
    await page.route(/\/carts\//, async route => {
      if (route.request().postData()?.includes('timeTravel')) await isPriced;
      await route.continue();
    });
    await nextButton(page).click();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await page.locator('checkout-view-indicator button').last().click();
    await expect(page).toHaveURL(step('summary'));
    priced();
    const order = page.getByRole('button', { name: 'Place order' });
    await expect(order).toHaveAttribute('aria-busy', 'false');
    await expect(page).toHaveURL(step('summary'));
    expect(demo.state.orders).toHaveLength(before);
  });

  test('if the prices for a delivery time can’t be loaded, the checkout goes back to the delivery times', async ({
    page,
  }) => {
    await beginCheckout(page);
    await nextButton(page).click();
    await expect(slots(page).first()).toBeVisible();
    await failPricing(page, Infinity);
    await nextButton(page).click();
    await expect(page.getByRole('alertdialog')).toContainText('Something went wrong', { timeout: 40_000 });
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await expect(page).toHaveURL(step('times'));
  });
});

test.describe('in a shop with terms for the delivery', () => {
  const terms = ['Somebody is at home', 'Frozen goods are put away at once'];
  const shippingTermsAndConditions = terms.map((title, at) => ({ id: at + 1, typeId: 3, languageId: 2, title }));
  test.use({ settings: { shippingTermsPopupEnable: true }, retailer: { shippingTermsAndConditions } });

  test('the shopper has to accept every term before the checkout opens', async ({ page }) => {
    await page.goto('/cart');
    const dialog = page.getByRole('dialog');
    await page.getByRole('button', { name: /^Checkout/ }).click();
    await dialog.getByLabel(terms[0]).check();
    await dialog.getByRole('button', { name: 'Ok' }).click();
    await expect(dialog.getByRole('alert')).toContainText('All conditions must be marked');
    await expect(dialog.getByLabel(terms[1])).toBeFocused();
    await expect(dialog.locator('[aria-invalid=true]')).toHaveCount(1);
    await dialog.getByLabel(terms[1]).check();
    await dialog.getByRole('button', { name: 'Ok' }).click();
    await page.getByRole('link', { name: 'Next' }).click();
    await expect(page).toHaveURL(step('address'));
    await expect(dialog).toBeHidden();
  });
});

test.describe('in a shop with a notice at the beginning of the checkout', () => {
  test.use({ settings: { orderFinishedText: 'Read about <a href="/retailer/information">our branches</a>' } });

  test('a link in the notice opens its screen, even if that loads slowly', async ({ page }) => {
    await openCheckout(page);
    await page.getByRole('link', { name: 'Next' }).click();
    const link = page.getByRole('alertdialog').getByRole('link');
    await link.waitFor();
    await page.route(/\.js$|\/v2\//, async route => {
      await page.waitForTimeout(700);
      await route.fallback();
    });
    await link.click();
    await expect(page.getByRole('heading', { name: 'Our stores' })).toBeVisible();
    await expect(page).toHaveURL(/\/retailer\/information$/);
  });
});
