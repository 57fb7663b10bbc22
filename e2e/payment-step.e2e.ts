import type { Page } from '@playwright/test';
import type { CreditCard } from '../src/app/account/types.ts';
import type { Demo } from '../demo/server.ts';
import { expect, test } from './shop.ts';

const next = (page: Page) => page.getByRole('button', { name: 'Next', exact: true });
const card = (end: string) => ({ name: `**** **** **** ${end}` });
const dana = ({ state }: Demo) => state.shoppers.find(({ id }) => id === 501)!;

const visa: CreditCard = { id: 31, lastFourDigits: '4242', isActive: true, isDefault: false, cardType: 0 };
const master: CreditCard = { id: 32, lastFourDigits: '1881', isActive: true, isDefault: true, cardType: 0 };

/** The sample shopper with a full cart, at the payment. */
async function toPayment(page: Page, demo: Demo): Promise<void> {
  const rice = demo.state.products.find(({ names }) => names[2].short === 'Basmati rice')!.id;
  demo.state.sessions.set('token', 501);
  await page.request.post(`${demo.url}/v2/retailers/1/branches/1/carts?appId=3`, {
    data: { lines: [{ retailerProductId: rice, quantity: 10, type: 1 }] },
    headers: { authorization: 'Bearer token' },
  });
  await page.addInitScript(() => {
    if (parent === window) localStorage.setItem('userLoginData', '{"uid":501,"token":"token","email":""}');
  });
  await page.goto('/cart/checkout/delivery/address');
  await next(page).click();
  await page.locator('.slider-dropdown-option').nth(1).click();
  await next(page).click();
  await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
}

test('the default card is chosen, needs its CVV, and another choice survives a look at the times', async ({
  page,
  demo,
}) => {
  dana(demo).creditCards = [visa, master];
  await toPayment(page, demo);
  await expect(page.getByRole('radio', card('1881'))).toBeChecked();
  await next(page).click();
  const cvv = page.getByLabel('CVV', { exact: true });
  await expect(cvv).toBeFocused();
  await expect(page).toHaveURL(/payment$/);

  await cvv.fill('123');
  await page.getByRole('radio', card('4242')).check();
  await expect(cvv).toHaveValue('');
  await cvv.fill('4567');
  await page.getByRole('button', { name: 'Back', exact: true }).last().click();
  await next(page).click();
  await expect(page.getByRole('radio', card('4242'))).toBeChecked();
  await expect(cvv).toHaveValue('4567');
  await next(page).click();
  await expect(page).toHaveURL(/summary$/);
});

test('who has no card adds one, or pays without', async ({ page, demo }) => {
  await toPayment(page, demo);
  await next(page).click();
  await expect(page.getByRole('alertdialog')).toContainText('Credit card is required');
  await page.getByRole('alertdialog').getByRole('button').click();

  await page.getByRole('button', { name: 'Add a credit card' }).click();
  await page.getByRole('button', { name: 'Continue' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await provider.getByLabel('Card number').fill('4580 1234 5678 7788');
  await provider.getByLabel('Valid until').fill('12/30');
  await provider.getByLabel('Security code').fill('987');
  await provider.getByRole('button', { name: 'Add the card' }).click();
  await expect(page.getByRole('radio', card('7788'))).toBeChecked();

  await page.getByRole('radio', { name: 'Call Me' }).click();
  await expect(page.getByText("We'll call you")).toBeVisible();
  await next(page).click();
  await expect(page).toHaveURL(/summary$/);
});
