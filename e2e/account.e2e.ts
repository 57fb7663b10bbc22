import { expect, logIn, test } from './shop.ts';

test.use({ retailer: { policyEnforcementModeId: 3 }, settings: { isUserVerificationActive: true } });

test('the privacy policy dialog can’t be closed until the shopper accepts the policy', async ({ page, demo }) => {
  const dana = demo.state.shoppers.find(({ id }) => id === 501)!;
  dana.policyApprovalTime = null;
  await logIn(page, demo);
  await page.goto('/cart/checkout/delivery/map');
  const dialog = page.getByRole('dialog', { name: 'Privacy Policy' });
  await dialog.waitFor();
  await page.keyboard.press('Escape');
  await expect(dialog.getByRole('button', { name: 'Close' })).toHaveCount(0);
  await dialog.getByRole('button', { name: 'Send' }).click();
  await expect(dialog.getByRole('alert')).toBeVisible();
  await dialog.getByRole('checkbox').check();
  demo.fail('/users/501', 500);
  await dialog.getByRole('button', { name: 'Send' }).click();
  await page.getByRole('alertdialog').getByRole('button', { name: 'OK' }).click();
  demo.fail('/users/501', 200);
  await dialog.getByRole('button', { name: 'Send' }).click();
  await expect(dialog).toHaveCount(0);
  expect(dana.policyApprovalTime).toBeTruthy();
});

test.describe('in a shop that only members of an organisation can enter', () => {
  test.use({ retailer: { status: 4 }, settings: { registrationDomainsEnabled: true } });

  test('the login dialog still shows the chosen tab “Sign up” after a reload', async ({ page }) => {
    await page.goto('/');
    const tab = page.getByRole('tab', { name: 'Sign up' });
    await tab.click();
    await page.reload();
    await expect(tab).toHaveAttribute('aria-selected', 'true');
  });
});
