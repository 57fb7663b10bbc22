import { contactPage } from '../demo/data/contact-page.ts';
import { expect, clickLink, holdRequests, liveAlert, logIn, test } from './shop.ts';

test('the list of branches leaves out branches that the retailer has disabled', async ({ page, demo }) => {
  demo.state.retailer.branches[1].isDisabled = true;
  await page.goto('/retailer/information');
  await expect(page).toHaveTitle(/Branches/);
  await expect(page.locator('.rows a')).toHaveCount(1);
  await page.getByRole('link', { name: 'Green Basket Tel Aviv' }).click();
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Green Basket Tel Aviv');
  await expect(page.locator('.rows a').nth(1)).toHaveAttribute('href', 'geo:0,0?q=32.0809%2C34.7739');
  await page.goBack();
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('Our stores');
});

test('leaving the list of branches while it loads doesn’t change the next screen’s heading', async ({ page }) => {
  await page.route(/\/retailers\/1\?/, async route => {
    await page.waitForURL(/\/about$/);
    await route.continue();
  });
  await page.goto('/about');
  await clickLink(page, '/retailer/information');
  await expect(page.getByRole('heading', { level: 1 })).toHaveText(/store/i);
  const shops = page.waitForResponse(/\/retailers\/1\?/);
  await page.goBack();
  await shops;
  await page.waitForTimeout(300);
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('About us');
});

test.describe('a text that the retailer has written', () => {
  const aboutUsText =
    '<p>Since <b>1998</b> <img src=data:, onerror="window.ran = 1"></p><script>window.ran = 1</script>\n\n' +
    '<p>Delivery</p>\n\n<table width="900"><tr><td>Zone</td><td align="right">Price</td></tr></table>' +
    '<img src="/pictures/cart.svg" alt="Map"><iframe src="" title="Video"></iframe>';
  test.use({ settings: { aboutUsText } });

  test('keeps its formatting, but its scripts don’t run', async ({ page }) => {
    await page.goto('/about');
    await expect(page.locator('.markup b')).toHaveText('1998');
    expect(await page.evaluate(() => 'ran' in window)).toBe(false);
  });

  test('can be scrolled sideways, and shows no blank lines for the line breaks in its source', async ({ page }) => {
    await page.goto('/about');
    await page.getByText('Zone').hover();
    const [first, second] = await page.locator('.markup p').all();
    const [above, below] = [(await first.boundingBox())!, (await second.boundingBox())!];
    expect(below.y - above.y - above.height).toBeLessThan(20);
    await page.mouse.wheel(900, 0);
    await expect(page.getByText('Price')).toBeInViewport();
  });

  test.describe('in the phone app', () => {
    test.use({ inApp: true });

    test('shows pictures from the web shop’s server', async ({ page }) => {
      const picture = { contentType: 'image/svg+xml', body: '<svg xmlns="http://www.w3.org/2000/svg" width="99" />' };
      await page.route('https://greenbasket.example/pictures/cart.svg', route => route.fulfill(picture));
      await page.goto('/about');
      await expect(page.getByAltText('Map')).toHaveJSProperty('naturalWidth', 99);
      // The web shop itself mustn't open in an empty frame.
      await expect(page.getByTitle('Video')).toHaveAttribute('src', '');
    });
  });
});

test('a link to a page that the retailer has deleted opens the home screen', async ({ page }) => {
  await page.goto('/about');
  await clickLink(page, '/web-pages/99');
  await expect(page).toHaveURL(/\/$/);
});

test('a link for tracking an order shows its packages, without the shop’s header', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ boxes }) => boxes.length === 3)!;
  await page.goto(`/shipment-tracking?orderId=${order.id}`);
  await expect(page.getByText('Package number 3')).toBeVisible();
  await expect(page.locator('#header')).toBeHidden();
  // In the phone app, the link in a message about the next order opens while this order is still visible.
  const next = demo.state.orders.find(({ boxes }) => boxes.length === 1)!;
  await clickLink(page, `/shipment-tracking?orderId=${next.id}`);
  await expect(page.getByText(`Order number ${next.id}`)).toBeVisible();
  await clickLink(page, '/about');
  await expect(page.getByRole('heading', { name: 'About us' })).toBeVisible();
  await expect(page.locator('#header')).toBeVisible();
  await expect(page.locator('#footer')).toBeVisible();

  await page.goto('/shipment-tracking?orderId=7');
  await expect(page).toHaveURL(/\/$/);
});

test('if the captcha can’t be loaded, the shopper can try again', async ({ page }) => {
  await page.route(/captcha\.js/, route => route.abort(), { times: 1 });
  await page.goto('/retailer/contact-us');
  await page.locator('qv-captcha').getByRole('button', { name: 'Retry' }).click();
  await page.getByLabel('not a robot').check();
  await expect(page.locator('qv-captcha').getByRole('alert')).toHaveCount(0);
});

test('the contact form keeps the typed message if it can’t be sent', async ({ page, demo }) => {
  await page.goto('/about');
  await clickLink(page, '/retailer/contact-us');
  const send = page.getByRole('button', { name: 'Send' });
  await page.getByLabel('Full name').fill('Dana Levi');
  await page.getByLabel('How can we help you?').fill('An egg was broken');
  await expect(page.getByLabel('not a robot')).toBeVisible();
  await send.click();
  await expect(page.getByText('Please enter email')).toBeVisible();
  await page.getByLabel('Email').fill('dana@greenbasket.example');
  await send.click();
  await expect(page.locator('qv-captcha')).toHaveClass(/captcha-error/);
  await expect(liveAlert(page)).toHaveText('Please verify that you are not a robot');
  await page.getByLabel('not a robot').check();

  demo.fail('/contactUs', 500);
  await send.click();
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('An egg was broken');
  demo.fail('/contactUs', 200);
  // Each captcha is valid for one request only.
  await page.getByLabel('not a robot').check();
  const request = page.waitForRequest(/contactUs/);
  await send.click();
  expect((await request).postDataJSON()).toEqual({
    fullName: 'Dana Levi',
    email: 'dana@greenbasket.example',
    phone: '',
    message: 'An egg was broken',
    branchId: 1,
    recaptchaHash: 'a person',
  });
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL(/\/about$/);
});

test('the contact form doesn’t fill in a field that the shopper has already tapped', async ({ page, demo }) => {
  await logIn(page, demo);
  const answer = await holdRequests(page, /\/users\/501\?/);
  await page.goto('/retailer/contact-us');
  await page.getByLabel('Email').click();
  await answer();
  await expect(page.getByLabel('Full name')).toHaveValue('Dana Levi');
  await expect(page.getByLabel('Email')).toHaveValue('');
});

test('a shopper who goes “back” while the contact form is being sent isn’t taken back twice', async ({ page }) => {
  await page.goto('/about');
  await clickLink(page, '/retailer/contact-us');
  await page.getByLabel('Full name').fill('Dana Levi');
  await page.getByLabel('Email').fill('dana@greenbasket.example');
  await page.getByLabel('How can we help you?').fill('An egg was broken');
  await page.getByLabel('not a robot').check();
  await page.route(/contactUs/, async route => {
    await page.waitForURL(/\/about$/);
    await route.continue();
  });
  await page.getByRole('button', { name: 'Send' }).click();
  await page.goBack();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await expect(page.getByRole('alertdialog')).toBeHidden();
  // Leaves time for a second step back, which mustn't happen.
  await page.waitForTimeout(300);
  await expect(page).toHaveURL(/\/about$/);
});

test('the contact form keeps an unsent message when the shopper leaves and comes back', async ({ page }) => {
  await page.goto('/retailer/contact-us');
  await page.getByLabel('How can we help you?').fill('My order');
  await clickLink(page, '/about');
  await expect(page.getByRole('heading', { name: 'About us' })).toBeVisible();
  await page.goBack();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('My order');
  // Phones discard hidden apps, and reload them when the shopper returns.
  await page.reload();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('My order');
});

test.describe('if the shopper has chosen no delivery area yet', () => {
  test.use({ area: null });

  test('the contact form asks for the area, and sends the message to the area’s branch', async ({ page }) => {
    await page.goto('/retailer/contact-us');
    await page.getByLabel('Full name').fill('Noa Levi');
    await page.getByLabel('Email').fill('noa@greenbasket.example');
    await page.getByLabel('How can we help you?').fill('Do you deliver to Eilat?');
    await page.getByLabel('not a robot').check();
    await page.getByRole('button', { name: 'Send' }).click();
    await page.locator('#area').fill('Haifa');
    await page.getByRole('button', { name: 'Check' }).click();
    const reloaded = page.waitForEvent('load');
    await page.getByRole('button', { name: 'Continue Shopping' }).click();
    await reloaded;
    await expect(page.getByLabel('How can we help you?')).toHaveValue('Do you deliver to Eilat?');
    await page.getByLabel('not a robot').check();
    const request = page.waitForRequest(/contactUs/);
    await page.getByRole('button', { name: 'Send' }).click();
    expect((await request).postDataJSON()).toMatchObject({ message: 'Do you deliver to Eilat?', branchId: 2 });
  });
});

test.describe('the banner that advertises the phone app', () => {
  test.use({ settings: { androidBundleId: 'example.greenbasket' } });

  test('disappears when the shopper closes it', async ({ page, inApp }) => {
    test.skip(inApp, 'The shopper already uses the phone app');
    const banner = page.locator('install-app a');
    await page.goto('/');
    await expect(banner).toHaveAttribute('href', /id=example.greenbasket$/);
    await page.locator('install-app').getByRole('button', { name: 'Close' }).click();
    await expect(banner).toBeHidden();
    expect(await page.evaluate(() => localStorage['installAppShown'])).toBe('true');
  });
});

test.describe('a contact page that the retailer has designed', () => {
  test.use({
    settings: { isUseContactPage: true },
    retailer: { contactUsPageDesign: contactPage('03', 'a@b.example') },
  });

  test('can be filled in even if it has no texts in the shopper’s language', async ({ page }) => {
    await page.addInitScript(() => (localStorage['zentaroLanguageId'] = '5'));
    await page.goto('/retailer/contact-us');
    await page.getByLabel('Nom').fill('Dana Levi');
    await page.getByLabel('E-mail').fill('dana@greenbasket.example');
    await page.getByLabel('Your message').fill('An egg was broken');
    await page.getByRole('checkbox').check();
    await page.getByRole('button', { name: 'Envoyer' }).click();
    await expect(page.getByRole('status')).toContainText('We answer within a day.');
  });
});
