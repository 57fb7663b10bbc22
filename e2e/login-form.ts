import type { Page } from '@playwright/test';

export const loginDialog = (page: Page) => page.getByRole('dialog', { name: 'Log in or sign up' });

export async function logIn(page: Page, name: string, password = 'basket123'): Promise<void> {
  await loginDialog(page).getByLabel('Email').fill(`${name}@greenbasket.example`);
  await loginDialog(page).locator('[name=password]').fill(password);
  await loginDialog(page).getByRole('button', { name: 'Log in', exact: true }).click();
}
