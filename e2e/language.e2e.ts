import { expect, shopWithRice, test } from './shop.ts';

test('a shopper who chose Hebrew last time reads from right to left', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('zentaroLanguageId', '1'));
  await page.goto('/');
  await expect(page.locator('html[lang=he][dir=rtl] body.rtl')).toBeVisible();
});

test.describe('at a Hebrew retailer', () => {
  test.use({ mobileData: { retailerCulture: 'he', retailerLanguageId: 1 } });

  test('the texts are fetched once, before any script asks for them', async ({ page }) => {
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

test('without its texts a language isn’t shown, neither at the start nor when it is chosen', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('zentaroLanguageId', '1'));
  await page.route(/\/he-[^/]*\.js$/, route => route.abort());
  await page.goto('/');
  const notice = page.getByRole('alertdialog');
  const tell = async () => {
    await expect(notice).toContainText('No Internet connection');
    await expect(page.locator('html[lang=en][dir=ltr] body.ltr')).toBeVisible();
    await notice.getByRole('button', { name: 'OK' }).click();
    await expect(notice).toBeHidden();
  };
  await tell();
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByText('Change language').click();
  await page.getByLabel('עברית').click();
  await tell();
  expect(await page.evaluate(() => localStorage['zentaroLanguageId'])).toBe('1');
});

test('an address changed at the checkout stays, though its city has another name in the new language', async ({
  page,
  demo,
}) => {
  await shopWithRice(page, demo);
  await page.goto('/cart/checkout/delivery/address');
  await page.getByLabel('House number').fill('77');
  // The city is known by more than its name then.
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
