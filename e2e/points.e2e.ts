import { unifiedLogin } from '../demo/data/loyalty.ts';
import type { CreditCard } from '../src/app/account/types.ts';
import { expect, nextButton, openPaymentStep, placeOrder, shopWithRice, tapCheckout, test, type } from './shop.ts';

const visa: CreditCard = { id: 31, lastFourDigits: '4242', isActive: true, isDefault: false, cardType: 0 };

test('loyalty points are redeemed only once, even if the response gets lost', async ({ page, demo }) => {
  const maya = demo.state.shoppers.find(({ id }) => id === 504)!;
  const redeemed = () => maya.loyaltyClubs![0].redeemedPointsAmount;
  await shopWithRice(page, demo, 504);
  await page.goto('/');
  const card = page.locator('qv-point-redemption');
  await expect(card).toContainText('340 points are waiting');
  await expect(card.getByRole('link')).toHaveText([/6 coupons/, /2 club specials/]);

  await page.getByRole('button', { name: 'Menu' }).click();
  await page.getByRole('link', { name: 'Loyalty Club' }).click();
  const points = page.locator('points-accumulation-progress-bar');
  const redeem = points.getByRole('button', { name: 'Redeem now' });
  const takeBack = points.getByRole('button', { name: 'Take them back' });
  await expect(points).toContainText('₪17.00');

  demo.fail('/insertUserRedemptionPoints', 500);
  await redeem.click();
  await page.getByRole('alertdialog').getByRole('button').first().click();
  await expect(redeem).toHaveAttribute('aria-busy', 'false');
  expect(redeemed()).toBeUndefined();
  demo.fail('/insertUserRedemptionPoints', 200);

  // The back end redeems the points, but its response gets lost.
  const url = /insertUserRedemptionPoints/;
  let sent = 0;
  await page.route(url, async route => {
    sent++;
    await route.fetch();
    await route.abort();
  });
  await redeem.click();
  await expect.poll(redeemed).toBe(340);
  await page.getByRole('alertdialog').getByRole('button').first().click();
  await expect(takeBack).toBeVisible();

  // The response to "Take them back" is late. Until it arrives, the button is busy, so that a second tap does nothing.
  await page.reload();
  demo.delay(`/deleteUserRedemptionPoints/${[...demo.state.carts.keys()][0]}`, 800);
  await takeBack.evaluate(async (button: HTMLElement) => {
    button.click();
    await new Promise(requestAnimationFrame);
    button.click();
  });
  await expect(redeem).toBeVisible();
  expect(redeemed()).toBeUndefined();
  expect(sent).toBe(1);

  // Another device has redeemed the points meanwhile. This one notices that, and doesn't redeem them again.
  maya.loyaltyClubs![0].redeemedPointsAmount = 340;
  await redeem.press('Enter');
  await expect(takeBack).toBeFocused();
  expect(sent).toBe(1);
});

test.describe('paying with loyalty points', () => {
  test.use({ retailer: { premiumFeaturesEnabled: [16] } });

  test('a shopper can redeem their points, and take them back before they order', async ({ page, demo }) => {
    const maya = demo.state.shoppers.find(({ id }) => id === 504)!;
    maya.creditCards = [visa];
    await openPaymentStep(page, demo, 504);
    const points = page.locator('points-payment');
    await expect(points).toContainText('₪17.00');
    // The back end redeems the points, but its response gets lost.
    await page.route(/insertUserRedemptionPoints/, route => route.fetch().then(() => route.abort()));
    await points.getByRole('button', { name: 'Redeem now' }).click();
    await page.getByRole('alertdialog').getByRole('button').first().click();
    await page.unrouteAll();
    await expect(points).toContainText('We have updated your discount');
    expect(maya.loyaltyClubs![0].redeemedPointsAmount).toBe(17);
    await points.getByRole('button', { name: 'I have changed my mind' }).click();
    await expect(points.getByRole('button', { name: 'Redeem now' })).toBeVisible();
    expect(maya.loyaltyClubs![0].redeemedPointsAmount).toBeUndefined();

    await type(page.getByLabel('Promo code'), 'nobody');
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    await expect(page.getByText("We don't know this promo code")).toBeVisible();
    demo.fail('/promotions/_query', 500);
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    await expect(page.locator('promo-code').getByRole('alert')).toHaveText('Something went wrong');
    // The error message arrives late. It mustn't take the focus from the field in which the shopper is typing.
    demo.delay('/promotions/_query', 1000);
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    const cvv = page.getByLabel('CVV', { exact: true });
    await cvv.click();
    await expect(page.locator('promo-code').getByRole('alert')).toHaveText('Something went wrong');
    await page.keyboard.type('12', { delay: 120 });
    await expect(cvv).toHaveValue('12');
    demo.delay('/promotions/_query', 0);
    demo.fail('/promotions/_query', 200);
    await type(page.getByLabel('Promo code'), 'friend');
    await page.getByRole('button', { name: 'Add', exact: true }).click();
    await expect(page.locator('promo-code')).toContainText('friend');

    await points.getByRole('button', { name: 'Redeem now' }).click();
    await expect(points).toContainText('We have updated your discount');
    expect(await placeOrder(page, demo)).toMatchObject({
      mainPayment: { initialAmount: 151.9 },
      secondaryPayments: [{ paymentMethodId: 11, initialAmount: 17 }],
    });
    expect(maya.points).toBe(0);
  });

  test('“Next” waits until the points are redeemed', async ({ page, demo }) => {
    const maya = demo.state.shoppers.find(({ id }) => id === 504)!;
    maya.creditCards = [visa];
    await openPaymentStep(page, demo, 504);
    await type(page.getByLabel('CVV', { exact: true }), '123');
    const points = page.locator('points-payment');
    const summary = page.locator('checkout-summary');
    const [cartId] = demo.state.carts.keys();

    demo.delay('/insertUserRedemptionPoints', 2000);
    await points.getByRole('button', { name: 'Redeem now' }).click();
    await nextButton(page).click();
    await expect(summary).toContainText('-₪17.00');

    await page.getByRole('button', { name: 'Back', exact: true }).click();
    // The back end refuses to take the points back. An alert has to say so before the summary opens.
    const url = `/deleteUserRedemptionPoints/${cartId}`;
    demo.delay(url, 2000);
    demo.fail(url, 400, { error: 'Not now' });
    await points.getByRole('button', { name: 'I have changed my mind' }).click();
    await nextButton(page).click();
    await expect(page.getByRole('alertdialog')).toContainText('Not now');
    await page.getByRole('alertdialog').getByRole('button').click();
    await expect(nextButton(page)).toBeEnabled();
    await expect(page).toHaveURL(/payment$/);

    demo.fail(url, 200);
    await points.getByRole('button', { name: 'I have changed my mind' }).click();
    await nextButton(page).click();
    await expect(summary).toContainText('₪168.90');
    await expect(summary).not.toContainText('-₪17.00');
  });

  test('if the points can’t be loaded, the shopper can still choose another payment method', async ({ page, demo }) => {
    demo.state.shoppers.find(({ id }) => id === 504)!.loyaltyClubs![0].redeemedPointsAmount = 17;
    demo.fail('/_points', 500);
    await openPaymentStep(page, demo, 504);
    await nextButton(page).click();
    await expect(page.locator('points-payment').getByRole('button', { name: 'Retry' })).toBeFocused();
    await page.getByRole('radio', { name: 'Call me' }).click();
    await nextButton(page).click();
    await expect(page).toHaveURL(/summary$/);
  });

  test('“Retry” loads the points even while an earlier request gets no response', async ({ page, demo }) => {
    const maya = demo.state.shoppers.find(({ id }) => id === 504)!;
    maya.creditCards = [visa];
    maya.loyaltyClubs![0].redeemedPointsAmount = 17;
    demo.delay('/_points', 60_000);
    await openPaymentStep(page, demo, 504);
    await type(page.getByLabel('CVV', { exact: true }), '123');
    await nextButton(page).click();
    const retry = page.locator('points-payment').getByRole('button', { name: 'Retry' });
    await expect(retry).toBeFocused();
    demo.delay('/_points', 0);
    await retry.click();
    await nextButton(page).click();
    await expect(page.locator('checkout-summary')).toContainText('-₪17.00');
  });
});

test.describe('the note about points among the recommended products', () => {
  const retailer = { ...unifiedLogin(), premiumFeaturesEnabled: [16] };
  const [club] = Object.values(retailer.loyaltyClubDriver.clientConfig!.loyaltyClubs!);
  club.banners = { mobileLmsSecondComponent: '/favicon.svg' };
  // The retailer has left its own text empty, so the app's text is shown.
  club.loyaltyPages!.lmsPage = { pointsAccumulationComponent: { isActive: true, textNames: { en: '' } } };
  test.use({ retailer, settings: { areLastMinuteRecommendationsEnabled: true } });

  test('has the club’s picture as its background', async ({ page, demo }) => {
    await shopWithRice(page, demo, 504);
    await page.goto('/cart');
    const note = page.getByRole('dialog').getByText('Your accumulated reward points');
    await tapCheckout(page, note);
    await expect(note.locator('img')).toHaveCSS('width', '350px');
  });
});
