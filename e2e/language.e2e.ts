import type { Locator } from '@playwright/test';
import { expect, shopWithRice, test } from './shop.ts';

test('the shop opens in Hebrew if the shopper chose Hebrew on an earlier visit', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('zentaroLanguageId', '1'));
  await page.goto('/');
  await expect(page.locator('html[lang=he][dir=rtl] body.rtl')).toBeVisible();
});

test.describe('in a shop whose default language is Hebrew', () => {
  test.use({ mobileData: { retailerCulture: 'he', retailerLanguageId: 1 } });

  test('the Hebrew texts are loaded only once', async ({ page }) => {
    const fetched: string[] = [];
    page.on('request', request => fetched.push(new URL(request.url()).pathname));
    await page.goto('/');
    await expect(page.locator('html[lang=he]')).toBeVisible();
    await expect(page.locator('#placeholder')).toHaveCount(0);
    const texts = fetched.findIndex(path => path.startsWith('/he-'));
    expect(texts).toBeGreaterThan(0);
    expect(texts).toBeLessThan(fetched.findIndex(path => path.endsWith('/configuration')));
    expect(fetched.filter(path => path.startsWith('/he-'))).toHaveLength(1);
  });
});

test('the shop stays in English if the Hebrew texts can’t be loaded', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('zentaroLanguageId', '1'));
  await page.route(/\/he-[^/]*\.js$/, route => route.abort());
  await page.goto('/');
  const notice = page.getByRole('alertdialog');
  const expectAlertInEnglish = async () => {
    await expect(notice).toContainText('No Internet connection');
    await expect(page.locator('html[lang=en][dir=ltr] body.ltr')).toBeVisible();
    await notice.getByRole('button', { name: 'OK' }).click();
    await expect(notice).toBeHidden();
  };
  await expectAlertInEnglish();
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByText('Change language').click();
  await page.getByLabel('עברית').click();
  await expectAlertInEnglish();
  expect(await page.evaluate(() => localStorage['zentaroLanguageId'])).toBe('1');
});

test('changing the language in the checkout translates the city and street of the address', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await page.getByLabel('House number').fill('77');
  // Waits until the app knows the id of the city, because it finds the Hebrew name by this id.
  await page.waitForLoadState('networkidle');
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByText('Change language').click();
  await page.getByLabel('עברית').click();
  await expect(page.locator('html[lang=he]')).toBeVisible();
  await page.reload();
  await expect(page.locator('#city_input')).toHaveValue('תל אביב');
  await expect(page.locator('#street_input')).toHaveValue('בוגרשוב');
  await expect(page.locator('#house_number_input')).toHaveValue('77');
  await page.getByRole('button', { name: 'הבא', exact: true }).click();
  await expect(page).toHaveURL(/times$/);
});

test('in English, Hebrew names keep the order of their words, and their amounts stay in one piece', async ({
  page,
  demo,
}) => {
  const placeOf = (element: Locator, word: string) =>
    element.evaluate((element, word) => {
      const text = document.createTreeWalker(element, NodeFilter.SHOW_TEXT).nextNode()!;
      const range = document.createRange();
      range.setStart(text, text.textContent!.indexOf(word));
      range.setEnd(text, text.textContent!.indexOf(word) + word.length);
      return range.getBoundingClientRect().x;
    }, word);
  await page.setViewportSize({ width: 1280, height: 800 });
  await shopWithRice(page, demo);
  const { id, names, data } = demo.state.products.find(product => product.names[2].short === 'Tomatoes')!;
  names[2] = { short: 'עגבניות Tal בקופסה', long: 'עגבניות Tal בקופסה' };
  const [cart] = demo.state.carts.values();
  cart.lines.set('tomatoes', { retailerProductId: id, quantity: 2, soldBy: 'Weight', type: 1 });
  const coupon = demo.state.products.find(({ localBarcode }) => localBarcode === 'COFFEE25')!;
  coupon.names[2].long = '2 ב-₪10';
  cart.lines.set('coupon', { retailerProductId: coupon.id, quantity: 1, type: 3 });
  await page.goto('/cart');
  const name = page.getByRole('button', { name: names[2].short, exact: true });
  expect(await placeOf(name, 'עגבניות')).toBeGreaterThan(await placeOf(name, 'Tal'));
  const offer = page.locator('coupon-cart-line .name');
  expect(await placeOf(offer, '2')).toBeGreaterThan(await placeOf(offer, '10'));
  await page.getByRole('button', { name: `Add comment ${names[2].short}` }).click();
  const label = page.getByRole('dialog').locator('label');
  expect(await placeOf(label, 'עגבניות')).toBeGreaterThan(await placeOf(label, 'Tal'));
  await page.goto('/cart/checkout/delivery/address');
  const amount = page.locator('order-contents small', { hasText: '× 2 kg' });
  expect(await amount.evaluate(text => text.getClientRects().length)).toBe(1);

  const { special } = demo.state.specials[0];
  special.names![2].name = '2 ב-₪10';
  await page.goto(`/specials?special=${special.id}`);
  const heading = page.getByRole('dialog').getByRole('heading', { name: '2 ב-₪10' });
  expect(await placeOf(heading, '2')).toBeGreaterThan(await placeOf(heading, '10'));

  data![2].description = '<p>עגבניות (E202), מלח</p><p dir="rtl">Tal, מלח</p>';
  await page.goto(`/specials?product=${id}`);
  const ingredients = page.locator('.markup', { hasText: 'E202' });
  expect(await placeOf(ingredients, 'עגבניות')).toBeGreaterThan(await placeOf(ingredients, 'מלח'));
  const withDirection = ingredients.locator('[dir]');
  expect(await placeOf(withDirection, 'Tal')).toBeGreaterThan(await placeOf(withDirection, 'מלח'));
});
