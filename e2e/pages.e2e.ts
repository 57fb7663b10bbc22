import { contactPage } from '../demo/data/contact-page.ts';
import { expect, follow, hold, logIn, test } from './shop.ts';

test('a shop is found in the list, with its ways of reaching it', async ({ page, demo }) => {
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

test('a screen that was left before the shops came doesn’t name the next one', async ({ page }) => {
  await page.route(/\/retailers\/1\?/, async route => {
    await page.waitForURL(/\/about$/);
    await route.continue();
  });
  await page.goto('/about');
  await follow(page, '/retailer/information');
  await expect(page.getByRole('heading', { level: 1 })).toHaveText(/store/i);
  const shops = page.waitForResponse(/\/retailers\/1\?/);
  await page.goBack();
  await shops;
  await page.waitForTimeout(300);
  await expect(page.getByRole('heading', { level: 1 })).toHaveText('About us');
});

test.describe('a text of the retailer’s', () => {
  const aboutUsText =
    '<p>Since <b>1998</b> <img src=data:, onerror="window.ran = 1"></p><script>window.ran = 1</script>';
  test.use({ settings: { aboutUsText } });

  test('keeps its form, and runs nothing', async ({ page }) => {
    await page.goto('/about');
    await expect(page.locator('.markup b')).toHaveText('1998');
    expect(await page.evaluate(() => 'ran' in window)).toBe(false);
  });
});

test('a page that the retailer has taken away leads home', async ({ page }) => {
  await page.goto('/about');
  await follow(page, '/web-pages/99');
  await expect(page).toHaveURL(/\/$/);
});

test('a shipment shows without the shop’s bars, which come back after it', async ({ page, demo }) => {
  const order = demo.state.orders.find(({ boxes }) => boxes.length === 3)!;
  await page.goto(`/shipment-tracking?orderId=${order.id}`);
  await expect(page.getByText('Package number 3')).toBeVisible();
  await expect(page.locator('#header')).toBeHidden();
  await follow(page, '/about');
  await expect(page.getByRole('heading', { name: 'About us' })).toBeVisible();
  await expect(page.locator('#header')).toBeVisible();
  await expect(page.locator('#footer')).toBeVisible();

  await page.goto('/shipment-tracking?orderId=7');
  await expect(page).toHaveURL(/\/$/);
});

test('a message reaches the retailer once a person has filled the form', async ({ page, demo }) => {
  await page.goto('/about');
  await follow(page, '/retailer/contact-us');
  const send = page.getByRole('button', { name: 'Send' });
  await page.getByLabel('Full name').fill('Dana Levi');
  await page.getByLabel('How can we help you?').fill('An egg was broken');
  await expect(page.getByLabel('not a robot')).toBeVisible();
  await send.click();
  await expect(page.getByText('Please enter email')).toBeVisible();
  await page.getByLabel('Email').fill('dana@greenbasket.example');
  await send.click();
  await expect(page.locator('qv-captcha')).toHaveClass(/captcha-error/);
  await page.getByLabel('not a robot').check();

  demo.fail('/contactUs', 500);
  await send.click();
  await page.getByRole('alertdialog').getByRole('button').click();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('An egg was broken');
  demo.fail('/contactUs', 200);
  // The captcha's proof is spent.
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

test('what the shop knows of a shopper doesn’t come into the field where they are about to type', async ({
  page,
  demo,
}) => {
  await logIn(page, demo);
  const answer = await hold(page, /\/users\/501\?/);
  await page.goto('/retailer/contact-us');
  await page.getByLabel('Email').click();
  await answer();
  await expect(page.getByLabel('Full name')).toHaveValue('Dana Levi');
  await expect(page.getByLabel('Email')).toHaveValue('');
});

test('who has left the form before the message is sent stays where they are', async ({ page }) => {
  await page.goto('/about');
  await follow(page, '/retailer/contact-us');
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
  // The step back would have come by now.
  await page.waitForTimeout(300);
  await expect(page).toHaveURL(/\/about$/);
});

test('who looks something up for a message finds what they have written', async ({ page }) => {
  await page.goto('/retailer/contact-us');
  await page.getByLabel('How can we help you?').fill('My order');
  await follow(page, '/about');
  await expect(page.getByRole('heading', { name: 'About us' })).toBeVisible();
  await page.goBack();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('My order');
  // As after a phone has thrown out the app.
  await page.reload();
  await expect(page.getByLabel('How can we help you?')).toHaveValue('My order');
});

test.describe('who has yet to choose an area', () => {
  test.use({ area: null });

  test('writes to the shop, is asked for one, and finds the message in whichever branch it belongs to', async ({
    page,
  }) => {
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

test.describe('the way to the phone app', () => {
  test.use({ settings: { androidBundleId: 'example.greenbasket' } });

  test('shows on the home screen until it is closed for good', async ({ page, inApp }) => {
    test.skip(inApp, 'It has been found');
    const banner = page.locator('install-app a');
    await page.goto('/');
    await expect(banner).toHaveAttribute('href', /id=example.greenbasket$/);
    await page.locator('install-app').getByRole('button', { name: 'Close' }).click();
    await expect(banner).toBeHidden();
    expect(await page.evaluate(() => localStorage['installAppShown'])).toBe('true');
  });
});

test.describe('a contact page of the retailer’s own', () => {
  test.use({
    settings: { isUseContactPage: true },
    retailer: { contactUsPageDesign: contactPage('03', 'a@b.example') },
  });

  test('can also be filled in where it has no texts in the shopper’s language', async ({ page }) => {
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
