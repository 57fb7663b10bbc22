import type { CreditCard } from '../src/app/account/types.ts';
import type { Demo } from '../demo/server.ts';
import {
  expect,
  fillCard,
  nextButton,
  paste,
  placeOrder,
  placeOrderButton,
  shopWithRice,
  test,
  openPaymentStep,
  type,
} from './shop.ts';

const card = (end: string) => ({ name: `**** **** **** ${end}` });
const dana = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!;

const visa: CreditCard = { id: 31, lastFourDigits: '4242', isActive: true, isDefault: false, cardType: 0 };
const master: CreditCard = { id: 32, lastFourDigits: '1881', isActive: true, isDefault: true, cardType: 0 };

test('the payment step keeps the chosen card and its CVV when the shopper comes back', async ({ page, demo }) => {
  dana(demo).creditCards = [visa, master];
  await openPaymentStep(page, demo);
  await expect(page.getByRole('radio', card('1881'))).toBeChecked();
  await nextButton(page).click();
  const cvv = page.getByLabel('CVV', { exact: true });
  await expect(cvv).toBeFocused();
  await expect(page).toHaveURL(/payment$/);

  await type(cvv, '123');
  await page.getByRole('radio', card('4242')).check();
  await expect(cvv).toHaveValue('');
  await paste(cvv, ' 4567 ');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await nextButton(page).click();
  await expect(page.getByRole('radio', card('4242'))).toBeChecked();
  await expect(cvv).toHaveValue('4567');
  await nextButton(page).click();
  await expect(page).toHaveURL(/summary$/);
});

test('in the checkout, a tap on a later step opens the first incomplete step instead', async ({ page, demo }) => {
  dana(demo).creditCards = [visa];
  await openPaymentStep(page, demo);
  const steps = page.locator('checkout-view-indicator button');
  await steps.nth(1).click();
  await expect(page).toHaveURL(/times$/);
  await steps.nth(3).click();
  // The payment step opens, because the card's CVV is missing.
  await expect(page).toHaveURL(/payment$/);
  await type(page.getByLabel('CVV', { exact: true }), '123');

  await steps.nth(0).click();
  await page.getByRole('combobox', { name: 'City' }).fill('Ramat Gan');
  await page.getByRole('option', { name: 'Ramat Gan' }).tap();
  await page.getByRole('combobox', { name: 'Street' }).fill('bialik');
  await page.getByRole('option', { name: 'Bialik St' }).tap();
  await steps.nth(3).click();
  await expect(page).toHaveURL(/times$/);
  await expect(page.getByText('this time slot is no longer available')).toBeVisible();
});

test('a shopper who adds a credit card is told if their login has expired', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  demo.state.sessions.clear();
  // Otherwise, `logIn` would restore the expired login after each reload. The card's page runs this script, too.
  await page.addInitScript(() => parent === window && localStorage.removeItem('userLoginData'));
  await page.getByRole('button', { name: 'Add a credit card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  await expect(page.getByRole('alertdialog')).toContainText('Your login has expired');
});

test('a shopper without a stored credit card can add one in the checkout', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await nextButton(page).click();
  await expect(page.getByRole('alert').getByText('Credit card is required')).toBeVisible();
  await expect(page.getByRole('button', { name: 'Add a credit card' })).toBeFocused();

  await page.getByRole('button', { name: 'Add a credit card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await fillCard(provider);
  await expect(page.getByRole('radio', card('7788'))).toBeChecked();
  // The shop doesn't know the CVV that was typed on the provider's page, so it asks for it.
  await expect(page.getByLabel('CVV', { exact: true })).toBeFocused();

  await page.getByRole('radio', { name: 'Call me' }).click();
  await expect(page.getByText("We'll call you")).toBeVisible();
  await nextButton(page).click();
  await expect(page).toHaveURL(/summary$/);
});

test('a credit card deleted on another device disappears after a payment with it fails', async ({ page, demo }) => {
  dana(demo).creditCards = [visa, master];
  await openPaymentStep(page, demo);
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await nextButton(page).click();
  await expect(placeOrderButton(page)).toBeVisible();
  dana(demo).creditCards = [visa];
  demo.fail('/_checkout', 400, { paymentError: true, error: 'Unknown card' });
  await placeOrderButton(page).click();
  const told = page.getByRole('alertdialog');
  await expect(told).toContainText('Unknown card');
  await told.getByRole('button', { name: 'OK' }).click();
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page.getByRole('radio', card('4242'))).toBeChecked();
  await expect(page.getByRole('radio', card('1881'))).toHaveCount(0);
});

test('if the network fails while a credit card is being added, “Retry” shows the new card', async ({ page, demo }) => {
  await openPaymentStep(page, demo);
  await page.getByRole('button', { name: 'Add a credit card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await expect(provider.getByLabel('Card number')).toBeVisible();
  demo.fail('/users/501', 0);
  await fillCard(provider);
  const lost = page.getByRole('alertdialog');
  await expect(lost).toContainText('No Internet connection');
  await lost.getByRole('button', { name: 'Retry' }).click();
  await expect(lost).toContainText('No Internet connection');
  await lost.getByRole('button', { name: 'Cancel' }).click();
  const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
  const lostAgain = page.waitForEvent('requestfailed', request => request.url().includes('/users/501'));
  await retry.click();
  await lostAgain;
  await expect(retry).toBeVisible();
  demo.fail('/users/501', 200);
  await retry.click();
  await expect(page.getByRole('radio', card('7788'))).toBeChecked();
  await expect(retry).toBeHidden();
});

test('“Next” shows an error if the typed promo code is unknown', async ({ page, demo }) => {
  dana(demo).creditCards = [visa];
  await openPaymentStep(page, demo);
  await type(page.getByLabel('CVV', { exact: true }), '123');
  const code = page.getByLabel('Promo code');
  await type(code, 'fiend');
  await nextButton(page).click();
  await expect(page.getByText("We don't know this promo code")).toBeInViewport();
  await expect(code).toBeFocused();
  await expect(page).toHaveURL(/payment$/);

  await type(code, 'friend');
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await nextButton(page).click();
  await expect(code).toHaveValue('friend');
  await nextButton(page).click();
  await expect(page).toHaveURL(/summary$/);
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await expect(page.locator('promo-code')).toContainText('A friend brings a friend');

  const remove = page.locator('promo-code').getByRole('button', { name: 'Remove' });
  await remove.click();
  // On a phone, the field would open the keyboard.
  await expect(page.locator('promo-code').getByRole('button', { name: 'Add' })).toBeFocused();
  await type(code, 'friend');
  await code.press('Enter');
  await expect(nextButton(page)).toBeFocused();
  await nextButton(page).click();
  const sent = page.waitForRequest(/_checkout\b/);
  await page.getByRole('button', { name: 'Place order' }).click();
  expect((await sent).postDataJSON()).toMatchObject({ invitePromotion: { promoCode: 'friend' } });
});

test('if a promo code can’t be checked, a second tap on “Next” continues without the code', async ({ page, demo }) => {
  dana(demo).creditCards = [visa];
  await openPaymentStep(page, demo);
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await type(page.getByLabel('Promo code'), 'fiend');
  demo.fail('/promotions/_query', 500);
  await nextButton(page).click();
  await expect(page.locator('promo-code').getByRole('alert')).toHaveText('Something went wrong');
  await nextButton(page).click();
  await expect(page).toHaveURL(/summary$/);
  await page.getByRole('button', { name: 'Back', exact: true }).click();
  await nextButton(page).click();
  await expect(page).toHaveURL(/summary$/);
});

// The order costs ₪168.90: ₪149.00 for rice, and ₪19.90 for the delivery.
test('a gift card can’t pay more than what is left to pay for the order', async ({ page, demo }) => {
  dana(demo).creditCards = [visa];
  await openPaymentStep(page, demo);
  const dialog = page.getByRole('dialog');
  const rest = dialog.getByRole('status').filter({ hasText: 'Balance to be paid' });
  await page.getByRole('button', { name: 'Add gift card' }).click();
  await expect(rest).toContainText('₪168.90');

  await dialog.getByRole('button', { name: 'BUYME' }).click();
  await type(dialog.getByRole('textbox'), '11110002');
  await dialog.getByRole('button', { name: 'Check', exact: true }).click();
  await expect(dialog.getByRole('alert')).toBeVisible();
  await type(dialog.getByRole('textbox'), '1111 2222');
  await dialog.getByRole('button', { name: 'Check', exact: true }).click();
  const amount = dialog.getByLabel('Amount to pay');
  await expect(amount).toHaveValue('150');
  // "Redeem" has the focus, and not "Reset", so that pressing Enter again redeems the card.
  await expect(dialog.getByRole('button', { name: 'Redeem' })).toBeFocused();
  await type(amount, '120');
  await dialog.getByRole('button', { name: 'Redeem' }).click();
  await expect(rest).toContainText('₪48.90');
  await expect(dialog.getByRole('button', { name: 'Continue to checkout' })).toBeFocused();

  await dialog.getByRole('button', { name: 'Nofshonit' }).click();
  await type(dialog.getByRole('textbox').first(), '33334444');
  await page.keyboard.press('Enter');
  await expect(dialog.getByLabel('CVV')).toBeFocused();
  await page.keyboard.type('123', { delay: 120 });
  await dialog.getByRole('button', { name: 'Check', exact: true }).click();
  await expect(amount).toHaveValue('48.9');
  await type(amount, '48,91');
  await expect(dialog.getByRole('button', { name: 'Redeem' })).toBeDisabled();
  await paste(amount, '₪20.00');
  await amount.press('Enter');
  await dialog.getByRole('button', { name: 'Continue to checkout' }).click();

  const cards = page.locator('gift-cards');
  await expect(cards).toContainText('₪120.00');
  await expect(cards).toContainText('₪20.00');
  await cards.getByRole('button', { name: 'Remove card' }).first().click();
  await expect(cards).not.toContainText('₪20.00');
  const left = page.locator('step-frame footer').getByRole('status');
  await expect(left).toHaveText('Balance to be paid ₪48.90');

  expect(await placeOrder(page, demo)).toMatchObject({
    mainPayment: { paymentMethodId: 2, initialAmount: 48.9 },
    secondaryPayments: [{ paymentMethodId: 34, initialAmount: 120 }],
  });
});

test.describe('in a shop with several payment methods', () => {
  test.use({
    retailer: {
      checkoutPaymentMethods: [
        { name: 'CreditCard', paymentMethodId: 2, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'EBT', paymentMethodId: 9, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'TavPlus', paymentMethodId: 10, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'TavPlusLight', paymentMethodId: 31, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'PayPal', paymentMethodId: 4, branchDeliveryTypeId: 1, isPrimary: true },
      ],
    },
  });

  test('food stamps can pay only for certain products', async ({ page, demo }) => {
    const rice = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
    Object.assign(rice.branch, { isEbtEligible: true, isEbtCashEligible: true });
    dana(demo).creditCards = [visa];
    dana(demo).ebtCards = [{ id: 61, lastFourDigits: '6161' }];
    await openPaymentStep(page, demo);
    await page.getByRole('radio', { name: 'EBT' }).click();
    await nextButton(page).click();
    await expect(page.getByText('Please enter EBT SNAP or EBT cash amount')).toBeVisible();
    const snap = page.getByRole('group', { name: 'EBT SNAP' }).getByLabel('Amount to pay');
    await expect(snap).toBeFocused();
    await type(snap, '500');
    await expect(page.getByText('The amount is higher than what is eligible')).toBeVisible();
    await type(snap, '100');
    await expect(page.getByText('The amount is higher than what is eligible')).toBeHidden();
    await expect(page.locator('ebt-payment .total')).toContainText('₪50.90');
    const cash = page.getByRole('group', { name: 'EBT cash' }).getByLabel('Amount to pay');
    await type(cash, '60');
    await expect(cash).toHaveAttribute('aria-invalid', 'true');
    await expect(snap).toHaveAttribute('aria-invalid', 'false');
    await type(cash, '0');
    await page.getByRole('button', { name: 'Remove', exact: true }).click();
    await page.getByRole('button', { name: 'Remove card' }).click();
    await expect(page.getByRole('button', { name: 'Add EBT card' })).toBeFocused();

    await page.getByRole('radio', { name: 'Tav Plus', exact: true }).click();
    const number = page.getByLabel('Please enter your voucher number');
    const typeVoucher = async (digits: string) => {
      await type(number, digits);
      await page.getByRole('button', { name: 'Confirm' }).click();
    };
    const addVoucher = async (digits: string) => {
      await page.getByRole('button', { name: 'Add voucher' }).click();
      await typeVoucher(digits);
    };
    await addVoucher('55550002');
    await page.getByRole('button', { name: 'Try again' }).click();
    await expect(number).toHaveValue('55550002');
    // In groups of digits, as on a printed voucher.
    await typeVoucher('5555 0004');
    await expect(page.getByRole('alertdialog')).toContainText('Your voucher has been used up');
    await page.getByRole('button', { name: 'OK' }).click();
    await addVoucher('55556666');
    // After the first tap, "Add voucher" takes the place of "Remove". The second tap mustn't hit it.
    await page.getByRole('button', { name: 'Remove', exact: true }).dblclick();
    await addVoucher('55556666');
    // A voucher of one kind can't pay as another kind.
    await page.getByRole('radio', { name: 'Tav Plus Light' }).click();
    await expect(page.getByRole('button', { name: 'Add voucher' })).toBeVisible();
    await page.getByRole('radio', { name: 'Tav Plus', exact: true }).click();
    await addVoucher('55556666');
    await expect(page.locator('voucher-payment .total')).toContainText('₪18.90');
    expect(await placeOrder(page, demo)).toMatchObject({
      mainPayment: { paymentMethodId: 2, initialAmount: 18.9 },
      secondaryPayments: [{ paymentMethodId: 10, initialAmount: 150 }],
    });
  });

  test('a new PayPal account is selected as soon as the shopper has added it', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await page.getByRole('radio', { name: 'PayPal' }).click();
    await expect(page.getByText('The order is charged to your PayPal account.')).toBeVisible();
    await nextButton(page).click();
    await expect(page.getByText('No PayPal account')).toBeVisible();
    const opened = page.waitForEvent('popup');
    await page.getByRole('button', { name: 'Add PayPal account' }).click();
    const popup = await opened;
    await popup.getByLabel('Phone number').fill('0505550101');
    await popup.getByRole('button', { name: 'Pay' }).click();
    await expect(page.getByRole('radio', { name: 'dana@greenbasket.example' })).toBeChecked();
    await nextButton(page).click();
    await expect(page).toHaveURL(/summary$/);
  });
});

test.describe('if shoppers can pay with food stamps or PayPal', () => {
  test.use({
    retailer: {
      checkoutPaymentMethods: [
        { name: 'EBT', paymentMethodId: 9, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'PayPal', paymentMethodId: 4, branchDeliveryTypeId: 1, isPrimary: true },
      ],
    },
  });

  test('PayPal is preselected if no product in the cart can be paid with food stamps', async ({ page, demo }) => {
    await openPaymentStep(page, demo);
    await expect(page.getByRole('heading', { name: 'Your PayPal accounts' })).toBeVisible();
  });

  test('the symbol of the currency doesn’t cover the amount, even if it has three letters', async ({ page, demo }) => {
    const rice = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!;
    rice.branch.isEbtEligible = true;
    dana(demo).ebtCards = [{ id: 61, lastFourDigits: '6161' }];
    demo.state.retailer['currencySymbol'] = 'KWD';
    await openPaymentStep(page, demo);
    const amount = page.getByLabel('Amount to pay').first();
    const symbol = (await page.getByText('KWD', { exact: true }).first().boundingBox())!;
    const padding = await amount.evaluate(input => parseFloat(getComputedStyle(input).paddingLeft));
    expect(symbol.x + symbol.width).toBeLessThan((await amount.boundingBox())!.x + padding);
  });
});

test.describe('for a pickup order', () => {
  test.use({ area: 105 });

  test('“Retry” loads the shopper’s credit cards after a failure', async ({ page, demo }) => {
    dana(demo).creditCards = [visa];
    await shopWithRice(page, demo);
    await page.addLocatorHandler(page.getByRole('alertdialog'), dialog => dialog.getByRole('button').last().click());
    demo.fail('/users/501', 500);
    await page.goto('/cart/checkout/pickup/address');
    await page.getByLabel('Name').fill('Dana');
    await type(page.getByLabel('Mobile phone'), '0505550101');
    await page.getByLabel('Pickup address').selectOption('Savidor station lockers');
    await nextButton(page).click();
    await expect(page).toHaveURL(/times$/);
    await nextButton(page).click();
    const retry = page.getByRole('main').getByRole('button', { name: 'Retry' });
    await expect(retry).toBeVisible();
    demo.fail('/users/501', 200);
    await retry.click();
    await expect(page.getByRole('radio', card('4242'))).toBeChecked();
  });
});
