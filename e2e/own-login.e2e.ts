import { expect, tapCheckout, test, openCartAsGuest, type } from './shop.ts';

test.use({ retailer: { externalLoginSettings: { isActive: true, registrationIframeURL: '/own-login' } } });

test.beforeEach(async ({ page, demo }) => {
  demo.state.sessions.set('a+b&c', 501);
  const html = `<script>
    parent.postMessage('ready', '*');
    onmessage = ({ data }) => (document.body.textContent = JSON.stringify(data));
    onclick = () => parent.postMessage({ isSuccess: true, data: { foreignId: 501, token: 'a+b&c' } }, '*');
  </script><body>`;
  await page.route('**/own-login', route => route.fulfill({ contentType: 'text/html', body: html }));
  await openCartAsGuest(page);
});

test('after a login on the retailer’s own page, the shopper is back in the cart', async ({ page, demo }) => {
  const frame = page.frameLocator('#external_login');
  await tapCheckout(page, frame.locator('body'));
  await frame.getByText('{"retailerId":1}').click();
  // Reading the storage fails while the page reloads.
  await expect.poll(() => page.evaluate(() => localStorage['userLoginData']).catch(() => '')).toContain('"uid":501');
  await expect(page).toHaveURL(`${demo.url}/cart`);
  // In the phone app, “back” never leads out of the shop.
  for (let steps = 0; steps < 9 && page.url().startsWith(demo.url); steps++) {
    await page.goBack({ waitUntil: 'commit' });
    expect(page.url()).not.toContain('token');
  }
});

test('a guest’s personal coupon is added to the cart after they log in at the checkout', async ({ page, demo }) => {
  const coupon = demo.state.coupons.find(({ coupon }) => coupon)!.coupon!;
  coupon.localBarcode = 'GIFT-12345678';
  await type(page.getByPlaceholder(/coupon/i), 'GIFT-12345678');
  await page.keyboard.press('Enter');
  const login = page.frameLocator('#external_login').getByText('{"retailerId":1}');
  await expect(login).toBeVisible();
  await page.keyboard.press('Escape');
  await tapCheckout(page, login);
  await login.click();
  const held = () => [...demo.state.carts.values()].flatMap(({ lines }) => [...lines.values()]);
  await expect.poll(() => held().some(({ retailerProductId }) => retailerProductId === coupon.id)).toBe(true);
});
