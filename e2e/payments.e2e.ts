import type { Page } from '@playwright/test';
import type { Demo } from '../demo/server.ts';
import { fakeShell, fakeBrowser } from './phone.ts';
import { expect, fillCard, clickLink, logIn, nextButton, test, openPaymentStep } from './shop.ts';

/** Opens the account screen, at the payment section, of a sample shopper who has an address and no cards. */
async function openAccount(page: Page, demo: Demo): Promise<void> {
  await logIn(page, demo);
  await page.goto('/');
  await clickLink(page, '/account');
  await page.getByRole('button', { name: 'PAYMENT' }).click();
}

const cardsOf = ({ state }: Demo) =>
  state.shoppers.find(({ id }) => id === 501)!.creditCards!.map(({ lastFourDigits }) => lastFourDigits);

test('the shop doesn’t store the number of a credit card that the shopper adds', async ({ page, demo }) => {
  const logged: string[] = [];
  page.on('console', message => logged.push(message.text()));
  await openAccount(page, demo);
  const add = page.getByRole('button', { name: 'Add card' });
  const provider = page.frameLocator('#payment_iframe');

  await add.click();
  await page.getByRole('checkbox').check();
  const opened = page.waitForRequest(/initcardinfo/);
  await page.getByRole('button', { name: 'Continue' }).click();
  const query = new URL((await opened).url()).searchParams;
  expect([query.get('addUserAddress'), query.get('address'), query.get('countryCode')]).toEqual([
    'true',
    'Bograshov St 14',
    'IL',
  ]);
  await fillCard(provider, '0002');
  await expect(page.getByRole('alertdialog')).toContainText('Refusal by credit company.');
  await page.getByRole('button', { name: 'OK' }).click();
  await expect(add).toHaveAttribute('aria-busy', 'false');
  expect(cardsOf(demo)).toEqual([]);

  await add.click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await fillCard(provider, '7788');
  await expect(page.getByRole('main')).toContainText('**** **** **** 7788');
  await expect(page.getByRole('dialog')).toBeHidden();

  const kept = await page.evaluate(() => JSON.stringify([{ ...localStorage }, { ...sessionStorage }]));
  expect(kept + logged.join()).not.toMatch(/7788|987\b/);

  await page.getByRole('button', { name: 'Delete 7788' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'Delete' }).click();
  await expect(page.getByRole('main')).not.toContainText('7788');
  // The provider's pages have left no entries in the history, so one step back leaves the account.
  await page.evaluate(() => history.back());
  await expect(page).toHaveURL('/');
});

test('if the network fails after a shopper has added a credit card in their account, “Retry” shows the card', async ({
  page,
  demo,
}) => {
  await openAccount(page, demo);
  await page.getByRole('button', { name: 'Add card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await expect(provider.getByLabel('Card number')).toBeVisible();
  demo.fail('/users/501', 0);
  await fillCard(provider, '7788');
  await page.getByRole('alertdialog').getByRole('button', { name: 'Cancel' }).click();
  demo.fail('/users/501', 200);
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  await retry.click();
  await expect(page.getByRole('main')).toContainText('**** **** **** 7788');
  await expect(retry).toBeHidden();
});

test('one tap on “Back” leaves the payment step after the bank’s page was closed', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('button', { name: 'Add a credit card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const number = page.frameLocator('#payment_iframe').getByLabel('Card number');
  await number.evaluate(() => (location.hash = 'bank'));
  for (const answer of ['1', '2']) {
    await number.fill(answer);
    await number.evaluate(() => location.reload());
    await expect(number).toHaveValue('');
  }
  await page.getByRole('dialog').getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('dialog')).toHaveCount(0);
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page).toHaveURL(/times$/);
});

test('the dialog for adding a credit card can be closed even if the bank doesn’t respond', async ({ page, demo }) => {
  demo.state.shoppers.find(({ id }) => id === 501)!.addresses = [];
  await openAccount(page, demo);
  const add = page.getByRole('button', { name: 'Add card' });
  const provider = page.frameLocator('#payment_iframe');
  await add.click();
  await fillCard(provider, '0003');
  await expect(provider.getByText('We are waiting for your bank')).toBeVisible();
  // Any page can send a message to this window. The dialog mustn't close because of a message from another site.
  await page.evaluate(() => {
    const foreign = document.body.appendChild(document.createElement('iframe'));
    foreign.sandbox.add('allow-scripts');
    foreign.srcdoc =
      '<script>parent.postMessage({ name: "add_card_iframe.finished", err: { error: "x" } }, "*")</script>';
    return new Promise(resolve => addEventListener('message', resolve, { once: true }));
  });
  await page.getByRole('button', { name: 'Close' }).click();
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(add).toHaveAttribute('aria-busy', 'false');

  await add.click();
  await expect(provider.getByLabel('Card number')).toBeVisible();
  await page.evaluate(() => history.back());
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(page).toHaveURL('/account');

  await add.click();
  await fillCard(provider, '0004');
  await expect(page.getByRole('dialog')).toBeHidden();
  expect(cardsOf(demo)).toEqual([]);
});

test.describe('if credit cards are entered in a pop-up window', () => {
  test.use({ retailer: { creditCardWindowType: 2 }, settings: { useDeliveryAddressAsBilling: false } });

  test('a shopper can open a closed window again, and add a card there even after taps on the shop', async ({
    page,
    demo,
  }) => {
    await openAccount(page, demo);
    const add = page.getByRole('button', { name: 'Add card' });
    const open = async () => {
      const opened = page.waitForEvent('popup');
      await add.click();
      const popup = await opened;
      // Chromium sometimes doesn't close a window whose page is still loading.
      await popup.getByLabel('Card number').waitFor();
      return popup;
    };
    await (await open()).close();
    await expect(add).toHaveAttribute('aria-busy', 'false');
    const provider = await open();
    // The first tap hides the window behind the shop. The second tap is outside the dialog that then appears.
    await page.getByRole('main').tap();
    const proceed = page.getByRole('alertdialog').getByRole('button', { name: 'Continue' });
    await proceed.waitFor();
    await page.touchscreen.tap(9, 9);
    await proceed.click();
    await fillCard(provider, '5566');
    await expect(page.getByRole('main')).toContainText('**** **** **** 5566');
  });
});

test.describe('in a shop that doesn’t store credit cards', () => {
  test.use({
    retailer: { creditCardWindowType: 2, creditCardSupportsExternalPaymentFlow: true },
    settings: { creditCardMode: 'ONE_TIME' },
  });

  test('the pop-up window for the payment closes when the shopper reloads the shop', async ({ page, demo }) => {
    // This card was stored earlier. The shopper still has to enter a card on the provider's page.
    demo.state.shoppers.find(({ id }) => id === 501)!.creditCards = [
      { id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 },
    ];
    await openPaymentStep(page, demo);
    await nextButton(page).click();
    const opened = page.waitForEvent('popup');
    await page.getByRole('button', { name: 'Pay with credit card' }).click();
    const provider = await opened;
    await provider.getByLabel('Card number').waitFor();
    await page.reload();
    await expect.poll(() => provider.isClosed()).toBe(true);
  });

  test('the phone app opens the payment page in a browser, and closes it after the order', async ({ page, demo }) => {
    await fakeShell(page);
    await fakeBrowser(page);
    await openPaymentStep(page, demo);
    const before = demo.state.orders.length;
    await nextButton(page).click();
    await page.getByRole('button', { name: 'Pay with credit card' }).click();
    await fillCard(page.frameLocator('#phone-browser'), '5566');
    await expect(page.getByText('thank you for shopping at')).toBeVisible();
    await expect(page.locator('#phone-browser')).toHaveCount(0);
    expect(demo.state.orders).toHaveLength(before + 1);
  });
});
