import { expect, nextButton, shopWithRice, test, openPaymentStep, type } from './shop.ts';

test.use({ viewport: { width: 1280, height: 800 }, isMobile: false });

test('a wide window has the navigation, the cart and the login at its top', async ({ page }) => {
  await page.goto('/');
  const entries = page.locator('#footer');
  await expect(entries.getByRole('link')).toHaveText(['Home', 'Specials', 'All products', 'My lists']);
  await expect(page.getByRole('link', { name: /cart/i })).toHaveCount(1);
  expect((await entries.boundingBox())!.y).toBeLessThan(100);
  await entries.getByRole('link', { name: 'Specials' }).click();
  await expect(page).toHaveURL('/specials');
  await page.getByRole('banner').getByRole('button', { name: 'Log in' }).click();
  await expect(page.getByRole('dialog').getByLabel('Password')).toBeVisible();
});

test('large text in the navigation of a wide window isn’t cut off', async ({ page }) => {
  await page.addInitScript(() =>
    addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '200%')),
  );
  await page.goto('/');
  const label = page.locator('#footer').getByText('Specials');
  await expect(label).toHaveCSS('font-size', '28px');
  expect((await label.boundingBox())!.height).toBeGreaterThan(28);
});

test('a row shows as many products as fit into it', async ({ page }) => {
  const columns = async (place: string) => {
    const tiles = page.locator(`${place} qv-product-tile`);
    await expect(tiles.nth(6)).toBeVisible();
    const tops = await tiles.evaluateAll(all => all.map(tile => tile.getBoundingClientRect().top));
    return tops.filter(top => top === tops[0]).length;
  };
  await page.goto('/search/milk');
  expect(await columns('main')).toBe(6);
  await page.goto('/specials?special=5001');
  expect(await columns('[role=dialog]')).toBe(3);
});

test('in a wide window, the banner of a tag isn’t cropped', async ({ page }) => {
  await page.goto('/product-tags/20/products');
  await expect(page.locator('.banner img').last()).toHaveCSS('object-fit', 'contain');
});

test('the products of a tag don’t move up when a flat banner has loaded', async ({ page }) => {
  const body = '<svg xmlns="http://www.w3.org/2000/svg" width="800" height="100"/>';
  await page.route('**/barbecue.jpg', route => route.fulfill({ contentType: 'image/svg+xml', body }));
  await page.goto('/product-tags/20/products');
  const banner = page.locator('.banner img').last();
  await expect(banner).toHaveJSProperty('naturalHeight', 100);
  await expect(banner).toHaveJSProperty('clientHeight', 240);
});

test('in a wide window, the checkout shows the ordered products beside the form', async ({ page, demo }) => {
  await shopWithRice(page, demo);
  const { id } = demo.state.products.find(({ names }) => names[2].short === 'Tomatoes')!;
  const [cart] = demo.state.carts.values();
  cart.lines.set('tomatoes', { retailerProductId: id, quantity: 2, soldBy: 'Weight', type: 1 });
  cart.lines.set('coffee', { retailerProductId: 9101, quantity: 1, type: 3 });
  await page.goto('/cart/checkout/delivery/address');
  await expect(page.locator('order-contents li', { hasText: 'Tomatoes' })).toContainText('× 2 kg');
  const rice = page.locator('order-contents li', { hasText: 'Basmati rice × 10' });
  await expect(rice).toContainText('₪149.00');
  await expect(page.locator('order-contents li', { hasText: 'Coffee break' })).not.toContainText('₪');
  const [field, ...beside] = await Promise.all(
    [page.getByLabel('Mobile phone'), rice, nextButton(page)].map(each => each.boundingBox()),
  );
  for (const box of beside) expect(box!.x).toBeGreaterThan(field!.x + field!.width);
  // The title is aligned with the form below it, as on every screen.
  expect((await page.getByRole('heading', { name: 'Checkout' }).boundingBox())!.x).toBe(field!.x);
  await page.setViewportSize({ width: 390, height: 844 });
  await expect(rice).toBeHidden();
});

test('in a low window, the checkout’s “Next” stays visible even if the order is long', async ({ page, demo }) => {
  const { products, shoppers, carts } = demo.state;
  await page.setViewportSize({ width: 1280, height: 560 });
  shoppers.find(({ id }) => id === 501)!.creditCards = [{ id: 31, lastFourDigits: '4242', isActive: true }];
  await openPaymentStep(page, demo);
  const [{ lines }] = carts.values();
  for (const { id } of products.slice(0, 20)) lines.set(String(id), { retailerProductId: id, quantity: 1, type: 1 });
  await page.getByRole('button', { name: 'Add gift card' }).click();
  const dialog = page.getByRole('dialog');
  await dialog.getByRole('button', { name: 'BUYME' }).click();
  await type(dialog.getByRole('textbox'), '11112222');
  await dialog.getByRole('button', { name: 'Check', exact: true }).click();
  await dialog.getByRole('button', { name: 'Redeem' }).click();
  await dialog.getByRole('button', { name: 'Continue to checkout' }).click();
  await expect(page.locator('order-contents dl')).toContainText('BUYME');
  await expect(nextButton(page)).toBeInViewport({ ratio: 1 });
});

test('in a low window, a dialog scrolls to the error message of an incomplete field', async ({ page }) => {
  await page.setViewportSize({ width: 853, height: 533 });
  await page.goto('/?loginOrRegister=1');
  const login = page.getByRole('dialog', { name: 'Log in or sign up' });
  await login.getByRole('tab', { name: 'Sign up' }).click();
  const form = { firstName: 'Noa', lastName: 'Katz', email: 'noa@mail.example', password: 'abcdef1' };
  for (const [name, text] of Object.entries({ ...form, confirmPassword: 'abcdef1' })) {
    await login.locator(`[name=${name}]`).fill(text);
  }
  // This field is now the last one above the lower edge of the dialog, with no room for its error message.
  const accepted = login.getByLabel('I agree to the');
  await accepted.evaluate(field => field.scrollIntoView({ block: 'end' }));
  await login.locator('[name=confirmPassword]').press('Enter');
  await expect(accepted).toBeFocused();
  await expect(login.getByText('Please confirm that you accept the terms')).toBeInViewport({ ratio: 1 });
});

test('“Check” in the area dialog doesn’t move while the mouse button is held down', async ({ page }) => {
  await page.goto('/');
  await page.getByRole('button', { name: 'Side menu' }).click();
  await page.getByRole('button', { name: 'Change area' }).click();
  await page.locator('#area').fill('Nesher');
  await expect(page.getByRole('option', { name: 'Nesher' })).toBeVisible();
  await page.getByRole('button', { name: 'Check', exact: true }).click({ delay: 400 });
  await expect(page.getByRole('dialog')).toContainText('We serve your area');
});

test('the content of the home screen doesn’t shift while it loads', async ({ page, demo }) => {
  demo.state.sessions.set('token', 501);
  await page.addInitScript(() => {
    localStorage.setItem('userLoginData', '{"uid":501,"token":"token","email":""}');
    localStorage.setItem('hadOpenOrder', 'true');
    const found = Object.assign(window, { shift: 0 });
    new PerformanceObserver(list => {
      for (const entry of list.getEntries()) found.shift += (entry as unknown as { value: number }).value;
    }).observe({ type: 'layout-shift', buffered: true });
  });
  await page.setViewportSize({ width: 390, height: 844 });
  await page.goto('/');
  await expect(page.locator('open-order')).toBeVisible();
  await expect(page.locator('.dots').first()).toBeVisible();
  await page.waitForLoadState('networkidle');
  expect(await page.evaluate(() => (window as unknown as { shift: number }).shift)).toBeLessThan(0.1);
});
