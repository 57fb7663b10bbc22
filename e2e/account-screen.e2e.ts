import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { fakeShell } from './phone.ts';
import { expect, holdRequests, logIn, savePlaceOnMap, test, type } from './shop.ts';

const clickButton = (page: Page, name: string) => page.getByRole('button', { name, exact: true }).click();
const shopper = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!;

test.use({ timezoneId: 'America/New_York' });

test.beforeEach(async ({ page, demo }) => {
  await logIn(page, demo);
  await page.goto('/user-edit');
});

test('a shopper can change their personal details, even if saving them fails at first', async ({ page, demo }) => {
  await clickButton(page, 'Personal details');
  const save = page.getByRole('button', { name: 'Save' });
  await expect(save).toHaveCount(0);
  await expect(page.getByLabel('Birth Date')).toHaveValue('1988-04-12');
  await page.getByLabel('First Name').fill('Danit');
  await type(page.getByLabel('Home phone'), '03-555');
  await save.click();
  await expect(page.getByText('Please enter a correct phone number')).toBeVisible();
  await expect(page.getByLabel('Home phone')).toBeFocused();
  await type(page.getByLabel('Home phone'), '(03) 555-0142');
  await page.getByLabel('Password', { exact: true }).fill('fig1');
  await save.click();
  await expect(page.getByText('The password must have at least 6 characters')).toBeVisible();
  await page.getByLabel('Password', { exact: true }).fill('apples123');
  await save.click();
  await expect(page.getByRole('alertdialog')).toContainText('The passwords must match');
  await clickButton(page, 'OK');
  await expect(page.getByLabel('Confirm password')).toBeFocused();
  await page.getByLabel('Confirm password').fill('apples123');

  demo.fail('/users/501', 500);
  await save.click();
  await clickButton(page, 'OK');
  await expect(page.getByLabel('First Name')).toHaveValue('Danit');
  demo.fail('/users/501', 200);
  // Another tab has saved a new street and last name meanwhile.
  shopper(demo).addresses![0].street = 'Dizengoff St';
  shopper(demo).lastName = 'Cohen';
  await save.click();
  await expect(page.getByRole('alertdialog')).toContainText('have been changed');
  await clickButton(page, 'OK');
  await expect(save).toHaveCount(0);
  await expect(page.getByLabel('Last Name')).toHaveValue('Cohen');
  expect(shopper(demo)).toMatchObject({
    firstName: 'Danit',
    lastName: 'Cohen',
    password: 'apples123',
    dateOfBirth: '1988-04-12T00:00:00.000Z',
    phones: [{ typeVal: 1, phoneNumber: '035550142' }, { typeVal: 3 }],
    addresses: [{ street: 'Dizengoff St' }],
  });

  // One section is open at a time.
  await clickButton(page, 'Address');
  await expect(page.getByLabel('First Name')).toBeHidden();
});

test('“Save” checks the typed phone number even if the mouse button is held down for a moment', async ({ page }) => {
  await clickButton(page, 'Personal details');
  await type(page.getByLabel('First Name'), 'Danit');
  await page.keyboard.press('Enter');
  await expect(page.getByLabel('Last Name')).toBeFocused();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);

  await type(page.getByLabel('Home phone'), '03-555');
  const save = (await page.getByRole('button', { name: 'Save' }).boundingBox())!;
  // Clicks near the button's top edge, because an error message that appeared too early would push the button down.
  await page.mouse.move(save.x + 60, save.y + 4);
  await page.mouse.down();
  await page.waitForTimeout(200);
  await page.mouse.up();
  await expect(page.getByText('Please enter a correct phone number')).toBeVisible();
  await expect(page.getByLabel('Home phone')).toBeFocused();
});

test('while a new phone number is being saved, the form can’t be edited', async ({ page, demo }) => {
  await clickButton(page, 'Personal details');
  await type(page.getByLabel('Home phone'), '035550142');
  const answer = await holdRequests(page, /users\/501\?/);
  const save = page.getByRole('button', { name: 'Save' });
  await save.click();
  await expect(save).toHaveAttribute('aria-busy', 'true');
  await expect(page.locator('personal-details fieldset')).toHaveAttribute('inert');
  await answer();
  await clickButton(page, 'OK');
  await expect(save).toHaveCount(0);
  expect(shopper(demo).phones).toContainEqual(expect.objectContaining({ phoneNumber: '035550142' }));
});

test('a new name can be saved while the list of cities for the address is still loading', async ({ page, demo }) => {
  const answer = await holdRequests(page, /addresses\/cities/);
  await page.reload();
  await clickButton(page, 'Personal details');
  await page.getByLabel('First Name').fill('Danit');
  // The name is saved, but the app can't read the account again afterwards.
  await page.route(/users\/501\?/, route =>
    route.request().method() === 'GET' ? route.fulfill({ status: 500, json: {} }) : route.fallback(),
  );
  await clickButton(page, 'Save');
  await expect(page.getByRole('alertdialog')).toContainText('have been changed');
  await clickButton(page, 'OK');
  await expect(page.getByLabel('First Name')).toBeVisible();
  await answer();
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(shopper(demo).firstName).toBe('Danit');
});

test('a house number is saved even if it is typed while the list of cities is loading', async ({ page, demo }) => {
  const answer = await holdRequests(page, /addresses\/cities/);
  await page.reload();
  await clickButton(page, 'Address');
  await page.getByLabel('House number').fill('15');
  await answer();
  await clickButton(page, 'Save');
  await expect.poll(() => String(shopper(demo).addresses![0].houseNumber)).toBe('15');
});

test('the house number “12/3” is refused, and not saved as house 123', async ({ page, demo }) => {
  const { houseNumber } = shopper(demo).addresses![0];
  await clickButton(page, 'Address');
  const field = page.getByLabel('House number');
  for (const text of ['12к3', '12/3']) {
    await type(field, text);
    await expect(field).toHaveValue(text);
  }
  await clickButton(page, 'Save');
  await expect(page.getByText('Please use digits only')).toBeVisible();
  expect(shopper(demo).addresses![0].houseNumber).toBe(houseNumber);
  // Arabic digits, and a blank that a phone adds.
  await type(field, '١٢ ');
  await clickButton(page, 'Save');
  await expect.poll(() => shopper(demo).addresses![0].houseNumber).toBe(12);
});

test('if the account can’t be loaded, “Retry” appears instead of an empty form', async ({ page, demo }) => {
  demo.fail('/users/501', 503);
  await page.reload();
  await expect(page.getByRole('button', { name: 'Retry' })).toBeVisible();
  await expect(page.getByText('Personal details')).toHaveCount(0);
  demo.fail('/users/501', 200);
  await clickButton(page, 'Retry');
  await clickButton(page, 'Personal details');
  await expect(page.getByLabel('First Name')).toHaveValue('Dana');
});

test.describe('in a shop that checks addresses with the maps service', () => {
  test.use({
    settings: { isAddressVerificationEnabled: true, isGoogleMapDropPinAllow: true },
    retailer: { deliveryAreaMethod: 4, hasAddressSettings: true },
  });

  test('a shopper can choose their address from suggestions, or with a pin on the map', async ({ page, demo }) => {
    await clickButton(page, 'Address');
    const line = page.getByRole('combobox', { name: 'Address' });
    await line.fill('Diz');
    await page
      .getByRole('option', { name: /Dizengoff/ })
      .first()
      .tap();
    await page.getByLabel('Floor').fill('3');
    await page.getByLabel('Floor').selectText();
    await page.getByLabel('Floor').pressSequentially('-1');
    await clickButton(page, 'Save');
    const notice = page.getByRole('alertdialog');
    // No house number is needed, because the maps service knows the place of the chosen suggestion.
    await expect(notice).toContainText('have been changed');
    await clickButton(page, 'OK');
    expect(shopper(demo).addresses![0]).toMatchObject({ text1: expect.stringContaining('Dizengoff'), floor: -1 });

    await line.fill('Nowhere');
    await page.getByRole('button', { name: /Choose your location on the map/ }).click();
    await savePlaceOnMap(page);
    await clickButton(page, 'Save');
    await expect(notice).toContainText('have been changed');
    expect(shopper(demo).addresses![0]).toMatchObject({ lat: expect.any(Number), lng: expect.any(Number) });
  });

  test('in the phone app, typed details stay in the form while the shopper uses the map', async ({ page }) => {
    await fakeShell(page);
    await page.goto('/user-edit');
    await clickButton(page, 'Personal details');
    await page.getByLabel('First Name').fill('Danit');
    await clickButton(page, 'Address');
    await page.getByLabel('Floor').fill('7');
    await page.getByRole('combobox', { name: 'Address' }).fill('Nowhere');
    await page.getByRole('button', { name: /Choose your location on the map/ }).click();
    await savePlaceOnMap(page);
    await expect(page.locator('.pinned')).toBeVisible();
    await expect(page.getByLabel('Floor')).toHaveValue('7');
    await clickButton(page, 'Personal details');
    await expect(page.getByLabel('First Name')).toHaveValue('Danit');
  });
});

test('a payment card that the shopper deletes disappears, even if the response gets lost', async ({ page, demo }) => {
  const cards = [4242, 1881].map((digits, id) => ({ id, lastFourDigits: String(digits) }));
  shopper(demo).creditCards = cards;
  await page.reload();
  await clickButton(page, 'Payment');
  await clickButton(page, 'Delete 4242');
  await clickButton(page, 'Cancel');
  await clickButton(page, 'Delete 4242');
  await clickButton(page, 'Delete');
  await expect(page.getByText('4242')).toHaveCount(0);
  await expect(page.getByRole('button', { name: 'Delete 1881' })).toBeFocused();
  expect(shopper(demo).creditCards).toEqual([cards[1]]);

  await page.route(/removecard/, async route => {
    await route.fetch();
    await route.abort();
  });
  await clickButton(page, 'Delete 1881');
  await clickButton(page, 'Delete');
  await clickButton(page, 'OK');
  await expect(page.getByText('1881')).toHaveCount(0);
});

test.describe('in a shop that doesn’t store payment cards', () => {
  test.use({ settings: { creditCardMode: 'ONE_TIME' } });

  test('the account screen has no section “Payment”', async ({ page }) => {
    await clickButton(page, 'Personal details');
    await expect(page.getByLabel('First Name')).toHaveValue('Dana');
    await expect(page.getByRole('button', { name: 'Payment', exact: true })).toBeHidden();
  });
});

test('a shopper can reply to customer service, attach a file, and write a new request', async ({ page, demo }) => {
  await clickButton(page, 'Customer service');
  await expect(page.getByText('One egg of the dozen was broken.')).toBeVisible();
  // The time in the retailer’s time zone, not in that of the device.
  await expect(page.getByText('03/11/2025 11:12').first()).toBeVisible();
  await clickButton(page, 'Add comment');
  await page
    .locator('input[type=file]')
    .setInputFiles({ name: 'egg.png', mimeType: 'image/png', buffer: Buffer.of(1) });
  // A picture isn't sent without a text.
  await expect(page.getByRole('button', { name: 'Send' })).toBeDisabled();
  await page.getByRole('dialog').getByRole('textbox').fill('Here is a picture');
  demo.fail('/tickets/customer', 500);
  await clickButton(page, 'Send');
  await clickButton(page, 'OK');
  demo.fail('/tickets/customer', 200);
  await clickButton(page, 'Add comment');
  await clickButton(page, 'Send');
  await expect(page.getByRole('article').first()).toContainText('Here is a picture');
  await expect(page.getByRole('link', { name: 'Link 1' })).toBeVisible();

  await clickButton(page, 'Contact us');
  await expect(page.getByRole('alertdialog')).toContainText('Please write your request first');
  await clickButton(page, 'Close');
  await page.getByLabel('Write a new request').fill('Where is my milk?');
  await clickButton(page, 'Contact us');
  await clickButton(page, 'OK');
  await expect(page.getByRole('button', { name: /10: Where is my milk/ })).toBeVisible();
  await expect(page.getByLabel('Write a new request')).toHaveValue('');
});

test('a new reply from customer service appears when the shopper returns to the browser tab', async ({
  page,
  demo,
}) => {
  await page.clock.install();
  await clickButton(page, 'Customer service');
  await expect(page.getByText('One egg of the dozen was broken.')).toBeVisible();
  const [{ comments }] = demo.state.tickets.get(501)!;
  comments.push({ comment: 'We’ll bring you another.', commentById: 1, dbDate: '2025-11-03T10:00:00' });
  await page.clock.fastForward('00:30:00');
  await page.evaluate(() => document.dispatchEvent(new Event('visibilitychange')));
  await expect(page.getByText('We’ll bring you another.')).toBeVisible();
});

test('if the response to a message gets lost, the app checks whether customer service has received it', async ({
  page,
}) => {
  await page.route(/contactUs/, async route => {
    await route.fetch();
    await route.abort();
  });
  await clickButton(page, 'Customer service');
  await expect(page.getByText('One egg of the dozen was broken.')).toBeVisible();
  const message = page.getByLabel('Write a new request');
  await message.fill('Where is my milk?');
  await clickButton(page, 'Contact us');
  await expect(page.getByRole('alertdialog')).toContainText('Your message was sent successfully');
  await clickButton(page, 'OK');
  await expect(page.getByRole('button', { name: /Where is my milk/ })).toHaveCount(1);

  await page.route(/tickets\/customer/, route => route.abort());
  await message.fill('And my eggs?');
  await clickButton(page, 'Contact us');
  await expect(page.getByRole('alertdialog')).toContainText('know whether your message has arrived');
  await clickButton(page, 'OK');
  await expect(message).toHaveValue('And my eggs?');
});

test('deleting the account requires a captcha, a code sent by email, and the typed word CONFIRM', async ({
  page,
  demo,
}) => {
  await clickButton(page, 'Delete account');
  const next = page.getByRole('button', { name: 'Next' });
  await expect(next).toBeDisabled();
  await page.getByLabel('I’m not a robot').check();
  await next.click();
  const boxes = page.locator('code-boxes input');
  await expect(boxes).toHaveCount(5);
  const code = demo.state.codes.get('dana@greenbasket.example')!;
  await boxes.first().focus();
  await page.keyboard.type(code === '00000' ? '11111' : '00000');
  await next.click();
  await expect(page.getByText('The code is invalid or expired')).toBeVisible();
  await boxes.first().focus();
  await page.keyboard.type(code);
  await next.click();
  await expect(page.getByRole('heading', { name: 'Delete your account' })).toBeFocused();
  await page.getByLabel('Type CONFIRM').fill('confirm');
  await expect(next).toBeDisabled();
  await page.getByLabel('Type CONFIRM').fill('CONFIRM');
  await next.click();
  await expect(page.getByRole('dialog')).toContainText('deleted in 30 days');
  expect(shopper(demo).isBeingDeleted).toBe(true);
});
