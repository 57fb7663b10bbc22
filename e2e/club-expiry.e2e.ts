import type { Page, Route } from '@playwright/test';
import { withClubs } from '../demo/data/clubs.ts';
import { createRetailer } from '../demo/data/retailer.ts';
import type { Demo } from '../demo/server.ts';
import { expect, clickLink, nextButton, tapCheckout, shopWithRice, test } from './shop.ts';

const main = (page: Page) => page.locator('#main');
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const dana = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!;
const maya = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 504)!;

/** Lets Maya's club membership end long before today. */
function expireMembership(demo: Demo): void {
  maya(demo).loyaltyClubs![0].loyaltyClubExpiration = '2024-03-01T00:00:00.000Z';
}

test.describe('in a shop with several loyalty clubs', () => {
  test.use({ retailer: withClubs('withOrder', 'atOnce', 'byCard') });

  test('a tap on an expired club card opens the form for joining the club again', async ({ page, demo }) => {
    const membership = { id: 8898, loyaltyClubId: 1, loyaltyClubDriverId: 8, loyaltyCardId: '70120000501' } as const;
    dana(demo).loyaltyClubs = [{ ...membership, loyaltyClubExpiration: '2024-03-01T00:00:00.000Z' }];
    await shopWithRice(page, demo);
    await page.goto('/loyalty-club');
    await main(page).getByRole('listitem').filter({ hasText: 'Expired' }).getByRole('button').click();
    await expect(button(page, "Join our members' club")).toBeInViewport({ ratio: 1 });
  });
});

test('at the checkout, a shopper can add the renewal of an expired club membership to the cart', async ({
  page,
  demo,
}) => {
  expireMembership(demo);
  await shopWithRice(page, demo, 504);
  await page.goto('/cart');
  const renew = page.getByRole('dialog').getByRole('button', { name: 'Renew membership - ₪29.00' });
  await tapCheckout(page, renew);
  await renew.dblclick();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const next = page.getByRole('link', { name: 'Next' });
  await expect(next).toBeVisible();
  // “Checkout” no longer opens the dialog about the expired membership, because the renewal is in the cart.
  await page.goto('/cart');
  await expect(page.getByText('Club membership, renewed')).toBeVisible();
  await tapCheckout(page, next);
  const [{ lines }] = demo.state.carts.values();
  const renewals = () => [...lines.values()].filter(({ type }) => type === 4);
  expect(renewals()).toMatchObject([{ quantity: 1 }]);
  // A button removes the renewal, so that the shopper needn't swipe the line or clear the cart.
  await page.goto('/cart');
  await page.getByRole('button', { name: 'Remove item from cart' }).click();
  await expect(page.getByRole('main').getByText('Club membership, renewed')).toBeHidden();
  await expect.poll(renewals).toEqual([]);
});

test('a shopper who declines to renew a club membership can still renew it on the club’s screen', async ({
  page,
  demo,
}) => {
  expireMembership(demo);
  await shopWithRice(page, demo, 504);
  await page.goto('/');
  await clickLink(page, '/cart');
  const notice = page.getByRole('dialog').filter({ hasText: 'Your membership has expired' });
  await tapCheckout(page, notice);
  await page.mouse.click(5, 5);
  await expect(notice).toBeHidden();
  await expect(page.getByRole('button', { name: /^Checkout/ })).toBeVisible();
  await expect(page).toHaveURL(`${demo.url}/cart`);
  await page.goto('/cart/checkout');
  await expect(notice).toBeVisible();
  await page.mouse.click(5, 5);
  await expect(page).toHaveURL(`${demo.url}/cart`);
  // The club's screen offers to renew the membership, too.
  await clickLink(page, '/loyalty-club');
  await button(page, 'Renew membership - ₪29.00').click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  const club = page.getByRole('main');
  await expect(club.getByText("You can enjoy the club's benefits in this order")).toBeVisible();
});

test('opening the checkout’s URL leads to the cart if the shopper doesn’t renew their expired club membership', async ({
  page,
  demo,
}) => {
  expireMembership(demo);
  await shopWithRice(page, demo, 504);
  demo.delay('/configuration', 2000);
  await page.goto('/cart/checkout');
  const notice = page.getByRole('dialog').filter({ hasText: 'Your membership has expired' });
  await expect(notice).toBeVisible();
  await page.mouse.click(5, 5);
  await expect(page).toHaveURL(`${demo.url}/cart`);
});

test.describe('if a club membership ends during the checkout', () => {
  test.use({ mobileData: { retailer: createRetailer() } });

  test('“Exit” opens the club’s screen instead of the cart', async ({ page, demo }) => {
    await shopWithRice(page, demo, 504);
    const end = (route: Route) => {
      Object.assign(maya(demo), { loyaltyClubs: [], loyaltyClubCardId: undefined });
      return route.fulfill({ json: { isDeleted: true } });
    };
    await page.route(/_auto-renew/, end, { times: 1 });
    const ended = page.waitForResponse(/_auto-renew/);
    await page.goto('/cart/checkout/delivery/address');
    await ended;
    await nextButton(page).click();
    await expect(page.locator('slot-picker')).toBeVisible();
    await page.reload();
    await expect(nextButton(page)).toBeVisible();
    await button(page, 'Exit').click();
    await expect(page).toHaveURL(/\/loyalty-club/);
    await expect(page.getByRole('heading', { name: 'Green Basket Club' }).first()).toBeVisible();
  });
});
