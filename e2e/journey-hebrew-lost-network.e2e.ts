import { cartContents, expect, test, type } from './shop.ts';

test.use({ area: null });

test('in the Hebrew shop, an order is placed exactly once even if the network fails', async ({ page, demo }) => {
  const dana = demo.state.shoppers.find(({ id }) => id === 501)!;
  dana.creditCards = [
    {
      id: 31,
      lastFourDigits: '4242',
      isActive: true,
      isDefault: true,
      cardType: 0,
    },
  ];
  const before = demo.state.orders.length;
  await page.addInitScript(() => {
    if (parent !== window) return;
    localStorage['zentaroLanguageId'] ??= 1;
    addEventListener('DOMContentLoaded', () => (document.documentElement.style.fontSize = '130%'));
  });
  const dialog = page.getByRole('dialog');
  const message = page.getByRole('alertdialog');
  const next = page.getByRole('button', { name: 'הבא', exact: true });

  await page.goto('/search/אורז');
  const rice = page.locator('qv-product-tile', { hasText: 'אורז בסמטי' });
  await rice.getByRole('button').last().click();
  await dialog.getByRole('textbox').or(dialog.getByRole('combobox')).first().fill('תל');
  await dialog.getByRole('option').first().click();
  await dialog.getByRole('button', { name: 'להמשיך בקנייה' }).click();
  const plus = rice.getByRole('button', { name: 'הגדלת הכמות' });
  for (let more = 0; more < 9; more++) await plus.click();
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 10 units']);

  await page.locator('a[href$="/cart"]').first().click();
  await page.getByRole('button', { name: /^לתשלום/ }).click();
  const password = dialog.locator('[type=password]');
  await dialog.getByLabel('דוא״ל').fill('dana@greenbasket.example');
  await password.fill('mistyped1');
  await password.press('Enter');
  await expect(dialog.getByText('שם המשתמש או הסיסמה שגויים')).toBeVisible();
  await password.fill('basket123');
  await password.press('Enter');

  await page.getByRole('main').getByRole('link', { name: 'הבא' }).click();
  await next.click();
  await expect(page).toHaveURL(/times$/);
  await page.goBack();
  await expect(page).toHaveURL(/address$/);
  await next.click();
  await expect(page).toHaveURL(/times$/);
  await next.click();
  await type(page.getByLabel('CVV', { exact: true }), '123');
  await next.click();

  // The large text doesn't push the total out of view.
  const total = page.locator('summary-total dd');
  await expect(total).toBeInViewport({ ratio: 1 });

  // The order arrives at the back end, but its response is lost.
  await page.route(/_checkout/, async route => {
    await route.fetch();
    await page.context().setOffline(true);
    await route.abort('internetdisconnected');
  });
  const place = page.getByRole('button', { name: 'שליחת ההזמנה' });
  await place.click();
  await expect(message).toContainText('עדיין לא ידוע אם היא הגיעה');
  await page.unrouteAll();
  await page.context().setOffline(false);
  await message.getByRole('button', { name: 'סגירה' }).click();
  await expect(page).toHaveURL(/finish/);
  expect(demo.state.orders).toHaveLength(before + 1);
  await expect.poll(() => cartContents(demo)).toEqual([]);
});
