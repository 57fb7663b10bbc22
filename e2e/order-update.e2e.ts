import type { Locator, Page } from '@playwright/test';
import type { CreditCard } from '../src/app/account/types.ts';
import type { Order } from '../src/app/orders/types.ts';
import type { Demo } from '../demo/server.ts';
import {
  cartContents,
  expect,
  fillCard,
  logIn,
  blockScript,
  nextButton,
  placeOrderButton,
  test,
  collectTotals,
  type,
} from './shop.ts';

const updated = (page: Page) => page.getByRole('heading', { name: 'Your order has been updated' });
const sum = (page: Page, name: string) =>
  page.locator('qv-update-summary dl > div', { hasText: new RegExp(`^\\s*${name}`) }).locator('.price');
const visa: CreditCard = { id: 31, lastFourDigits: '4242', isActive: true, isDefault: true, cardType: 0 };

/** Begins to edit the sample shopper's open order, and adds milk to it in the cart. */
async function addMilkToOrder(page: Page, demo: Demo, payment?: Order['paymentData']) {
  const { state } = demo;
  const order = state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
  const shopper = state.shoppers.find(({ id }) => id === 501)!;
  shopper.creditCards = [visa];
  order.initialCheckoutCharge = 50;
  order.paymentData = { ...order.paymentData, ...payment };
  await logIn(page, demo);
  await page.goto('/');
  await page.getByRole('button', { name: 'Edit order' }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Edit order' }).click();
  const milk = page.locator('cart-line', { hasText: 'Fresh milk 3%' });
  await milk.getByRole('button', { name: 'Increase the amount' }).click();
  await expect.poll(() => cartContents(demo)).toContain('Fresh milk 3% 3 units');
  return order;
}

/** Taps "Update order" until `then` is visible, because taps have no effect while the cart is being saved. */
const tapUpdateUntil = (page: Page, then: Locator) =>
  expect(async () => {
    await page
      .getByRole('button', { name: /^Update order/ })
      .click({ timeout: 2000 })
      .catch(() => undefined);
    await then.waitFor({ timeout: 5000 });
  }).toPass();

/**
 * Adds milk to an order of which an EBT card has paid ₪5 with food stamps and ₪8 with cash. Opens the step in which the
 * shopper divides the new total.
 */
async function addMilkToEbtOrder(page: Page, demo: Demo) {
  const { products, shoppers } = demo.state;
  shoppers.find(({ id }) => id === 501)!.ebtCards = [{ id: 61, lastFourDigits: '6001' }];
  const milk = products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
  Object.assign(milk.branch, { isEbtEligible: true, isEbtCashEligible: true });
  const order = await addMilkToOrder(page, demo, {
    ebtPayment: { lastFourDigits: '6001' },
    ebtSNAPPayment: { preAuthAmount: 5 },
    ebtCashPayment: { preAuthAmount: 8 },
  });
  await tapUpdateUntil(page, page.locator('#fsAmount'));
  return order;
}

/** Approves an EBT payment on the provider's page, with the card's PIN. */
async function enterPin(page: Page): Promise<void> {
  await page.getByRole('button', { name: 'Proceed to PIN code' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await provider.getByLabel('PIN').fill('1234');
  await provider.getByRole('button', { name: 'Pay' }).click();
}

const paidByEbt = ({ paymentData }: Order) =>
  [paymentData!.ebtSNAPPayment, paymentData!.ebtCashPayment].map(part => part!.preAuthAmount);

test('a shopper can pay more of a changed order with food stamps than before', async ({ page, demo }) => {
  const order = await addMilkToEbtOrder(page, demo);
  const stamps = page.locator('#fsAmount');
  await type(stamps, '999');
  await expect(page.getByText('The amount is too high')).toBeVisible();
  await expect(stamps).toHaveValue('999');
  await type(page.locator('#cbAmount'), '6');
  await expect(stamps).toHaveValue('');
  await type(stamps, '7.5');
  await nextButton(page).click();
  await page.getByRole('button', { name: 'Confirm update' }).click();
  await enterPin(page);
  await expect(updated(page)).toBeVisible();
  expect(paidByEbt(order)).toEqual([7.5, 6]);
  const due = order.totalAmount! - order.ebtSnapTaxSaved! + order.ebtWeightDeposit!;
  expect(order.paymentData!.mainPayment!.initialAmount).toBeCloseTo(due - 13.5);
});

test('food stamps aren’t charged if the shopper cancels the cash part of the payment', async ({ page, demo }) => {
  const order = await addMilkToEbtOrder(page, demo);
  await type(page.locator('#cbAmount'), '9');
  await type(page.locator('#fsAmount'), '7.5');
  await nextButton(page).click();
  const confirm = page.getByRole('button', { name: 'Confirm update' });
  await confirm.click();
  await enterPin(page);
  const released = page.waitForRequest(/_cancelTokenPayment/);
  await page.getByRole('alertdialog', { name: 'EBT cash' }).getByRole('button', { name: 'Cancel' }).click();
  expect((await released).postDataJSON()).toMatchObject({ payments: [{ typeId: 3, amount: 2.5 }] });
  expect(paidByEbt(order)).toEqual([5, 8]);

  await confirm.click();
  await enterPin(page);
  await enterPin(page);
  await expect(updated(page)).toBeVisible();
  expect(paidByEbt(order)).toEqual([7.5, 9]);
});

test('an alert says why a payment with an EBT card was refused', async ({ page, demo, inApp }) => {
  // The screen with the EBT receipt can't be loaded, so the usual confirmation of an update opens instead.
  await blockScript(page, inApp, /\/ebt-finish-[^/]*\.js$/);
  const order = await addMilkToEbtOrder(page, demo);
  await type(page.locator('#fsAmount'), '7.5');
  await nextButton(page).click();
  const details = { title: 'Declined', explanation: 'There isn’t enough on the card' };
  await page.route(/_checkoutUpdate/, route => route.fulfill({ status: 400, json: { xErrorCode: 51, details } }));
  const confirm = page.getByRole('button', { name: 'Confirm update' });
  await confirm.click();
  await enterPin(page);
  const message = page.getByRole('alertdialog');
  await expect(message).toContainText(details.explanation);
  await message.getByRole('button').click();
  expect(paidByEbt(order)).toEqual([5, 8]);

  await page.unroute(/_checkoutUpdate/);
  await confirm.click();
  await enterPin(page);
  await message.getByRole('button', { name: 'OK' }).click();
  await expect(updated(page)).toBeVisible();
  expect(paidByEbt(order)).toEqual([7.5, 0]);
});

test('a shopper can’t update an order that was just updated on another device', async ({ page, demo }) => {
  const order = await addMilkToEbtOrder(page, demo);
  await type(page.locator('#fsAmount'), '7.5');
  await nextButton(page).click();
  const update = `${demo.url}/v2/retailers/1/branches/1/users/501/_checkoutUpdate`;
  const newCartId = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId === order.id)!.id;
  const data = { orderId: order.id, newCartId, skipActiveProductsValidation: true };
  const elsewhere = { data, headers: { authorization: 'Bearer token' } };
  expect((await page.request.post(`${update}?appId=3`, elsewhere)).ok()).toBe(true);

  const sent: string[] = [];
  page.on('request', request => /_checkoutUpdate|_cancelToken/.test(request.url()) && sent.push(request.url()));
  await page.getByRole('button', { name: 'Confirm update' }).click();
  await page.getByRole('alertdialog', { name: 'on a different device' }).getByRole('button', { name: 'OK' }).click();
  await expect(page).toHaveURL('/cart');
  await expect(page.getByRole('alertdialog')).toHaveCount(0);
  expect(sent).toEqual([]);
});

test.describe('in a shop where shoppers pay at once for changes to an order', () => {
  test.use({ settings: { paymentOnUpdateOrder: 'true' } });

  test('food stamps are refunded if the shopper has replaced food by dearer products', async ({ page, demo }) => {
    demo.state.shoppers.find(({ id }) => id === 501)!.ebtCards = [{ id: 61, lastFourDigits: '6001' }];
    const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
    milk.branch.isEbtEligible = true;
    // No product of the order but the milk can be paid with food stamps any more.
    const order = await addMilkToOrder(page, demo, {
      ebtPayment: { lastFourDigits: '6001' },
      ebtSNAPPayment: { preAuthAmount: 45 },
    });
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    await type(page.locator('#fsAmount'), '10');
    await nextButton(page).click();
    await page.getByRole('button', { name: 'Confirm update' }).click();
    await expect(updated(page)).toBeVisible();
    expect(order.paymentData!.ebtSNAPPayment!.preAuthAmount).toBe(10);
    const due = order.totalAmount! - order.ebtSnapTaxSaved! + order.ebtWeightDeposit!;
    expect(order.paymentData!.mainPayment!.initialAmount).toBeCloseTo(due - 10);
  });

  test('the shopper pays the extra cost only once, even if the response is lost', async ({ page, demo }) => {
    const order = await addMilkToOrder(page, demo);
    const { itemsCount } = order;
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    await type(page.getByLabel('CVV', { exact: true }), '123');
    const due = page.locator('step-frame > footer > p .price');
    const announced = (await due.textContent())!;
    await nextButton(page).click();
    await expect(sum(page, 'Remaining balance')).toHaveText(announced);
    await expect(due).toHaveText(announced);
    // Another device changes a quantity. The shopper has to see the new total before paying.
    const total = sum(page, 'Total');
    const before = (await total.textContent())!;
    const own = [...demo.state.carts.values()].find(({ editOrderId }) => editOrderId === order.id)!;
    [...own.lines.values()].find(({ type }) => type === 1)!.quantity = 9;
    await placeOrderButton(page).click();
    const message = page.getByRole('alertdialog');
    await expect(message).toContainText('Please check the new total');
    await message.getByRole('button').click();
    await expect(total).not.toHaveText(before);
    const after = Number((await total.textContent())!.replace('₪', ''));
    await expect(sum(page, 'Remaining balance')).toHaveText(`₪${(after - 50).toFixed(2)}`);

    await page.route(/_checkoutUpdate/, async route => {
      await route.fetch();
      await route.abort();
    });
    const shown = await collectTotals(page);
    await placeOrderButton(page).dblclick();
    await expect(updated(page)).toBeVisible();
    expect(await shown()).toEqual([`₪${(after - 50).toFixed(2)}`]);
    expect(order).toMatchObject({ totalAmount: after, initialCheckoutCharge: after, itemsCount });
    await page.reload();
    await expect(updated(page)).toBeVisible();
    expect(cartContents(demo)).toEqual([]);
  });
});

test.describe('for a shopper who buys on credit', () => {
  test.use({ settings: { paymentOnUpdateOrder: 'true' } });

  test('an updated order is confirmed even if the page reloads right after the update', async ({ page, demo }) => {
    await page.addLocatorHandler(page.getByRole('button', { name: 'Start shopping' }), greeting => greeting.click());
    const office = demo.state.shoppers.find(({ id }) => id === 501)!;
    Object.assign(office, { isCreditCustomer: true, creditCustomerRemainingSum: 500 });
    const order = await addMilkToOrder(page, demo);
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    // The credit also pays for what was in the order before.
    await expect(sum(page, 'Remaining credit')).toHaveText(`₪${(500 + order.totalAmount!).toFixed(2)}`);
    // A colleague uses up the credit.
    office.creditCustomerRemainingSum = 0;
    order.paymentData!.mainPayment!.paymentMethodId = 7;
    await placeOrderButton(page).click();
    await page.getByRole('button', { name: 'Edit cart' }).click();
    await expect(page.locator('.problem', { hasText: 'Remaining credit' })).toBeVisible();
    office.creditCustomerRemainingSum = 500;
    await page.route(/_checkoutUpdate/, async route => {
      await page.route(/users\/501\?/, () => void page.reload(), { times: 1 });
      await route.continue();
    });
    await placeOrderButton(page).click();
    await expect(updated(page)).toBeVisible();
    expect(order.paymentData!.mainPayment!.initialAmount).toBeGreaterThan(0);
  });
});

test.describe('in a shop that doesn’t store credit cards', () => {
  test.use({ settings: { paymentOnUpdateOrder: 'true', creditCardMode: 'ONE_TIME' } });
  // The app searches for a lost update for at least 40 seconds before it reports that the update hasn't arrived.
  test.describe.configure({ timeout: 150_000 });

  test('the shopper pays only once for a changed order, even if a request gets lost', async ({ page, demo }) => {
    const done: string[] = [];
    page.on('request', request => {
      const name = /initpayment|_cancelTokenPayment/.exec(request.url())?.[0];
      if (name) done.push(name);
    });
    const order = await addMilkToOrder(page, demo);
    const { totalAmount } = order;
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    await nextButton(page).click();
    const pay = async () => {
      await page.getByRole('button', { name: 'Pay With Credit Card' }).click();
      await fillCard(page.frameLocator('iframe'));
    };
    const message = page.getByRole('alertdialog');

    // The update doesn't arrive at the back end.
    await page.route(/_checkoutUpdate/, route => route.abort());
    await pay();
    await expect(message).toContainText("didn't reach us", { timeout: 90_000 });
    await message.getByRole('button').click();
    await expect.poll(() => done).toEqual(['initpayment', '_cancelTokenPayment']);
    expect(order.totalAmount).toBe(totalAmount);

    // The update arrives, but its response and those of all searches for it are lost.
    await page.unrouteAll();
    await page.route(/_checkoutUpdate/, async route => {
      await page.route(/isDuplicateOrder/, each => each.abort());
      await route.fetch();
      await route.abort();
    });
    await pay();
    await expect(message).toContainText('Your last order is being looked for');
    expect(order.totalAmount).toBeGreaterThan(totalAmount!);
    await page.unrouteAll();
    const other = await page.context().newPage();
    await other.goto('/');
    // The tab that finds the update first confirms it.
    const windows = page.context().pages();
    const told = () => Promise.all(windows.map(each => updated(each).isVisible()));
    await expect.poll(told, { timeout: 60_000 }).toContain(true);
    await page.reload();
    await expect(page.getByRole('button', { name: 'Pay With Credit Card' })).toHaveCount(0);
    expect(done).toEqual(['initpayment', '_cancelTokenPayment', 'initpayment']);
    expect(cartContents(demo)).toEqual([]);
  });
});

test.describe('paying for a changed order with an EBT card', () => {
  test.use({
    settings: { paymentOnUpdateOrder: 'true' },
    retailer: {
      checkoutPaymentMethods: [
        { name: 'CreditCard', paymentMethodId: 2, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'EBT', paymentMethodId: 9, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'PayPal', paymentMethodId: 4, branchDeliveryTypeId: 1, isPrimary: true },
      ],
    },
  });

  test.beforeEach(async ({ page, demo }) => {
    demo.state.shoppers.find(({ id }) => id === 501)!.ebtCards = [{ id: 61, lastFourDigits: '6001' }];
    const milk = demo.state.products.find(({ names }) => names[2].short === 'Fresh milk 3%')!;
    Object.assign(milk.branch, { isEbtEligible: true, isEbtCashEligible: true });
    await addMilkToOrder(page, demo);
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    await page.getByRole('radio', { name: 'EBT' }).click();
  });

  test('“back” doesn’t open the payment again after the shopper has left it with “Exit”', async ({ page }) => {
    await page.getByRole('button', { name: 'Exit' }).click();
    await expect(page).toHaveURL(/\/cart$/);
    await page.goBack();
    await expect(page).toHaveURL('/');
  });

  test('food stamps stay selected when the shopper looks at another payment method', async ({ page }) => {
    const stamps = page.getByRole('checkbox', { name: 'EBT SNAP' });
    await stamps.check();
    await page.getByRole('radio', { name: 'PayPal' }).click();
    await expect(stamps).toBeHidden();
    await page.getByRole('radio', { name: 'EBT' }).click();
    await expect(stamps).toBeChecked();
  });

  test('selecting food stamps removes the tax from the amount to pay', async ({ page }) => {
    const due = page.locator('step-frame > footer > p .price');
    const withTax = (await due.textContent())!;
    await page.getByRole('checkbox', { name: 'EBT SNAP' }).check();
    await expect(due).not.toHaveText(withTax);
    const announced = (await due.textContent())!;
    await type(page.getByLabel('CVV', { exact: true }), '123');
    await nextButton(page).click();
    await expect(sum(page, 'Remaining balance')).toHaveText(announced);
  });

  test('no refund is announced if the order contains less food than before', async ({ page, demo }) => {
    const order = demo.state.orders.findLast(({ userId, statusId }) => userId === 501 && statusId === 1)!;
    order.lines!.find(({ name }) => name === 'Fresh milk 3%')!.totalPrice = 90;
    await page.reload();
    await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
    await page.getByRole('radio', { name: 'EBT' }).click();
    const stamps = page.locator('ebt-payment label', { hasText: 'EBT SNAP' });
    await expect(stamps).toContainText('₪0.00');
    await expect(stamps.getByRole('checkbox')).not.toBeChecked();
  });

  test('food stamps can pay for the store’s changes of another order', async ({ page, demo }) => {
    const order = demo.state.orders.find(({ confirmationToken }) => confirmationToken)!;
    order.userId = 501;
    order.lines![0].product!.branch!.isEbtEligible = true;
    await page.goto(`/user-confirmation/update/${order.id}?userConfirmationToken=${order.confirmationToken}`);
    await page.getByRole('radio', { name: 'EBT' }).click();
    const left = page.locator('ebt-payment .total');
    await expect(left).toContainText('₪17.80');
    await type(page.getByLabel('Amount to pay').first(), '10');
    // The tax on what food stamps pay is saved.
    await expect(left).toContainText('₪6.00');
  });

  test('the shopper has to enter the CVV of the credit card that pays the rest', async ({ page }) => {
    await nextButton(page).click();
    const cvv = page.getByLabel('CVV', { exact: true });
    await expect(cvv).toBeFocused();
    await type(cvv, '123');
    await nextButton(page).click();
    await expect(page.getByRole('heading', { name: 'Update summary' })).toBeVisible();
  });
});

test.describe('in a shop that accepts only a digital wallet and vouchers', () => {
  test.use({
    settings: { paymentOnUpdateOrder: 'true' },
    retailer: {
      checkoutPaymentMethods: [
        { name: 'TavPlus', paymentMethodId: 10, branchDeliveryTypeId: 1, isPrimary: true },
        { name: 'Bit', paymentMethodId: 8, branchDeliveryTypeId: 1, isPrimary: true },
      ],
    },
  });

  test('the shopper can pay the extra cost of a changed order with the wallet', async ({ page, demo }) => {
    const order = await addMilkToOrder(page, demo);
    const { totalAmount } = order;
    const paid = order.paymentData!.mainPayment!.initialAmount!;
    const proceed = page.getByRole('button', { name: 'Proceed to payment' });
    await tapUpdateUntil(page, proceed);
    await proceed.click();
    await nextButton(page).click();
    const sent = page.waitForRequest(/_checkoutUpdate/);
    await page.getByRole('button', { name: 'Place order using Bit' }).click();
    expect((await sent).postDataJSON()).toMatchObject({ payments: [{ methodId: 8 }] });
    await expect(updated(page)).toBeVisible();
    expect(order.totalAmount).toBeGreaterThan(totalAmount!);
    expect(order.paymentData!.mainPayment!.initialAmount! - paid).toBeCloseTo(order.totalAmount! - totalAmount!);
  });
});

test.describe('if the shopper has chosen no delivery area yet', () => {
  test.use({ area: null });

  test('a link to pay for a changed order asks the shopper who placed the order to log in', async ({ page, demo }) => {
    const { state } = demo;
    const order = state.orders.find(({ confirmationToken }) => confirmationToken)!;
    const owner = state.shoppers.find(({ id }) => id === order.userId)!;
    state.sessions.set('token', 501);
    await page.addInitScript(() => {
      if (sessionStorage['begun'] || parent !== window) return;
      sessionStorage['begun'] = 'yes';
      localStorage.setItem('userLoginData', '{"uid":501,"token":"token","email":""}');
    });
    await page.goto(`/user-confirmation/update/${order.id}?userConfirmationToken=${order.confirmationToken}`);
    await page.getByRole('button', { name: 'Proceed' }).click();
    await page.getByLabel('Email').fill(owner.email);
    await page.locator('[name=password]').fill(owner.password);
    await page.getByRole('button', { name: 'Log in', exact: true }).click();
    await type(page.getByLabel('CVV', { exact: true }), '123');
    await nextButton(page).click();
    await expect(sum(page, 'Remaining balance')).toHaveText('₪17.80');
    // Reloads the page after the payment, when the link is no longer valid.
    await page.route(/_finishUserConfirm/, async route => {
      await route.fetch();
      void page.reload();
    });
    await placeOrderButton(page).click();
    await expect(updated(page)).toBeVisible();
    expect(order).toMatchObject({ statusId: 118, initialCheckoutCharge: order.totalAmount });
  });
});
