import { cartContents, expect, fillCard, nextButton, tapCheckout, test, type } from './shop.ts';

test.use({ area: null });

test('a guest can sign up at the checkout, place an order, and edit the order later', async ({ page, demo }) => {
  await page.goto('/search/rice');
  const dialog = page.getByRole('dialog');
  const rice = page.locator('qv-product-tile', { hasText: 'Basmati rice' });
  await rice.getByRole('button', { name: /^Add [A-Z]/ }).click();
  await dialog.getByRole('textbox', { name: 'City' }).or(dialog.getByRole('combobox')).first().fill('Tel');
  await dialog.getByRole('option', { name: 'Tel Aviv' }).first().click();
  await dialog.getByRole('button', { name: 'Continue Shopping' }).click();
  const plus = rice.getByRole('button', { name: 'Increase the amount' });
  for (let more = 0; more < 9; more++) await plus.click();
  await expect.poll(() => cartContents(demo)).toEqual(['Basmati rice 10 units']);

  await page.getByRole('link', { name: /^Cart/ }).first().click();
  const register = dialog.getByRole('tab', { name: 'Sign up' }).or(dialog.getByText('Sign up', { exact: true }));
  await tapCheckout(page, register.first());
  await register.first().click();
  const typed = { firstName: 'Noa', lastName: 'Levi', email: 'noa@example.com' };
  const secret = { password: 'basket99', confirmPassword: 'basket99' };
  for (const [name, value] of Object.entries({ ...typed, ...secret })) {
    await dialog.locator(`[name=${name}]`).fill(value);
  }
  await dialog.getByRole('checkbox', { name: 'I agree' }).check();
  await dialog.getByRole('checkbox', { name: 'not a robot' }).check();
  await dialog.getByRole('button', { name: 'Sign up', exact: true }).last().click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();

  // After the sign-up, the checkout opens.
  await page.getByRole('main').getByRole('link', { name: 'Next' }).click();
  await type(page.getByLabel('Mobile'), '0521234567');
  await page.getByRole('combobox', { name: 'Street' }).pressSequentially('Dizen');
  await page.getByRole('option', { name: 'Dizengoff St' }).click();
  await page.getByLabel('House number').fill('12');
  await nextButton(page).click();
  await expect(page.getByRole('heading', { name: 'Choose Delivery Time' })).toBeVisible();
  await nextButton(page).click();

  await expect(page.getByRole('heading', { name: 'Payment Method' })).toBeVisible();
  await nextButton(page).click();
  await expect(page.getByText('Credit card is required')).toBeVisible();
  await page.getByRole('button', { name: 'Add a credit card' }).click();
  const provider = page.frameLocator('#payment_iframe');
  await fillCard(provider);
  // The new card is selected, but the shopper also has to enter its security code.
  await expect(page.getByRole('radio', { name: '7788' })).toBeChecked();
  await nextButton(page).click();
  const cvv = page.getByLabel('CVV', { exact: true });
  await expect(cvv).toBeFocused();
  await type(cvv, '987');
  await cvv.press('Enter');
  await page.getByRole('button', { name: 'Place order' }).click();
  await expect(page.getByText('Noa, thank you for shopping at')).toBeVisible();
  const order = demo.state.orders.at(-1)!;
  expect(order).toMatchObject({ paymentData: { mainPayment: { lastFourDigits: '7788' } } });

  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  await page.getByRole('button', { name: 'Edit order' }).click();
  await dialog.getByRole('button', { name: 'Edit order' }).click();
  await expect(page.getByRole('main')).toContainText(`Order ${order.id}`);
  const search = page.getByRole('banner');
  await page.locator('#search input').click();
  await page.locator('#search input').fill('milk 1%');
  const milk = search.locator('qv-product-tile', { hasText: 'Fresh milk 1%' });
  await milk.getByRole('button', { name: /^Add [A-Z]/ }).click();
  await expect.poll(() => cartContents(demo)).toContain('Fresh milk 1% 1 units');
  await search.getByRole('button', { name: 'Back' }).first().click();
  await page.getByRole('button', { name: /^Update order/ }).click();
  await expect(page.getByRole('heading', { name: 'Your order has been updated' })).toBeVisible();
  expect(order.lines!.map(({ name }) => name)).toContain('Fresh milk 1%');
  await expect(dialog).toBeHidden();
  await expect(page.locator('cart-line')).toHaveCount(0);
});
