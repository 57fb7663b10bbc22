import { expect, shopWithRice, test } from './shop.ts';

test('points are redeemed only once, even if responses get lost, and can be taken back', async ({ page, demo }) => {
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
